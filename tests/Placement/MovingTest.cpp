// Components that are moved, rotated and mirrored, alone or with their host, with undo.
#include "Formex/Cylinder.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Dimensions/TempDimData.h"
#include "Pictal/GArc.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/ProfileRoof.h"
#include "tests/Instances/FurnishedProject.h"

#include <cmath>
#include <functional>

namespace {

// A room with a floor, a wall from (0, 0) to (8, 0) with a window at (3, 0), and a table at (2, 4).
struct MovingTest : FurnishedProject {
    ElementId layers;
    Floor* slab = nullptr;
    VWall* wall = nullptr;
    FamilyInstance *window = nullptr, *table = nullptr;

    // The wall is finished in a change of its own before the window is placed, because the window
    // needs it as its host. The layers are 0.3 thick, so a wall along y = 0 has a face at y =
    // 0.15.
    MovingTest() {
        change([&] {
            layers = addLayers(0.3);
            slab = addSlab({0, 0, 0}, {8, 6, 0}, layers, floor);
            wall = addWall({0, 0, 0}, {8, 0, 0}, layers);
        });
        window = placeIn(addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1}), {3, 0, 0}, wall);
        table = place(addFamily("Table", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 0.7}); }), {2, 4, 0});
    }
    static XYZ at(const FamilyInstance* instance) { return instance->getTrf().getOrigin(); }
    bool undo() { return doc.getTransactions().undo(); }
};

TEST_F(MovingTest, ARoomIsMovedAndRotatedWithItsContent) {
    const kvo::Set<ElementId> room{slab->getId(), wall->getId(), window->getId(), table->getId()};
    // Elements are looked up in the document that is passed in, not through the fixture's
    // pointers, because changeAndBack decides which document is checked. The last argument is the
    // x axis that both the window and the table must have.
    const auto expectRoom = [&](const ADocument& document, const XYZ& ofWindow, const XYZ& ofTable, const XYZ& x) {
        for (const auto& [original, place] : {std::pair(window, ofWindow), std::pair(table, ofTable)}) {
            expectAt(in(document, original), place);
            EXPECT_TRUE(vecAlmostEqual(in(document, original)->getTrf().getX(), x));
        }
        // The wall is 8 long and 3 high. That gives 24, less 1 for the window's hole, times 0.3,
        // which is 6.9. Without the hole it would be 7.2.
        EXPECT_NEAR(volumeOf(in(document, wall)), 0.3 * (24 - 1), 1e-9) << "the window is in its hole";
    };
    // changeAndBack ends with the change applied, so the group below is made from the room as it
    // stands after the turn.
    changeAndBack(
        [&] { EXPECT_EQ(rotateElements(&doc, room, GLine(XYZ(0, 0, 0), XYZ(0, 0, 1)), M_PI / 2), Err_Success); },
        [&](const ADocument& document, bool isTurned) {
            // A quarter turn about the z axis takes (x, y) to (-y, x). The window goes from (3, 0)
            // to (0, 3), the table from (2, 4) to (-4, 2) and the x axis from (1, 0) to (0, 1).
            if (isTurned)
                expectRoom(document, {0, 3, 0}, {-4, 2, 0}, {0, 1, 0});
            else
                expectRoom(document, {3, 0, 0}, {2, 4, 0}, {1, 0, 0});
        });
    const ElementGroup* group = nullptr;
    change([&] {
        group = ElementGroup::create(&doc, {slab->getId(), wall->getId(), window->getId(), table->getId()}, "Room");
    });
    ASSERT_TRUE(group);
    changeAndBack(
        [&] {
            // Just the group's id is passed, so this checks that the members follow their group
            // without being named.
            EXPECT_EQ(transformElements(&doc, {group->getId()}, Trf::translation({10, 0, 0})), Err_Success);
        },
        [&](const ADocument& document, bool isMoved) {
            // The places are those after the quarter turn, shifted by 10 along x. The table, for
            // example, goes from x = -4 to 6, and the direction of the x axis stays as it was.
            const double x = isMoved ? 10 : 0;
            expectRoom(document, {x, 3, 0}, {x - 4, 2, 0}, {0, 1, 0});
        });
}

