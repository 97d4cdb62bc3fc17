// Elements that belong to a storey move up and down with its level, are scheduled with it, and are deleted with it. The
// only exception is beams without a work plane, which are assigned to another level.
#include "Annora/DBViewSchedule.h"
#include "Ductory/MEPCurve.h"
#include "Formex/CurveTools.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Storeys.h"
#include "Stepwell/BaseRailingSym.h"
#include "Stepwell/Railing.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "Trussel/BeamSystem.h"
#include "Trussel/Truss.h"
#include "Wallix/ProfileRoof.h"
#include "Zonara/RoomElem.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/TrussFamily.h"

#include <algorithm>
#include <functional>

namespace {

// The fixture loads one family for each kind of member that needs one and sets up two levels,
// `upper` at 10 and `attic` at 30. The tests draw members on `upper`, shift or delete that level,
// and compare the results of getHeight().
struct StoreyMembersTest : FurnishedProject {
    Level *upper = nullptr, *attic = nullptr;
    ElementId layers;
    FamilySymbol *beam = nullptr, *post = nullptr, *shape = nullptr, *support = nullptr, *desk = nullptr;

    StoreyMembersTest() {
        const TrussFamily truss;
        truss.draw(3);
        shape = loadFamily(&doc, truss.path);
        beam = BeamFamily().load(&doc);
        post = ColumnFamily().load(&doc);
        support = addFamily("Support", OST_RailingSupport, [&](Family*) { addBlock({0, 0, 0}, {0.1, 0.1, 3}); });
        desk = addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {3, 2, 2}); });
        change([&] {
            upper = addLevel(10);
            upper->setDatumName("Upper floor");
            attic = addLevel(30);
            layers = addLayers(0.5);
        });
    }
    // The outline lies at z = 10, the elevation that `upper` has after the constructor, so it has
    // to be drawn while the level is at that height.
    VarSketch* addOutline() {
        return addSketch(addSketchPlane(upper), {{0, 0, 10}, {8, 0, 10}, {8, 6, 10}, {0, 6, 10}});
    }
    // The profile is a single sloping line from height 11 to 14, so the roof starts above its
    // level instead of on it. The tests therefore compare changes in height and not the height
    // itself.
    Element* addPitchedRoof() {
        auto* profile = draw(new Sketch(&doc, addSketchPlane(addPlane(1, 0))->getId()));
        profile->addCurve(Owner<GCurve>(new GLine({0, 0, 11}, {4, 0, 14})));
        return ProfileRoof::create(&doc, layers, profile, 0, 10);
    }
    Element* addComponent() {
        XYZ at(1, 1, 0);
        return draw(FamilyInstance::create(&doc, at.data(), desk->getId(), nullptr, ElementId(), upper->getId()));
    }
    // Gives one number that can be compared before and after an edit, whatever the kind. Level
    // member owners and rooms report their base, trusses and curve elements the z of their curve's
    // start, and everything else the bottom of its bounding box. Only differences between two
    // readings of the same kind of element mean anything.
    static double getHeight(const Element* element) {
        Outline box;
        if (const auto* owner = asKindOf<const LevelMemberOwner>(element))
            return owner->getBase();
        if (const auto* room = asKindOf<const RoomElem>(element))
            return room->getBase();
        if (asKindOf<const Truss>(element) || asKindOf<const CurveElem>(element))
            return element->getCurveDriver()->getStart().z;
        element->getBBox(&box);
        return box.getMin().z;
    }
    // Copies the element into a fresh document and checks that the copy stands at the same height
    // and then follows a level there. `doc` must have its upper level back at 10 when this is
    // called, because that is the elevation of the level raised below.
    void expectSameInAnotherProject(const Element& original) {
        ADocument other;
        Arr<ElementId> pasted;
        Level* floor = nullptr;
        World::changeIn(&other, [&] {
            initStyleSettings(&other, UnitSystem::Metric);
            // The order of the heights matters: `floor` keeps the last level added, the one at 10,
            // which matches the upper level in `doc`. The levels at 0 and 30 are there as wrong
            // choices that a paste could make.
            for (const double height : {0.0, 30.0, 10.0})
                floor = Drawing(&other).addLevel(height);
        });
        EXPECT_EQ(copyToClipboard(&doc, nullptr, {original.getId()}), Err_Success);
        World::changeIn(&other,
                        [&] { EXPECT_EQ(pasteFromClipboard(&other, nullptr, PasteOptions(), &pasted), Err_Success); });
        clearClipboards();
        // The paste can return several elements, so the copy is recognised by having the same
        // runtime class as the element that was copied.
        const auto isLikeIt = [&](ElementId id) {
            return other.getElement(id)->getRuntimeClass() == original.getRuntimeClass();
        };
        const auto copy = std::ranges::find_if(pasted, isLikeIt);
        ASSERT_NE(copy, pasted.end());
        EXPECT_NEAR(getHeight(other.getElement(*copy)), getHeight(&original), 1e-6);
        // Raising the level from 10 to 12 must carry the copy up by 2. A copy tied to another
        // level would stay where it was.
        World::changeIn(&other, [&] { floor->setElevation_(12); });
        EXPECT_NEAR(getHeight(other.getElement(*copy)), getHeight(&original) + 2, 1e-6) << "goes with its level";
    }
    // Builds a schedule for the element's category with the level as its only field, so the first
    // cell of the first row is the level's name. Structural framing is listed by its reference
    // level instead. An empty schedule gives "no row", which makes the comparison fail with a
    // readable text instead of indexing past the end.
    AString getListedLevel(const Element* element) {
        ScheduleSchema schema;
        schema.setCategoryId(element->getCategoryId());
        schema.addField(&doc, element->getCategoryId() == OST_StructuralFraming ? INSTANCE_REFERENCE_LEVEL_PARAM
                                                                                : SCHEDULE_LEVEL_PARAM);
        const DBViewSchedule* list = nullptr;
        change([&] { list = addSchedule(schema); });
        const Arr<Arr<AString>>& rows = list->getScheduleData().getRows();
        return rows.empty() ? AString("no row") : rows[0][0];
    }
};

