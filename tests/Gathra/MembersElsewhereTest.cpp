// Members with a host outside their group, such as a lamp on the ceiling of a room, must use the local host for each
// group, however they were added and whatever happens to the host.
#include "Gathra/ElementGroup.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Instances/FurnishedProject.h"

#include <functional>
#include <numbers>

namespace {

// A wall from (0, 0) to (10, 0), a 10 x 8 slab, and a ceiling 6 above it, and the same at the position of the second
// group.
struct MembersElsewhereTest : FurnishedProject {
    // The three possible carriers of one room. indexOf turns an id into a role, so carriers of
    // different rooms can be compared: the wall is 0 in each of them, and an element from
    // elsewhere gives -1.
    struct Room {
        ElementId wall, slab, ceiling;
        int indexOf(ElementId id) const { return id == wall ? 0 : id == slab ? 1 : id == ceiling ? 2 : -1; }
    };
    Level* upper = nullptr;
    ElementId layers;
    // These initializers run after the base class is set up and before the constructor body, so
    // the families are there when the body places them.
    const FamilySymbol *benches = addFamily("Bench", OST_Furniture,
                                            [&](Family*) {
                                                addBlock({0, 0, 0}, {2, 1, 1});
                                            }),
                       *sockets = addSocketFamily(),
                       *windows = addInsertFamily("Window", OST_Windows, {-0.5, 0, 1}, {0.7, 0, 2});
    // The room the things were placed in. Transforms passed to build and expectAlike are measured
    // from here.
    Room first;
    Arr<ElementId> things;