TEST_F(MovingTest, AWindowSlidesAlongItsWall) {
    change([&] {
        const DoubleParameterValue sill(1);
        window->setParameterValue(INSTANCE_SILL_HEIGHT_PARAM, &sill);
    });
    // A coordinate that is not a number must be refused before anything is changed. The window is
    // still expected at (3, 0, 1) further down.
    change([&] { EXPECT_EQ(window->move(XYZ(std::nan(""), 0, 0).data(), nullptr), Err_InvalidInput); });
    Arr<Atom> atoms;
    // The step has a part along the wall (2), one across it (5) and one upwards (0.5). The wall
    // runs along x, so the part across it is dropped and the window ends at (5, 0, 1.5).
    const XYZ step(2, 5, 0.5);
    EXPECT_EQ(window->move(step.data(), &atoms), Err_Success);
    EXPECT_FALSE(atoms.empty());
    expectAt(window, {3, 0, 1});  // the first call only reported the atoms
    changeAndBack([&] { window->move(step.data(), nullptr); },
                  [&](const ADocument& document, bool isMoved) {
                      const FamilyInstance* found = in(document, window);
                      expectAt(found, isMoved ? XYZ(5, 0, 1.5) : XYZ(3, 0, 1));
                      // The sill height is stored apart from the position, so it has to follow the
                      // vertical part of the move, from 1 to 1.5.
                      EXPECT_NEAR(found->getParameterValue(INSTANCE_SILL_HEIGHT_PARAM)->asDouble(), isMoved ? 1.5 : 1,
                                  1e-9);
                  });
}

// By an eighth of a circle, from the x axis towards the y axis.
TEST_F(MovingTest, AWindowSlidesAroundItsRoundWall) {
    FamilyInstance* inRound = nullptr;
    change([&] {
        // The arc has radius 10 around the origin and runs from -1 to 3 radians. Both the start of
        // the window at angle 0 and its end at about 0.785 lie on it.
        const VWall* round = makeNewWall(WallClass::Basic, &doc, GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, -1, 3),
                                         layers, floor->getId(), 3.0);
        XYZ place(10, 0, 1);
        inRound = draw(
            FamilyInstance::create(&doc, place.data(), window->getTypeId(), nullptr, round->getId(), floor->getId()));
    });
    Owner<AObject> track;
    // The surface along which the window may slide is handed over to the test, which owns it
    // through track. For a round wall it must be a cylinder.
    ASSERT_TRUE(inRound->getMoveHelper()->getMoveConstraintGeometry(nullptr, &track, nullptr, nullptr));
    EXPECT_TRUE(asKindOf<Cylinder>(track.get()));
    Arr<TempDimData> offered;
    inRound->getRefsToDimensionFrom(true, nullptr, &offered);
    EXPECT_TRUE(std::any_of(offered.begin(), offered.end(), [](const TempDimData& one) {
        return one.m_dimensionType == 1;
    })) << "it is measured along the arc";
    // This is 1 or -1, depending on whether the window's y axis points away from the centre or
    // towards it. The test accepts both, but the value must be the same after the move.
    const double outwards = vecDot(inRound->getTrf().getY(), {1, 0, 0});
    // From (10, 0) the step leads to (10, 10), which is off the wall. Seen from the centre that is
    // the direction of 45 degrees, so the window must come to rest at (r, r), with r about 7.07.
    const XYZ step(0, 10, 0);
    const double r = at(inRound).x / std::sqrt(2.0);
    // A straight piece 1 long between two points of a circle with radius 10 has its middle 10 -
    // sqrt(100 - 0.25) = 0.0125 further in, which is within the tolerance.
    EXPECT_NEAR(at(inRound).x, 10, 0.02) << "it is straight, so its middle lies a little nearer to the centre";
    EXPECT_NEAR(std::abs(outwards), 1, 1e-9);
    changeAndBack([&] { inRound->move(step.data(), nullptr); },
                  [&, start = at(inRound)](const ADocument& document, bool isMoved) {
                      const FamilyInstance* found = in(document, inRound);
                      expectAt(found, isMoved ? XYZ(r, r, 1) : start);
                      const XYZ outside = isMoved ? XYZ(r, r, 0).unit() : XYZ(1, 0, 0);
                      EXPECT_NEAR(vecDot(found->getTrf().getY(), outside), outwards, 1e-9);
                  });
}