// The two levels rise by different amounts, 2 for `upper` and 1 for `attic`, so the result shows
// which one the roof follows. A rise of 1 means the new assignment counts, and a rise of 2 would
// mean the roof still hangs on `upper`.
TEST_F(StoreyMembersTest, APitchedRoofFollowsTheLevelThatItIsAssignedTo) {
    Element* roof = nullptr;
    change([&] { roof = addPitchedRoof(); });
    change([&] { EXPECT_EQ(roof->setAssocLevelIdIfSupported(attic->getId()), Err_Success); });
    const double height = getHeight(roof);
    change([&] {
        upper->setElevation_(12);
        attic->setElevation_(31);
    });
    EXPECT_NEAR(getHeight(roof), height + 1, 1e-6);
}

TEST_F(StoreyMembersTest, ElementsMoveAndAreDeletedWithTheirLevel) {
    // Each entry holds a function instead of an element, so a member is drawn only when its turn
    // comes. The functions capture by reference and use the fixture's `upper` as it is at that
    // moment.
    const struct {
        const char* name;
        std::function<Element*()> draw;
        bool isListed = true;
    } kinds[] = {
        {"wall",
         [&] {
             return makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 10}, {9, 0, 10}), layers, upper->getId(), 8);
         }},
        {"floor", [&] { return Floor::create(&doc, layers, addOutline()); }},
        {"ceiling", [&] { return Ceiling::create(&doc, layers, addOutline()); }},
        {"flat roof", [&] { return Roof::create(&doc, layers, addOutline()); }},
        {"pitched roof", [&] { return addPitchedRoof(); }},
        {"joists",
         [&] {
             return addJoists(beam, upper, {0, 0, 0}, {8, 6, 0}, {1, 0, 0}, 2);
         }},
        {"truss",
         [&] {
             return addTruss(shape, beam, {0, 0, 11}, {12, 0, 11});
         }},
        {"handrail",
         [&] {
             return addRailing(BaseRailingSym::create(&doc, "Rail", support->getId(), 3), upper, {1, 2, 0}, {8, 2, 0});
         }},
        {"room",
         [&] {
             return RoomElem::create(&doc, makePolygon({{0, 0, 10}, {4, 0, 10}, {4, 4, 10}, {0, 4, 10}}), 8);
         }},
        {"component", [&] { return addComponent(); }},
        {"pipe",
         [&] {
             // The pipe runs at 18, between the levels at 10 and 30, and is given no level by the
             // call. The loop still expects it to be listed on the upper floor.
             return draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, 0, 18}, {9, 0, 18}));
         }},
        {"column",
         [&] {
             return ColumnFamily::place(this, post, {3, 3, 0}, upper, attic);
         }},
        {"line",
         [&] {
             return addLine(addSketchPlane(upper), {0, 0, 10}, {9, 0, 10});
         },
         false},
    };
    for (const auto& kind : kinds) {
        SCOPED_TRACE(kind.name);
        // The id is kept instead of a pointer, since the element is deleted and brought back by
        // undo during the pass, and each check looks it up again.
        ElementId id;
        change([&] { id = kind.draw()->getId(); });
        const double height = getHeight(doc.getElement(id));
        // The rise is measured from the height just after drawing, so the expected values add up
        // over the steps: 2, then 3, then 0 after undoing.
        const auto expectRise = [&](double rise) { EXPECT_NEAR(getHeight(doc.getElement(id)) - height, rise, 1e-6); };
        if (kind.isListed) {
            EXPECT_EQ(getListedLevel(doc.getElement(id)), "Upper floor");
        }
        change([&] { upper->setElevation_(12); });
        expectRise(2);
        change([&] {
            // The member and its level are moved in one call. The total must be 3, that is 2 from
            // before plus 1; a member that was moved itself and also carried by its level would
            // show 4.
            EXPECT_EQ(transformElements(&doc, {id, upper->getId()}, Trf::translation({0, 0, 1})), Err_Success);
        });
        expectRise(3);
        change([&] { doc.deleteElementAndChildren(upper->getId()); });
        EXPECT_FALSE(doc.getElement(id));
        // The three undos take back the deletion, the joint move and the new elevation, in that
        // order. The schedule was made in an earlier change and is not undone.
        EXPECT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo() && doc.getTransactions().undo());
        upper = doc.getElementAs<Level>(upper->getId());
        expectRise(0);
        // This has to come after the undos, when the level is at 10 again and agrees with the
        // level in the other document.
        expectSameInAnotherProject(*doc.getElement(id));
        // Removing the member lets the next kind start without it, so it can't turn up in a later
        // schedule of the same category.
        change([&] { doc.deleteElementAndChildren(id); });
    }
}

}  // namespace
