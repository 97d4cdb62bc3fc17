// Cupboards held against walls by dimensions: they keep the size they are given and stay at their walls.
#include "Formex/Plane.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Pictal/Pick.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Loading/Shop.h"

#include <numbers>

namespace {

// A cupboard from x = 0 to 3, whose width is an instance parameter, and a wall with its near face at x = 3.
struct HeldCupboardTest : Shop {
    Drawing building{&project};
    // Ids and not pointers: cupboard() looks the element up again at each call.
    ElementId cupboardId, wallId;

    HeldCupboardTest() {
        FamilyDraft draft(OST_Casework);
        draft.change([&] {
            // The last argument makes the width an instance parameter, so one cupboard can be
            // resized without the others. Depth and height belong to the type.
            draft.addBox(draft.addLength("Width", 3, true), draft.addLength("Depth", 2), draft.addLength("Height", 2));
            for (const ElementId id : draft.doc.getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
                if (auto* plane = draft.doc.getElementAs<RefPlane>(id); std::fabs(plane->getNrmVec().x) > 0.9) {
                    // The planes across x lie at 0 and 3, so a limit of 1 tells left from right.
                    // The direction of the normal doesn't matter because of the fabs above.
                    const bool isLeft = plane->getOrigin().x < 1;
                    // hold() finds the sides of the placed cupboard by these references.
                    plane->setReferenceName(isLeft ? FamilyPredefRef::Left : FamilyPredefRef::Right);
                    // The origin goes with the left side, so without a constraint a new width
                    // would move the right side. The wall that holds the right side has to turn
                    // this round.
                    plane->setDefinesOrigin(isLeft);
                }
        });
        EXPECT_EQ(load(draft, "Cupboard"), Err_Success);
        cupboardId = place("Cupboard:Cupboard")->getId();
        // The wall is 0.5 thick and centred on x = 3.25, so its faces are at 3 and 3.5 and the
        // near one touches the cupboard.
        wallId = addWall(3.25)->getId();
        hold(FamilyInstanceReferenceType::Right, wallId, 3);
    }
    FamilyInstance* cupboard() const { return project.getElementAs<FamilyInstance>(cupboardId); }
    VWall* addWall(double x) {
        VWall* wall = nullptr;
        change([&] {
            const ElementId layers = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
            wall = makeNewWall(WallClass::Basic, &project, GLine({x, -5, 0}, {x, 5, 0}), layers,
                               project.getElementTable().getIds(Level::s_GetARunTimeClass())[0], 9);
        });
        return wall;
    }
    // Locks the distance between a side of the cupboard and the wall face that passes through x =
    // `faceAt`. The point {faceAt, 0, 1} is projected to both side faces, and the one at distance
    // 0 is taken. For the wall at 3.25, 3 picks the near face and 3.5 would pick the far one. Both
    // references have to be found before the constraint is created.
    void hold(FamilyInstanceReferenceType::Enum side, ElementId id, double faceAt) {
        const auto* wall = project.getElementAs<VWall>(id);
        GeomRef face, own;
        for (const int which : {0, 1})
            if (double away = 0;
                !wall->getSideFace_(which)->projectPntToSurf({faceAt, 0, 1}, nullptr, &away) && std::fabs(away) < 1e-6)
                face = wall->getGeomRefForGeomTag(wall->getSideFaceId(which, true));
        ASSERT_TRUE(cupboard()->convertPickToGeomRef(*cupboard()->getReferences(side)[0], &own));
        change([&] {
            // Measured along x, so this is meant for walls that still run along y. The lock keeps
            // the distance of that moment, which is 0 for a side that touches the wall.
            LinearConstraint::create(&project, {face, own}, {1, 0, 0}, {0, 0, 1})
                ->setSegLocked(building.evaluator, 0, true);
        });
    }
    void expectReach(double low, double high, const char* what) const {
        Outline box;
        ASSERT_TRUE(cupboard()->getBBox(&box));
        EXPECT_NEAR(box.getMin().x, low, 1e-6) << what;
        EXPECT_NEAR(box.getMax().x, high, 1e-6) << what;
    }
};

// If another cupboard already has the new width, no new type is created that could trigger the dimension.
TEST_F(HeldCupboardTest, ResizingACupboardKeepsItAtItsWall) {
    // The right side stays at 3, so the left one goes to 3 - 2.2 = 0.8. With a width of 1.7 it
    // goes to 1.3.
    EXPECT_EQ(set(cupboard(), "Width", 2.2), Err_Success);
    expectReach(0.8, 3, "new");
    EXPECT_EQ(set(place("Cupboard:Cupboard", {0, 20, 0}), "Width", 1.7), Err_Success);
    EXPECT_EQ(set(cupboard(), "Width", 1.7), Err_Success);
    expectReach(1.3, 3, "as another one");
    // A wall centred on 1.05 has a face at 1.3, exactly where the cupboard now starts. With both
    // sides held, the width can't change any more, and the refused value must leave the cupboard
    // as it was.
    hold(FamilyInstanceReferenceType::Left, addWall(1.05)->getId(), 1.3);
    EXPECT_NE(set(cupboard(), "Width", 2.2), Err_Success) << "between two walls";
    expectReach(1.3, 3, "refused");
}

// The wall rotates with the cupboard. The wall is then moved 2 away, which makes the cupboard wider.
TEST_F(HeldCupboardTest, RotatingACupboardWithItsWallKeepsThemTogether) {
    double width = 3;
    XYZ away(1, 0, 0);
    for (const double degrees : {90, 35, -170, 60}) {
        Trf turn;
        // The turns add up to 90, 125, -45 and 15 degrees, so the dimension leaves the x axis
        // along which it was created.
        turn.setToRotationAtPoint({4, 7, 0}, {0, 0, 1}, degrees * std::numbers::pi / 180);
        // Turned along with the wall, so it keeps pointing from the cupboard to the wall.
        away = turn.mapVector(away);
        EXPECT_EQ(change([&] { transformElements(&project, {cupboardId, wallId}, turn); }), Err_Success);
        EXPECT_EQ(change([&] { Drawing::move(project.getElement(wallId), 2.0 * away); }), Err_Success);
        // The right side follows the wall while the left one stays, so each pass adds 2: the
        // widths are 5, 7, 9 and 11. The expected width is updated in the check itself.
        EXPECT_NEAR(read(cupboard(), "Width"), width += 2, 1e-6) << degrees;
    }
}

// The far side is held as well, and mirroring swaps the two sides.
TEST_F(HeldCupboardTest, AMirroredCupboardStaysAtItsWall) {
    // The left side is 3 away from the same wall face, and this distance is locked too.
    hold(FamilyInstanceReferenceType::Left, wallId, 3);
    EXPECT_EQ(change([&] {
                  mirrorElements(&project, {cupboardId, wallId}, Plane({1, 0, 0}, {10, 0, 0}));
              }),
              Err_Success);
    // Mirroring at x = 10 maps 0 to 3 onto 17 to 20, with the wall now on the low side. Half a
    // turn about the same x brings both back to where they began.
    expectReach(17, 20, "mirrored");
    Trf turn;
    turn.setToRotationAtPoint({10, 0, 0}, {0, 0, 1}, std::numbers::pi);
    EXPECT_EQ(change([&] { transformElements(&project, {cupboardId, wallId}, turn); }), Err_Success);
    expectReach(0, 3, "turned");
}

// The width of the front follows the cupboard's by name, whichever front is chosen.
TEST_F(HeldCupboardTest, AnyNestedFrontTakesTheCupboardsWidth) {
    FamilyDraft fronts[3] = {FamilyDraft(OST_Casework), FamilyDraft(OST_Casework), FamilyDraft(OST_Casework)};
    FamilyDraft unit(OST_Casework);
    // The third front spells its parameter in capitals, so the type E shows that the names are
    // matched regardless of case.
    const char *names[] = {"Smooth", "Framed", "Glazed"}, *widths[] = {"Width", "Width", "WIDTH"};
    const double thickness[] = {0.1, 0.2, 0.05};
    for (const int i : {0, 1, 2}) {
        fronts[i].change([&] {
            fronts[i].addBox(fronts[i].addLength(widths[i], 3, true), fronts[i].addLength("Depth", 2),
                             fronts[i].addLength("Thickness", thickness[i]));
        });
        ASSERT_EQ(load(&unit.doc, fronts[i].doc, names[i]), Err_Success);
    }
    const FamilySymbol* types[] = {findType(unit.doc, "Smooth:Smooth"), findType(unit.doc, "Framed:Framed"),
                                   findType(unit.doc, "Glazed:Glazed")};
    ElementId width, kind;
    unit.change([&] {
        width = unit.addLength("Width", 3);
        // The parameter holds a family type of this category, which is why the fronts are casework
        // as well.
        Owner<ParamDef> choice(new ParamDefFamType(ElementId(), OST_Casework));
        choice->setName_("Front");
        kind = unit.family->createParam(std::move(choice), types[0]->getId());
    });
    // Nested once, with its width tied to that of the unit. Afterwards the parameter `kind`
    // decides which of the three fronts this one instance shows.
    FamilyInstance* front = unit.nest(types[0], "Width", width);
    unit.change([&] { EXPECT_EQ(PEP::bindSymbol(front, kind), Err_Success); });
    const struct {
        const char* name;
        int front;
        double width;
    } sizes[] = {{"A", 0, 4}, {"B", 1, 5}, {"C", 0, 2.5}, {"D", 1, 1.5}, {"E", 2, 3.5}};
    for (const auto& size : sizes)
        unit.addType(size.name, {{width, size.width}, {kind, types[size.front]->getId()}});
    ASSERT_EQ(load(unit, "Unit"), Err_Success);
    // The unit has no box of its own, so its volume is that of the front. B, for example, has 5 *
    // 2 * 0.2 = 2. A front that kept its default width of 3 would give 1.2.
    for (const auto& size : sizes)
        EXPECT_NEAR(Drawing::volumeOfAll(place((std::string("Unit:") + size.name).c_str())),
                    size.width * 2 * thickness[size.front], 1e-6)
            << size.name;
    // Loaded straight into the project and not as part of the unit. Choosing it for A changes the
    // thickness from 0.1 to 0.2 and the volume from 0.8 to 1.6.
    ASSERT_EQ(load(fronts[1], "Own"), Err_Success);
    EXPECT_EQ(set(findType("Unit:A"), "Front", findType("Own:Own")->getId()), Err_Success);
    EXPECT_NEAR(Drawing::volumeOfAll(place("Unit:A")), 4 * 2 * thickness[1], 1e-6) << "one that the project has";
}

// Each handle has its own height, which can be changed for each component.
TEST_F(HeldCupboardTest, AChosenHandleIsTheSameWhateverWasChosenBefore) {
    FamilyDraft knob(OST_Casework), bar(OST_Casework), unit(OST_Casework);
    for (FamilyDraft* handle : {&knob, &bar})
        handle->change([&] {
            const ElementId size = handle->addLength("Size", 1), height = handle->addLength("Height", 0.5, true);
            // The base is 1 by 1, so the volume of a handle equals its height.
            handle->addBox(size, size, height);
        });
    bar.addType("Short", {{bar.find("Height"), 1.0}}), bar.addType("Long", {{bar.find("Height"), 2.0}});
    ASSERT_EQ(load(&unit.doc, knob.doc, "Knob"), Err_Success);
    ASSERT_EQ(load(&unit.doc, bar.doc, "Bar"), Err_Success);
    const std::pair<const FamilySymbol*, double> handles[] = {{findType(unit.doc, "Knob:Knob"), 0.5},
                                                              {findType(unit.doc, "Bar:Short"), 1},
                                                              {findType(unit.doc, "Bar:Long"), 2}};
    ElementId kind;
    unit.change([&] {
        Owner<ParamDef> choice(new ParamDefFamType(ElementId(), OST_Casework));
        choice->setName_("Handle");
        kind = unit.family->createParam(std::move(choice), handles[0].first->getId());
    });
    FamilyInstance* part = unit.nest(handles[0].first);
    unit.change([&] { EXPECT_EQ(PEP::bindSymbol(part, kind), Err_Success); });
    // The order lets both bars be chosen after two different predecessors: Short after Knob and
    // Long, Long after Short and Knob. A height left over from the previous choice would show up
    // in the volume.
    for (const int i : {1, 2, 0, 2, 1}) {
        unit.change([&] { EXPECT_EQ(unit.family->setValue(kind, handles[i].first->getId()), Err_Success); });
        EXPECT_NEAR(Drawing::volumeOfAll(part), handles[i].second, 1e-6) << i;
    }
}

}  // namespace