    MembersElsewhereTest() {
        // The level and the layers must come before build, which uses both.
        change([&] { upper = addLevel(10), layers = addLayers(0.3); });
        first = build({});
        const auto put = [&](const FamilySymbol* type, const XYZ& at, ElementId host) {
            change([&] {
                const Element* thing = Drawing::place(type, at, doc.getElement(host));
                // A fatal assertion needs a function that returns void, so it can't stand directly
                // in a constructor. Here it leaves just the inner lambda, and no id is added for a
                // thing that couldn't be placed.
                ASSERT_TRUE(thing) << reason;
                things.push_back(thing->getId());
            });
        };
        put(windows, {4, 0, 0}, first.wall);
        // The wall runs along y = 0 and its layers are 0.3 thick, so 0.15 puts the socket on a
        // face. The socket for the ceiling is at z = 6 for the same reason, matching the height
        // set in build.
        put(sockets, {7, 0.15, 1}, first.wall);
        put(sockets, {2, 5, 0}, first.slab);
        put(sockets, {4, 4, 6}, first.ceiling);
        put(benches, {6, 5, 0}, first.slab);
    }
    Room build(const Trf& way) {
        Room room;
        // Only a transform that leads upwards uses the upper level. It has to rise by exactly 10,
        // the elevation of that level, or the room won't fit the things placed with the same
        // transform.
        const Level* level = way.getOrigin().z > 0 ? upper : floor;
        const XYZ corners[] = {way.mapPoint({0, 0, 0}), way.mapPoint({10, 0, 0}), way.mapPoint({10, 8, 0}),
                               way.mapPoint({0, 8, 0})};
        // Called once for the slab and once for the ceiling, so that each gets a sketch and a
        // plane of its own.
        const auto outline = [&] {
            return addSketch(addSketchPlane(level), {corners[0], corners[1], corners[2], corners[3]});
        };
        change([&] {
            room.wall =
                makeNewWall(WallClass::Basic, &doc, GLine(corners[0], corners[1]), layers, level->getId(), 3)->getId();
            room.slab = Floor::create(&doc, layers, outline())->getId();
            Ceiling* ceiling = Ceiling::create(&doc, layers, outline());
            ceiling->setHeightAboveLevel(6);
            room.ceiling = ceiling->getId();
        });
        return room;
    }
    // Finds what a thing is attached to, whichever way it is attached: a real host comes first,
    // then the reference of its work plane, then the host of a freely placed family. The id must
    // be that of a family instance, so expectAlike handles nested groups before it calls this.
    ElementId getCarrier(ElementId id) const {
        const auto* thing = doc.getElementAs<FamilyInstance>(id);
        return thing->getHostId().isValid()    ? thing->getHostId()
               : thing->isWorkPlaneBasedInst() ? thing->getWorkPlaneRefId()
                                               : thing->getFreeFamilyHostId();
    }
    // Compares two groups member by member, pairing them by index. Nested groups are followed with
    // the same room and transform, because both are given relative to the first room and not to
    // the enclosing group.
    void expectAlike(const ElementGroup* group, const ElementGroup* other, const Room& room, const Trf& way) {
        ASSERT_TRUE(other);
        EXPECT_TRUE(doc.getFailures()->getShown().empty()) << doc.getFailures()->getShown()[0].text;
        for (const auto& [index, id] : group->getMembers()) {
            const ElementId twin = other->getMembers().at(index);
            if (const auto* inner = doc.getElementAs<ElementGroup>(id)) {
                expectAlike(inner, doc.getElementAs<ElementGroup>(twin), room, way);
                continue;
            }
            Outline due, box;
            ASSERT_TRUE(doc.getElement(id)->getBBox(&due) && doc.getElement(twin)->getBBox(&box));
            // The transforms used here are shifts, quarter turns and mirrors along an axis, so the
            // transformed box stays exact.
            due.transform(way);
            EXPECT_LT(vecDist(box.getMin(), due.getMin()) + vecDist(box.getMax(), due.getMax()), 1e-6)
                << index << ": " << box.getMin().x << ' ' << box.getMin().y << ' ' << box.getMin().z;
            // Position alone wouldn't show a copy that still hangs on the first room's wall, so
            // the carrier's role within its own room is compared as well. The level must then be
            // that of the local carrier, which for the room above is the upper one.
            EXPECT_EQ(room.indexOf(getCarrier(twin)), first.indexOf(getCarrier(id))) << index;
            const Owner<ParameterValue> storey = doc.getElement(twin)->getParameterValue(SCHEDULE_LEVEL_PARAM);
            EXPECT_EQ(storey->asElementId(), doc.getElement(getCarrier(twin))->getAssocLevelId()) << index;
        }
    }
};

TEST_F(MembersElsewhereTest, PlacedGroupMembersAttachToLocalHosts) {
    Trf turn, mirror;
    // The rooms must not overlap: the turn about (-10, 0) takes the first room to x = -18..-10 and
    // y = 10..20, and the mirror at y = -10 takes it to y = -28..-20.
    turn.setToRotationAtPoint({-10, 0, 0}, {0, 0, 1}, std::numbers::pi / 2);
    mirror.setMirrorTrf({0, -10, 0}, {0, 1, 0});
    const std::pair<const char*, Trf> ways[] = {{"beside", Trf::translation({0, 40, 0})},
                                                {"above", Trf::translation({0, 0, 10})},
                                                {"turned", turn},
                                                {"mirrored", mirror}};
    ElementGroup *inner = nullptr, *outer = nullptr;
    change([&] {
        inner = ElementGroup::create(&doc, things, "Things");
        outer = ElementGroup::create(&doc, {inner->getId()}, "Room");
    });
    std::vector<std::tuple<const char*, Trf, Room, ElementGroup*>> places;
    for (const auto& [name, way] : ways) {
        SCOPED_TRACE(name);
        // The room is built before the group is placed, so that the local hosts are there for the
        // members to find.
        const Room room = build(way);
        ElementGroup* placed = nullptr;
        doc.getFailures()->clearShown();
        ASSERT_EQ(change([&] { placed = outer->place(way); }), Err_Success) << doc.getFailures()->getRefusal().c_str();
        expectAlike(outer, placed, room, way);
        places.emplace_back(name, way, room, placed);
    }
    ASSERT_EQ(change([&] {
                  // The edit is made in the inner group, and the copies contain it one level down.
                  // A shift of 1 along x keeps the things on their hosts, such as the wall socket
                  // going from 7 to 8 on a wall of length 10. In the turned room the same edit is
                  // a shift along y.
                  inner->beginModification();
                  for (const ElementId id : things)
                      EXPECT_EQ(transformElements(&doc, {id}, Trf::translation({1, 0, 0})), Err_Success);
                  EXPECT_EQ(inner->finishModification(), Err_Success);
              }),
              Err_Success);
    for (const auto& [name, way, room, placed] : places) {
        SCOPED_TRACE(name);
        expectAlike(outer, placed, room, way);
    }
}

TEST_F(MembersElsewhereTest, MovedGroupMembersAttachToLocalHosts) {
    const Trf beside = Trf::translation({0, 40, 0});
    const Room start = build(beside);
    ElementGroup *group = nullptr, *placed = nullptr;
    change([&] { group = ElementGroup::create(&doc, things, "Things"); });
    change([&] { placed = group->place(beside); });
    expectAlike(group, placed, start, beside);
    for (const XYZ& way : {XYZ(0, 80, 0), XYZ(0, 40, 10)}) {
        SCOPED_TRACE(way.z);
        const Room room = build(Trf::translation(way));
        change([&] {
            // The placed group is already at y = 40, so only the difference is applied: another 40
            // along y, or 10 upwards. The check below uses the full way from the first room.
            EXPECT_EQ(transformElements(&doc, {placed->getId()}, Trf::translation(way - XYZ(0, 40, 0))), Err_Success);
        });
        expectAlike(group, placed, room, Trf::translation(way));
        // Takes back the move alone, since the room was built in a change before it. The next pass
        // needs the group at y = 40 again.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

}  // namespace