TEST_F(MovingTest, MirroringTwiceRestoresAComponent) {
    const Plane middle(XYZ(1, 0, 0), XYZ(6, 0, 0));
    // This is a copy, because the table's own transform changes with each mirroring.
    const Trf before = table->getTrf();
    const kvo::Set<ElementId> ids{table->getId()};
    const auto mirror = [&] { EXPECT_EQ(mirrorElements(&doc, ids, middle), Err_Success); };
    change(mirror);
    ASSERT_TRUE(undo());
    EXPECT_FALSE(table->getRefPnt()) << "as before it was first mirrored";
    change(mirror);
    // The plane is at x = 6, so x = 2 goes to 2 * 6 - 2 = 10, and the second mirroring brings it
    // back to 2.
    EXPECT_TRUE(vecAlmostEqual(at(table), XYZ(10, 4, 0)));
    EXPECT_TRUE(table->isMirrored());
    change(mirror);
    EXPECT_TRUE(vecAlmostEqual(at(table), XYZ(2, 4, 0)));
    EXPECT_TRUE(vecAlmostEqual(table->getTrf().getX(), before.getX()));
    EXPECT_FALSE(table->isMirrored());
    const int steps = doc.getTransactions().getNumUndoSteps();
    // Mirrored alone, the window would go from x = 3 to x = 9, but its wall ends at x = 8. The
    // refused change must not leave an undo step behind, which the count below checks.
    EXPECT_NE(change([&] { mirrorElements(&doc, {window->getId()}, middle); }), Err_Success) << "its wall stays";
    EXPECT_EQ(doc.getTransactions().getNumUndoSteps(), steps);
}

// As when one half of a house is mirrored to draw the other.
TEST_F(MovingTest, WindowsFaceTheSameWayHoweverMirrored) {
    const Plane middle(XYZ(1, 0, 0), XYZ(6, 0, 0));
    Trf way;
    // The argument order differs: setMirrorTrf takes the origin before the normal, while the
    // constructor of Plane takes the normal first.
    way.setMirrorTrf(middle.getOrigin(), middle.getNorm());
    const kvo::Set<ElementId> ids{wall->getId(), window->getId()};
    Trf places[2];
    for (const bool asTransform : {false, true}) {
        change([&] {
            EXPECT_EQ(asTransform ? transformElements(&doc, ids, way) : mirrorElements(&doc, ids, middle), Err_Success);
        });
        EXPECT_TRUE(window->isMirrored()) << asTransform;
        // The flag serves as the index, so places[0] comes from mirrorElements and places[1] from
        // transformElements. The undo afterwards makes both start from the same wall and window.
        places[asTransform] = window->getTrf();
        ASSERT_TRUE(undo());
    }
    EXPECT_TRUE(places[0].isEqual(places[1]));
}

TEST_F(MovingTest, ARecessedLampKeepsItsDepth) {
    const FamilySymbol* lamp = addFamily("Lamp", OST_LightingFixtures, [&](Family* family) {
        family->setWorkPlaneBased(true);
        family->setUseFamilyOrigin(true);
        for (int axis : {0, 1})
            addPlane(axis, 0)->setDefinesOrigin(true);
        // The block reaches from 0.5 behind the face to 0.1 in front of it. Its origin is on the
        // face, so a lamp that was wrongly snapped to its far side would show up in the position.
        addBlock({0, 0, -0.5}, {1, 1, 0.1});
    });
    const FamilyInstance* placed = placeOn(lamp, wall, wall->getSideFaceId(0, true), {5, 0.15, 1}, {1, 0, 0});
    const kvo::Set<ElementId> ids{placed->getId()};
    const XYZ place = at(placed);
    change([&] { EXPECT_EQ(transformElements(&doc, ids, Trf::translation({1, 0, 0})), Err_Success); });
    EXPECT_TRUE(vecAlmostEqual(at(placed), place + XYZ(1, 0, 0)));
    // The plane goes through the place where the lamp was before the first move. The lamp is 1
    // beyond it and must end 1 on the other side, with its position across the wall unchanged.
    change([&] { EXPECT_EQ(mirrorElements(&doc, ids, Plane(XYZ(1, 0, 0), place)), Err_Success); });
    EXPECT_TRUE(vecAlmostEqual(at(placed), place - XYZ(1, 0, 0)));
}

