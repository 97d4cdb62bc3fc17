// Elements that are drawn during a modification and added to the group must appear in all groups of the type, with
// everything that belongs to them: outlines, array members, panels of a curtain wall. Each must have its local host.
#include "Formex/CurveTools.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Mullara/CurtainGridLine.h"
#include "Mullara/CurtainHostAttr.h"
#include "Mullara/CurtainIds.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/ProfileRoof.h"
#include "Zonara/RoomElem.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/Mullara/CurtainFamilies.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"

#include <functional>

namespace {

// A 9 x 6 slab, 0.2 thick, with a 2 x 1 x 1 bench on it, and a copy at a distance of 20.
struct AddedMembersTest : FurnishedProject {
    // These initializers load the families before the body of the constructor runs, which already
    // places a bench.
    const FamilySymbol *benches = addFamily("Bench", OST_Furniture,
                                            [&](Family*) {
                                                addBlock({0, 0, 0}, {2, 1, 1});
                                            }),
                       *sockets = addSocketFamily(),
                       *doors = addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1});
    ElementId layers, slab, bench, group, second;

    // Slab and bench are drawn first, then grouped, then the group is placed again, so both groups
    // start with the same two members and a volume of 9 * 6 * 0.2 + 2 = 12.8.
    AddedMembersTest() {
        const FamilySymbol* glass = CurtainFamilies::loadPanel(&doc, "Glass", OST_CurtainWallPanels, 0.1);
        bench = place(benches, {1, 4, 0})->getId();
        change([&] {
            auto* front = draw(new CurtainHostAttr(&doc, OST_Walls));
            front->setMemberTypeId(AUTO_PANEL_WALL, glass->getId());
            glassFront = front->getId();
            layers = addLayers(0.2);
            slab = addSlab({0, 0, 0}, {9, 6, 0}, layers, floor)->getId();
            group = ElementGroup::create(&doc, {slab, bench}, "Flat")->getId();
            second = getGroup()->place(Trf::translation({0, 20, 0}))->getId();
        });
    }
    ElementGroup* getGroup() const { return doc.getElementAs<ElementGroup>(group); }
    // Draws and adds members in one change, between the start and the end of a modification of the
    // first group. The callback returns just the elements to be added by id; what depends on them,
    // such as a door in a wall, has to come along by itself. The change must succeed without any
    // message to the user.
    void modify(const std::function<Arr<ElementId>()>& drawMore) {
        EXPECT_EQ(change([&] {
                      EXPECT_EQ(getGroup()->beginModification(), Err_Success);
                      for (const ElementId id : drawMore())
                          EXPECT_TRUE(getGroup()->addMember(id));
                      EXPECT_EQ(getGroup()->finishModification(), Err_Success);
                  }),
                  Err_Success)
            << doc.getFailures()->getRefusal().c_str();
        EXPECT_TRUE(doc.getFailures()->getShown().empty());
    }
    // The total volume of all elements there, whoever owns them.
    double getVolume(double fromY) const {
        double volume = 0;
        // An element counts where its box begins, from 5 before the given y to 15 after it. Groups
        // are 20 or more apart, so these ranges don't overlap: -45 to -25, -5 to 15 and 15 to 35.
        // Elements within families are left out, as they would count in addition to their
        // instances.
        for (const ElementId id : doc.getAllElementIds()) {
            const Element* element = doc.getElement(id);
            Outline box;
            if ((asKindOf<const FamilyInstance>(element) || asKindOf<const HostObj>(element)) &&
                !element->isInAFamily() && element->getBBox(&box) && box.getMin().y > fromY - 5 &&
                box.getMin().y < fromY + 15)
                volume += volumeOfAll(element);
        }
        return volume;
    }
    ElementId glassFront;
};