// Two signs are on the same face, and only one is rotated.
TEST_F(MovingTest, SignsWithoutAWallCanBeRotatedAndMirrored) {
    const FamilySymbol* sign = addSocketFamily();
    VWall* board = nullptr;
    change([&] { board = addWall({0, 20, 0}, {10, 20, 0}, addLayers(0.3)); });
    const auto placeSign = [&](double x) {
        return placeOn(sign, board, board->getSideFaceId(0, true), {x, 20.15, 1}, {1, 0, 0});
    };
    const FamilyInstance *moved = placeSign(3), *left = placeSign(6);
    // Both signs must outlive their wall, since the rest of the test keeps using their pointers.
    ASSERT_EQ(change([&] { doc.deleteElementAndChildren(board->getId()); }), Err_Success);
    const kvo::Set<ElementId> ids{moved->getId(), table->getId()};
    const Trf before = moved->getTrf(), ofTable = table->getTrf(), ofOther = left->getTrf();
    const GLine axis(XYZ(1, 2, 0), XYZ(1, 2, 1));
    Trf turn;
    turn.setToRotationAtPoint(axis.getOrigin(), axis.getDirection(), 0.5);
    // The same turn is requested in two ways, by axis and angle and as a finished transform. Both
    // must give the same result for a sign without a host and for a table on a floor.
    const std::pair<const char*, std::function<Err()>> turns[] = {
        {"turned", [&] { return rotateElements(&doc, ids, axis, 0.5); }},
        {"transformed", [&] { return transformElements(&doc, ids, turn); }}};
    for (const auto& [name, work] : turns) {
        changeAndBack([&] { EXPECT_EQ(work(), Err_Success) << name; },
                      [&, name = name](const ADocument& document, bool isTurned) {
                          SCOPED_TRACE(name);
                          const Trf trf = isTurned ? turn : Trf();
                          // The turn stands on the left because it acts in the coordinates of the
                          // model, after the sign's own placement.
                          EXPECT_TRUE(in(document, moved)->getTrf().isEqual(trf * before, 1e-9));
                          EXPECT_TRUE(in(document, table)->getTrf().isEqual(trf * ofTable, 1e-9));
                          EXPECT_TRUE(in(document, left)->getTrf().isEqual(ofOther, 1e-9));
                      });
        // changeAndBack leaves the elements turned, so the turn is undone before the second way is
        // tried against the same starting transforms.
        ASSERT_TRUE(undo());
    }
    // Two planes are square to the axes and one is oblique. Its normal has unit length, as 0.36 +
    // 0.64 = 1.
    for (const XYZ& normal : {XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0.6, 0.8, 0)}) {
        const Plane plane(normal, {2, 5, 0});
        Trf mirror;
        mirror.setMirrorTrf(plane.getOrigin(), normal);
        const auto mirrorAll = [&] { EXPECT_EQ(mirrorElements(&doc, ids, plane), Err_Success); };
        ASSERT_EQ(change(mirrorAll), Err_Success) << doc.getFailures()->getRefusal().c_str();
        expectAt(moved, mirror.mapPoint(before.getOrigin()));
        EXPECT_TRUE(vecAlmostEqual(moved->getTrf().getZ(), mirror.mapVector(before.getZ()))) << "it looks that way";
        // The second mirroring takes the place of an undo, so the next plane again starts from the
        // original transforms.
        ASSERT_EQ(change(mirrorAll), Err_Success);
        EXPECT_TRUE(moved->getTrf().isEqual(before, 1e-9));
        EXPECT_TRUE(left->getTrf().isEqual(ofOther, 1e-9));
    }
}

// The roof is far from the model's origin.
TEST_F(MovingTest, LampsStayOnRoofsThatMoveOrGetSteeper) {
    const FamilySymbol* lamps = addSocketFamily();
    ProfileRoof* roof = nullptr;
    const FamilyInstance* lamp = nullptr;
    change([&] {
        // The profile is drawn at y = 0 as a gable with its ridge at (210, 14) and eaves at height
        // 10. It rises by 4 over 10, a slope of 0.4, and is extended from y = -20 to y = 20.
        auto* profile = draw(new Sketch(&doc, addSketchPlane(addPlane(1, 0))->getId()));
        profile->addCurve(Owner<GCurve>(new GLine({200, 0, 10}, {210, 0, 14})));
        profile->addCurve(Owner<GCurve>(new GLine({210, 0, 14}, {220, 0, 10})));
        roof = ProfileRoof::create(&doc, layers, profile, -20, 20);
    });
    change([&] { lamp = asKindOf<FamilyInstance>(Drawing::place(lamps, {205, 5, 12.5}, roof)); });
    ASSERT_TRUE(lamp) << reason;
    const XYZ start = at(lamp), way(1, 3, 0.5);
    // On its own, the lamp follows the slope when moved horizontally. Any other move is applied unchanged.
    for (const auto& [sent, gone] :
         {std::pair(XYZ(1, 2, 0), XYZ(1, 2, 0.4)), {{1, 2, 0.4}, {1, 2, 0.4}}, {{1, 0, -1}, {1, 0, -1}}}) {
        change([&] { EXPECT_EQ(transformElements(&doc, {lamp->getId()}, Trf::translation(sent)), Err_Success); });
        expectAt(lamp, start + gone);
        ASSERT_TRUE(undo());
    }
    changeAndBack(
        [&] { EXPECT_EQ(transformElements(&doc, {roof->getId()}, Trf::translation(way)), Err_Success); },
        [&](const ADocument& document, bool isMoved) { expectAt(in(document, lamp), isMoved ? start + way : start); });
    ASSERT_TRUE(undo());
    change([&] {
        for (const int i : {0, 1}) {
            CurveElem* slope = roof->getSketch()->getCurveElem(i);
            // The ridge is end 1 of the first line and end 0 of the second. Both are raised in the
            // same change, so that the two slopes still meet when it ends.
            EXPECT_EQ(slope->getCurveDriverForWrite()->setLineEnd(slope, 1 - i, {210, 0, 16}), Err_Success);
        }
    });
    EXPECT_NEAR(at(lamp).x, start.x, 1);
    // At x = 205 the profile rises from 10 + 5 * 0.4 = 12 to 10 + 5 * 0.6 = 13, so the lamp must
    // be about 1 higher.
    EXPECT_NEAR(at(lamp).z, start.z + 1, 1);
}

TEST_F(MovingTest, WindowsCanBeRaisedAloneOrWithTheirLevel) {
    // In the last case the window is named together with its level. It must still rise by 1 and
    // not by 2.
    for (const kvo::Set<ElementId>& ids :
         {kvo::Set<ElementId>{window->getId()}, {floor->getId()}, {floor->getId(), window->getId()}})
        changeAndBack(
            [&] {
                EXPECT_EQ(transformElements(&doc, ids, Trf::translation({0, 0, 1})), Err_Success);
            },
            [&, start = at(window).z](const ADocument& document, bool isMoved) {
                // The start is read anew for each case because the earlier cases leave the window
                // raised. The flag counts as 0 or 1, which is the height gained.
                expectAt(in(document, window), {3, 0, start + isMoved});
            });
}

// The cupboard keeps its position; its height parameter is now relative to the new level.
TEST_F(MovingTest, ACupboardCanBeAssignedToAnotherLevel) {
    const Level* levels[2];
    FamilyInstance* cupboard = nullptr;
    change([&] {
        for (int i : {0, 1})
            levels[i] = addLevel(2 + 3 * i);
        // The height is given relative to the level. The lower level is at 2, so the cupboard
        // stands at 2.4.
        XYZ at(1, 1, 0.4);
        cupboard =
            draw(FamilyInstance::create(&doc, at.data(), table->getTypeId(), nullptr, ElementId(), levels[0]->getId()));
    });
    const auto expectCupboard = [&](double changedHeight, double changedElevation) {
        // The check outlives the call that makes it, so the two numbers, the levels and the
        // cupboard's pointer are captured by value.
        return [=, this](const ADocument& document, bool isChanged) {
            const FamilyInstance* found = in(document, cupboard);
            expectAt(found, {1, 1, isChanged ? changedHeight : 2.4});
            EXPECT_NEAR(found->getParameterValue(INSTANCE_FREE_HOST_OFFSET_PARAM)->asDouble(),
                        isChanged ? changedElevation : 0.4, 1e-9);
            EXPECT_EQ(found->getParameterValue(FAMILY_LEVEL_PARAM)->asElementId(), levels[isChanged]->getId());
        };
    };
    const ElementIdParameterValue upper(levels[1]->getId());
    // Setting the parameter keeps the offset of 0.4 and so moves the cupboard, to 5 + 0.4 = 5.4.
    changeAndBack([&] { EXPECT_EQ(cupboard->setParameterValue(FAMILY_LEVEL_PARAM, &upper), Err_Success); },
                  expectCupboard(5.4, 0.4));
    ASSERT_TRUE(undo());
    const Owner<HeightHelper> heights = HeightHelper::createHelper(cupboard);
    ASSERT_TRUE(heights);
    EXPECT_EQ(heights->getNumLevels(), 1);
    // The helper keeps the cupboard where it is and adapts the offset instead, to 2.4 - 5 = -2.6.
    changeAndBack([&] { EXPECT_EQ(heights->setLevelId(&doc, 0, levels[1]->getId()), Err_Success); },
                  expectCupboard(2.4, -2.6));
}

}  // namespace