// The cases build on each other and are not undone, so their order matters: the volume due grows
// from case to case, and both groups must reach it after each one.
TEST_F(AddedMembersTest, AddedGroupMembersAppearInAllCopies) {
    // Set by the case that draws the glass front and read by the next one, which divides it.
    VWall* front = nullptr;
    const struct {
        const char* what;
        double volume;
        std::function<Arr<ElementId>()> draw;
    } cases[] = {
        {"a podium", 0.8,
         [&] {
             return Arr<ElementId>{addSlab({1, 1, 0}, {3, 3, 0}, layers, floor)->getId()};
         }},
        {"a hole", -0.2,
         [&] {
             // The hole is 1 x 1 in a slab of 0.2, so it takes away 0.2. In the second group it
             // must cut the slab there, not the first one again.
             VarSketch* outline = addSketch(addSketchPlane(floor), {{7, 4, 0}, {8, 4, 0}, {8, 5, 0}, {7, 5, 0}});
             return Arr<ElementId>{Opening::create(&doc, slab, outline)->getId()};
         }},
        {"a socket on the slab", 0.008,
         [&] {
             return Arr<ElementId>{Drawing::place(sockets, {5, 1, 0}, doc.getElement(slab))->getId()};
         }},
        {"a row of benches", 4,
         [&] {
             // Three benches with the one that is there, so two new ones of 2 each. The array is
             // added, and its members must follow.
             return Arr<ElementId>{BaseArray::create(&doc, {bench}, Trf::translation({2.5, 0, 0}), 3)->getId()};
         }},
        {"a wall, and with it its door", 3.6 - 0.9 * 2.1 * 0.2 + 0.9 * 2.1 * 0.3,
         [&] {
             // The wall is 6 x 3 x 0.2 = 3.6. The door cuts 0.9 x 2.1 out of it and fills the hole
             // with a thickness of 0.3, which makes 3.789. The door isn't returned, so it gets
             // into the group through its wall.
             VWall* wall = addWall({0, 5.5, 0}, {6, 5.5, 0}, layers);
             Drawing::place(doors, {3, 5.5, 0}, wall);
             return Arr<ElementId>{wall->getId()};
         }},
        {"a glass front", 2.4,
         [&] {
             // A panel of 8 x 3 with a thickness of 0.1 gives 2.4.
             front = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {8, 0, 0}), glassFront, floor->getId(), 3);
             return Arr<ElementId>{front->getId()};
         }},
        {"a line that divides it", 0,
         [&] { return Arr<ElementId>{CurtainGridLine::create(front, GridDirection::Upright, 3)->getId()}; }},
    };
    double due = 9 * 6 * 0.2 + 2;
    for (const auto& [what, volume, drawIt] : cases) {
        SCOPED_TRACE(what);
        modify(drawIt);
        due += volume;
        EXPECT_NEAR(getVolume(0), due, 1e-6);
        EXPECT_NEAR(getVolume(20), due, 1e-6);
    }
    // Equal volumes don't tell which group owns an element. Moving the first group away does: what
    // wasn't a member would stay at 0, and a wrongly linked part of the second would leave 20.
    EXPECT_EQ(change([&] { transformElements(&doc, {group}, Trf::translation({0, -40, 0})); }), Err_Success);
    EXPECT_NEAR(getVolume(-40), due, 1e-6) << "all of the first went along";
    EXPECT_NEAR(getVolume(0), 0, 1e-6);
    EXPECT_NEAR(getVolume(20), due, 1e-6) << "nothing of the second did";
}

// Members that aren't changed keep what they have: the number of their room, their level and their supports.
TEST_F(AddedMembersTest, AddingAMemberLeavesTheOthersAsTheyAre) {
    const ElementId posts = ColumnFamily{.width = 0.5}.load(&doc)->getId(), beams = BeamFamily().load(&doc)->getId();
    Level* upper = nullptr;
    FamilyInstance* post = nullptr;
    ElementId roof, room, beam;
    modify([&] {
        // The level isn't added to the group, so both roofs and both beams refer to the same one.
        upper = addLevel(10);
        auto* profile = draw(new VarSketch(&doc, addSketchPlane(addPlane(1, 0))->getId()));
        profile->addCurve(GLine({0, 0, 12}, {9, 0, 15}).copy());
        roof = ProfileRoof::create(&doc, layers, profile, -6, 0)->getId();
        room = RoomElem::create(&doc, makePolygon({{1, 1, 0}, {5, 1, 0}, {5, 3, 0}, {1, 3, 0}}), 3)->getId();
        beam = Drawing::placeAlong(doc.getElementAs<FamilySymbol>(beams), {1, 5, 10}, {8, 5, 10})->getId();
        return Arr<ElementId>{roof, room, beam};
    });
    // Members that correspond to each other have the same index in their groups, so the index from
    // the first group finds the twin in the second.
    const auto findTwin = [&](ElementId member) {
        const int index = getGroup()->getGroupHelper()->getMemberIndex(member);
        return doc.getElement(doc.getElement(second)->getGroupHelper()->getMemberIdFromIndex(index));
    };
    const auto getBox = [&](ElementId member) {
        Outline box;
        EXPECT_TRUE(findTwin(member)->getBBox(&box));
        return box;
    };
    change([&] {
        // The post stands under the end of the twin beam: (8, 5) in the first group is (8, 25) in
        // the second. The first beam gets no post, so this support exists in one group alone.
        post = ColumnFamily::place(this, doc.getElementAs<FamilySymbol>(posts), {8, 25, 0}, floor, upper);
        autoJoin(&doc, true, {});
        const StringParameterValue number("1");
        doc.getElement(room)->setParameterValue(ROOM_NUMBER, &number);
        // Both rooms get the same number, so a twin that is created or numbered anew would give
        // itself away.
        findTwin(room)->setParameterValue(ROOM_NUMBER, &number);
    });
    // The bench has nothing to do with the others; adding it just makes the second group update.
    modify([&] { return Arr<ElementId>{Drawing::place(benches, {6, 1, 0})->getId()}; });
    EXPECT_EQ(findTwin(room)->getParameterValue(ROOM_NUMBER)->asString(), AString("1"));
    // Measured after the update, so the checks below see only what the level and the post do.
    const double top = getBox(roof).getMax().z, end = getBox(beam).getMax().x;
    change([&] { upper->setElevation_(11); });
    EXPECT_NEAR(getBox(roof).getMax().z, top + 1, 1e-6);
    // The beam ends 2 further on only if the twin is still the element that was joined to the
    // post.
    change([&] { transformElements(&doc, {post->getId()}, Trf::translation({2, 0, 0})); });
    EXPECT_NEAR(getBox(beam).getMax().x, end + 2, 1e-6);
}

}  // namespace
