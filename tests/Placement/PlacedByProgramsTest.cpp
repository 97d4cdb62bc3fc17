// Components that programs place by passing only a type and a point or line: on faces of hosts, on levels and in
// mid-air.
#include "tests/Instances/Kinds.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Forms/Opening.h"
#include "Pictal/GArc.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "app/house/FrameFamilies.h"
#include "tests/support/DrawnFamily.h"

namespace {

struct PlacedByProgramsTest : KindProject, testing::Test {
    // Places a component in a change of its own and returns its box in millimetres. If nothing was
    // placed, it returns the messages instead, so a failed comparison shows the reason. The box is
    // read after the change has ended, when the component has its final shape.
    template <class Place>
    std::string boxOfPlaced(Place place) {
        const Instance* placed = nullptr;
        EXPECT_EQ(change(doc, [&] { placed = place(); }), 0) << told();
        return placed ? boxOf(placed) : told();
    }
};

}  // namespace

// The sign is upright when seen from in front of the face. It is 1000 mm wide, 300 mm deep and 500 mm high. The wall is
// 200 mm thick and centred on y = 500.
TEST_F(PlacedByProgramsTest, FaceBasedComponentsArePlacedOnTheNearestFace) {
    KindFamily sign;
    ASSERT_EQ(sign.make(OST_GenericModel, Template::Face), "");
    ASSERT_EQ(load(sign.doc), "");
    // The point need not lie on the face. At y = 350 it is 50 in front of the wall, whose face is
    // at y = 400, and the sign reaches from there to y = -100. On the back, the sign's width runs
    // towards smaller x, because right and left are swapped there. Below the ceiling it hangs from
    // 2500 down to 2000. Without a host the given height is kept.
    const struct {
        const char* where;
        const Element* host;
        XYZ point;
        std::string box;
    } rows[] = {{"front", wall, at(4000, 350, 1500), "4000 -100 1500 .. 5000 400 1800"},
                {"back", wall, at(4000, 650, 1500), "3000 600 1500 .. 4000 1100 1800"},
                {"at the foot", wall, at(4000, 400, 0), "4000 -100 0 .. 5000 400 300"},
                {"below the ceiling", ceiling, at(4000, 4000, 2400), "4000 3700 2000 .. 5000 4000 2500"},
                {"on a level", nullptr, at(4000, 4000, 3000), "4000 4000 3000 .. 5000 4300 3500"},
                {"in the air", nullptr, at(4000, 4000, 1200), "4000 4000 1200 .. 5000 4300 1700"}};
    for (const auto& row : rows)
        EXPECT_EQ(boxOfPlaced([&] { return d.place(type("Small"), row.point, row.host); }), row.box) << row.where;
}

// Levels of neighbouring houses may be in between.
TEST_F(PlacedByProgramsTest, AComponentPlacedOnALevelBelongsToIt) {
    KindFamily desk;
    ASSERT_EQ(desk.make(OST_Furniture, Template::Plain), "");
    ASSERT_EQ(load(desk.doc), "");
    const Instance* placed = nullptr;
    // The lambda also stores the component, since boxOfPlaced returns just its box. The point is
    // 200 above the upper level at 3000, yet the level that was passed must win.
    ASSERT_EQ(boxOfPlaced([&] { return placed = d.place(type("Small"), at(4000, 4000, 3200), ground); }),
              "4000 4000 3200 .. 5000 4300 3700");
    EXPECT_EQ(placed->getAssocLevelId(), ground->getId());
}

// Copies have the same height in the next storey, even if the floor above them wasn't copied.
TEST_F(PlacedByProgramsTest, ALampUnderAFloorBelongsToTheStoreyBelow) {
    KindFamily sign;
    ASSERT_EQ(sign.make(OST_LightingFixtures, Template::Face), "");
    ASSERT_EQ(load(sign.doc), "");
    const Element* slab = nullptr;
    const FamilyInstance* lamp = nullptr;
    change(doc, [&] {
        // The slab is drawn at 3000 and is 200 thick, so its underside is at 2800, where the lamp
        // is placed.
        slab = Floor::create(&doc, layers,
                             d.addSketch(d.addSketchPlane(upper), {at(1000, 1000, 3000), at(9000, 1000, 3000),
                                                                   at(9000, 9000, 3000), at(1000, 9000, 3000)}));
    });
    change(doc, [&] { lamp = asKindOf<FamilyInstance>(d.place(type("Small"), at(4000, 4000, 2800), slab)); });
    ASSERT_TRUE(lamp) << told();
    const auto getStorey = [](const FamilyInstance* of) {
        return of->getParameterValue(SCHEDULE_LEVEL_PARAM)->asElementId();
    };
    // The slab was drawn on the upper level, but the lamp hangs in the room below it and is
    // therefore listed with the ground level.
    EXPECT_EQ(getStorey(lamp), ground->getId());
    // The lamp is copied alone and then together with a wall. The slab is in neither list, so the
    // copy finds no host above it.
    for (const Arr<ElementId>& storey : {Arr<ElementId>{lamp->getId()}, Arr<ElementId>{lamp->getId(), wall->getId()}}) {
        const FamilyInstance* copy = nullptr;
        for (const ElementId id : pasteUpstairs(storey))
            copy = copy ? copy : doc.getElementAs<FamilyInstance>(id);
        ASSERT_TRUE(copy);
        // The second argument is taken off the copy's box, so both boxes are equal if the copy is
        // exactly 3000 higher.
        EXPECT_EQ(boxOf(copy, at(0, 0, 3000)), boxOf(lamp)) << storey.size();
        EXPECT_EQ(getStorey(copy), upper->getId()) << storey.size();
    }
}

// The wall isn't copied. The door finds it again at its new position, and so does the sign beside it.
TEST_F(PlacedByProgramsTest, SignsCopiedWithTheirRoomReattachToTheWall) {
    KindFamily sign, door;
    // The messages of both calls are joined, so the result is empty just when both succeeded.
    ASSERT_EQ(sign.make(OST_GenericModel, Template::Face) + door.make(OST_Doors, Template::Plain), "");
    ASSERT_EQ(load(sign.doc, "Sign") + load(door.doc, "Door"), "");
    Arr<ElementId> room, pasted;
    ASSERT_EQ(change(doc,
                     [&] {
                         // The list holds the ceiling, the door and the sign, but not the wall
                         // that carries the last two. The paste therefore has to find the wall at
                         // the new position.
                         room = {
                             Ceiling::create(&doc, layers,
                                             d.addSketch(d.addSketchPlane(ground), {at(1000, 1000), at(4000, 1000),
                                                                                    at(4000, 4000), at(1000, 4000)}))
                                 ->getId(),
                             d.place(type("Small", "Door"), at(4000, 500), wall)->getId(),
                             d.place(type("Small", "Sign"), at(2000, 350, 1500), wall)->getId()};
                     }),
              0)
        << told();
    ASSERT_EQ(change(doc,
                     [&] {
                         PasteOptions options;
                         // The room is pasted 5000 further along the same wall, so the copied door
                         // and sign meet the same faces as the originals.
                         options.trf = Trf::translation(at(5000, 0));
                         EXPECT_EQ(copyToClipboard(&doc, nullptr, room), Err_Success);
                         EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success);
                     }),
              0)
        << told();
    clearClipboards();
    const FamilyInstance* copy = nullptr;
    for (const ElementId id : pasted)
        if (const auto* found = doc.getElementAs<FamilyInstance>(id);
            found && found->getCategoryId() == OST_GenericModel)
            copy = found;
    // The sign goes from x = 2000 to 7000 and still ends at the wall's face at y = 400.
    EXPECT_EQ(boxOf(copy), "7000 -100 1500 .. 8000 400 1800");
    // The right position alone doesn't prove that the copy is attached. Moving the wall by 1000
    // does, because the sign must go along, from y = -100 to 900.
    change(doc, [&] { EXPECT_EQ(Drawing::move(wall, at(0, 1000)), Err_Success); });
    EXPECT_EQ(boxOf(copy), "7000 900 1500 .. 8000 1400 1800");
}

// The depth is the width of its type.
TEST_F(PlacedByProgramsTest, LineBasedComponentsAreAsLongAsTheirLine) {
    KindFamily rail;
    ASSERT_EQ(rail.make(OST_GenericModel, Template::Line), "");
    ASSERT_EQ(load(rail.doc), "");
    const Element* slab = nullptr;
    change(doc, [&] {
        slab = Floor::create(&doc, layers,
                             d.addSketch(d.addSketchPlane(upper), {at(1000, 1000, 3000), at(9000, 1000, 3000),
                                                                   at(9000, 9000, 3000), at(1000, 9000, 3000)}));
        // The upright plane at y = 500 runs through the middle of the wall. The opening cut from
        // it reaches from x = 2500 to 4000 and from z = 500 to 2000, so the lines at z = 900 cross
        // it.
        const SketchPlane* upright = d.addSketchPlane(d.addPlane(1, 500 * kMm));
        Opening::create(
            &doc, wall->getId(),
            d.addSketch(upright, {at(2500, 500, 500), at(4000, 500, 500), at(4000, 500, 2000), at(2500, 500, 2000)}));
    });
    // The length comes from the two points, here 2500 or 1500, and the other sizes from the type.
    // On the wall the depth of 1000 stands upright, from z = 900 to 1900. The fourth line starts
    // inside the opening, where there is no wall, and must still be put on the face. Below the
    // floor the component hangs upside down, so its depth runs from y = 3000 back to 2000.
    const struct {
        const char* where;
        const Element* host;
        XYZ from, to;
        std::string box;
    } rows[] = {
        {"on a level", nullptr, at(2000, 3000), at(4500, 3000), "2000 3000 0 .. 4500 4000 500"},
        {"in the air", nullptr, at(2000, 3000, 700), at(4500, 3000, 700), "2000 3000 700 .. 4500 4000 1200"},
        {"on a wall, across its opening", wall, at(2000, 350, 900), at(4500, 350, 900),
         "2000 -100 900 .. 4500 400 1900"},
        {"on a wall, from within its opening", wall, at(3000, 400, 900), at(4500, 400, 900),
         "3000 -100 900 .. 4500 400 1900"},
        {"below a floor", slab, at(2000, 3000, 2800), at(4500, 3000, 2800), "2000 2000 2300 .. 4500 3000 2800"}};
    for (const auto& row : rows) {
        const Instance* placed = nullptr;
        EXPECT_EQ(boxOfPlaced([&] { return placed = d.placeAlong(type("Small"), row.from, row.to, row.host); }),
                  row.box)
            << row.where;
        // This includes the one below the floor, whose host was drawn on the upper level.
        EXPECT_EQ(placed->getParameterValue(SCHEDULE_LEVEL_PARAM)->asElementId(), ground->getId()) << row.where;
    }
}

// Horizontal components at and above the height of their storey, and a sloping one such as the handrail of a ramp.
TEST_F(PlacedByProgramsTest, LineBasedComponentsKeepTheirHeightAndSlope) {
    KindFamily rail;
    ASSERT_EQ(rail.make(OST_GenericModel, Template::Line), "");
    ASSERT_EQ(load(rail.doc), "");
    for (const auto& [from, to] :
         {std::pair(at(2000, 3000), at(4000, 3000)), std::pair(at(2000, 3000, 700), at(4000, 3000, 700)),
          std::pair(at(2000, 3000), at(4000, 3000, 500))}) {
        // The trace is also what places the component, so it can't be removed without placing the
        // component elsewhere. Its text is the resulting box.
        SCOPED_TRACE(boxOfPlaced([&] { return d.placeAlong(type("Small"), from, to); }));
        FamilyInstance* placed = nullptr;
        // Components and copies from earlier rounds are still in the document. The loop relies on
        // the newest one coming last in the table.
        for (const ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
            placed = doc.getElementAs<FamilyInstance>(id);  // the last one
        ASSERT_TRUE(placed);
        Trf place = placed->getTrf(), turn, mirror;
        // The turn is about a vertical line through the first point, and the mirror plane is
        // upright through the same point. Both therefore still fit after the component has been
        // raised.
        turn.setToRotationAtPoint(from, {0, 0, 1}, M_PI / 2);
        mirror.setMirrorTrf(from, {0, 1, 0});
        // The x axis is compared along with the origin because it shows both the direction and the
        // slope of the component.
        const auto expectAt = [&](const FamilyInstance* rail, const Trf& expected, const char* when) {
            EXPECT_LT(vecDist(rail->getTrf().getOrigin(), expected.getOrigin()), 1e-6) << when;
            EXPECT_LT(vecDist(rail->getTrf().getX(), expected.getX()), 1e-6) << when;
        };
        const kvo::Set<ElementId> ids{placed->getId()};
        // The expected place is carried from one step to the next, so the order of the calls
        // matters: the turn is checked on the raised component and the mirroring on the turned
        // one. A horizontal component points along x at first, then along y, then against y.
        const auto expectMoved = [&](const Trf& way, const char* when, const auto& work) {
            EXPECT_EQ(change(doc, [&] { EXPECT_EQ(work(), Err_Success); }), 0) << told();
            place = way * place;
            expectAt(placed, place, when);
        };
        const Trf up = Trf::translation(at(0, 0, 1000));
        expectMoved(up, "up", [&] { return transformElements(&doc, ids, up); });
        expectMoved(turn, "turned",
                    [&] { return rotateElements(&doc, ids, GLine(from, from + XYZ(0, 0, 1)), M_PI / 2); });
        expectMoved(mirror, "mirrored", [&] { return mirrorElements(&doc, ids, Plane({0, 1, 0}, from)); });
        Arr<ElementId> pasted;
        const Trf aside = Trf::translation(at(5000, 0));
        EXPECT_EQ(change(doc,
                         [&] {
                             PasteOptions options;
                             // The paste starts from the component as it is after the three moves,
                             // so the copy is expected at aside * place.
                             options.trf = aside;
                             EXPECT_EQ(copyToClipboard(&doc, nullptr, {placed->getId()}), Err_Success);
                             EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success);
                         }),
                  0)
            << told();
        // The pasted elements may include some that are not components, and those are skipped.
        for (const ElementId id : pasted)
            if (const auto* copy = doc.getElementAs<FamilyInstance>(id))
                expectAt(copy, aside * place, "copied");
    }
}

TEST_F(PlacedByProgramsTest, ALedgeCopiedWithItsWallFollowsTheCopy) {
    KindFamily rail;
    ASSERT_EQ(rail.make(OST_GenericModel, Template::Line), "");
    ASSERT_EQ(load(rail.doc), "");
    const Instance* ledge = nullptr;
    // The line is at y = 350, 50 in front of the wall's face, and the ledge is put on the face
    // itself.
    change(doc, [&] { ledge = d.placeAlong(type("Small"), at(2000, 350, 900), at(4500, 350, 900), wall); });
    ASSERT_TRUE(ledge) << told();
    kvo::Map<ElementId, ElementId> copies;
    change(doc, [&] {
        // The copies first lie exactly on their originals, so the copied ledge touches two walls
        // at once. Moving both copies away in the same change must not leave it tied to the old
        // wall.
        EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {wall->getId(), ledge->getId()}, &copies), Err_Success);
        EXPECT_EQ(
            transformElements(&doc, {copies[wall->getId()], copies[ledge->getId()]}, Trf::translation(at(0, 3000))),
            Err_Success);
    });
    // Just the original wall moves. Its ledge goes from y = -100 to 900, while the copy stays at
    // 2900, which is -100 + 3000. If the copy still belonged to the original wall, it would move
    // too.
    change(doc, [&] { EXPECT_EQ(Drawing::move(wall, at(0, 1000)), Err_Success); });
    EXPECT_EQ(boxOf(ledge), "2000 900 900 .. 4500 1400 1900");
    EXPECT_EQ(boxOf(doc.getElement(copies[ledge->getId()])), "2000 2900 900 .. 4500 3400 1900");
}

TEST_F(PlacedByProgramsTest, MirroredSignsCanBeCopiedInTheSameTransaction) {
    KindFamily sign;
    ASSERT_EQ(sign.make(OST_GenericModel, Template::Face), "");
    ASSERT_EQ(load(sign.doc), "");
    const Instance* first = nullptr;
    change(doc, [&] { first = d.place(type("Small"), at(3000, 2000), floor); });
    kvo::Map<ElementId, ElementId> copies;
    // Mirroring, copying and moving share one change, so the copy is made from a sign whose
    // mirrored state has not been committed yet.
    change(doc, [&] {
        EXPECT_EQ(mirrorElements(&doc, {first->getId()}, Plane({1, 0, 0}, at(4500, 0))), Err_Success);
        EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {first->getId()}, &copies), Err_Success);
        EXPECT_EQ(transformElements(&doc, {copies[first->getId()]}, Trf::translation(at(0, 1500))), Err_Success);
    });
    Outline due, box;
    // The mirrored original sets the expected box. The copy must be the same distance of 1500
    // along y that it was moved by.
    ASSERT_TRUE(first->getBBox(&due) && doc.getElement(copies[first->getId()])->getBBox(&box));
    EXPECT_LT(vecDist(box.getMin() - at(0, 1500), due.getMin()), 1e-6) << boxOf(doc.getElement(copies[first->getId()]));
}

TEST_F(PlacedByProgramsTest, NewComponentsCanBeRepeatedInTheSameTransaction) {
    KindFamily lamp;
    ASSERT_EQ(lamp.make(OST_LightingFixtures, Template::Ceiling), "");
    ASSERT_EQ(load(lamp.doc), "");
    ElementGroup* group = nullptr;
    const BaseArray* row = nullptr;
    change(doc, [&] {
        // The lamp is made in the same change as the row that repeats it, so its link to the
        // ceiling has to be known to the copies before the change ends.
        const Element* first = d.place(type("Small"), at(4000, 4000, 2500), ceiling);
        row = BaseArray::create(&doc, {first->getId()}, Trf::translation(at(1000, 0)), 3);
        const Element* other = d.place(type("Small"), at(4000, 3000, 2500), ceiling);
        // The variable refers to the group that was placed, not to the one made from the lamp, so
        // the loop below looks at copied members.
        group = ElementGroup::create(&doc, {other->getId()}, "Lamp")->place(Trf::translation(at(1000, 0)));
    });
    EXPECT_EQ(told(), "");
    // Members are counted from 0 and include the first lamp, so index 2 is the last of the three.
    EXPECT_EQ(doc.getElementAs<FamilyInstance>(row->getMember(2)[0])->getHostId(), ceiling->getId());
    for (const auto& [index, id] : group->getMembers())
        EXPECT_EQ(doc.getElementAs<FamilyInstance>(id)->getHostId(), ceiling->getId());
}

// Applies to signs, too, however they are moved there, and whichever way the other wall runs.
TEST_F(PlacedByProgramsTest, ALedgeMovedToAnotherWallFollowsIt) {
    KindFamily rail, sign;
    ASSERT_EQ(rail.make(OST_GenericModel, Template::Line) + sign.make(OST_GenericModel, Template::Face), "");
    ASSERT_EQ(load(rail.doc, "Ledge") + load(sign.doc, "Sign"), "");
    Trf turn, mirror;
    // The turn takes the line from (1000, 500) to (11000, 500) to one from (-2000, 3500) to
    // (-2000, 13500). The mirroring at y = -3000 takes it to y = -6500.
    turn.setToRotationAtPoint(at(-2000, 500), {0, 0, 1}, M_PI / 2);
    mirror.setMirrorTrf(at(0, -3000), {0, 1, 0});
    const std::pair<const char*, Trf> ways[] = {{"beside", Trf::translation(at(0, 20000))},
                                                {"above", Trf::translation(at(0, 0, 3000))},
                                                {"above and beside", Trf::translation(at(0, 20000, 3000))},
                                                {"behind", Trf::translation(at(11000, 0))},
                                                {"turned", turn},
                                                {"mirrored", mirror}};
    ElementGroup* group = nullptr;
    for (const std::string how : {"pasted", "placed with a group", "moved with a group"}) {
        // Pasting works on loose elements, while the two other methods need a group. When the
        // group itself is moved, no copies are made and the elements are compared with their own
        // earlier boxes.
        const bool isGrouped = how != "pasted", isMoved = how == "moved with a group";
        Arr<ElementId> things;
        change(doc, [&] {
            // The order matters, because the boxes before and after are compared by index: the
            // sign on the wall, the ledge on the wall and the ledge on the floor.
            things = {d.place(type("Small", "Sign"), at(7000, 400, 1500), wall)->getId(),
                      d.placeAlong(type("Small", "Ledge"), at(2000, 400, 900), at(4500, 400, 900), wall)->getId(),
                      d.placeAlong(type("Small", "Ledge"), at(2000, 3000), at(4500, 3000), floor)->getId()};
            if (isGrouped)
                group = ElementGroup::create(&doc, things, "Things");
        });
        for (const auto& [name, way] : ways) {
            SCOPED_TRACE(std::string(name) + ", " + how);
            Arr<Outline> before;
            for (const ElementId id : things) {
                before.push_back(Outline());
                ASSERT_TRUE(doc.getElement(id)->getBBox(&before.back()));
            }
            kvo::Set<ElementId> others;
            change(doc, [&] {
                // A way that leads upwards needs the new wall and floor on the upper level; the
                // others stay on the ground level.
                const Level* level = way.getOrigin().z > 0 ? upper : ground;
                // The new wall and floor are drawn through the mapped points, so they are ready
                // where the elements will arrive. For the turned way the new wall runs along y
                // instead of x.
                others.insert(makeNewWall(WallClass::Basic, &doc,
                                          GLine(way.mapPoint(at(1000, 500)), way.mapPoint(at(11000, 500))), layers,
                                          level->getId(), 3000 * kMm)
                                  ->getId());
                others.insert(Floor::create(&doc, layers,
                                            d.addSketch(d.addSketchPlane(level),
                                                        {way.mapPoint(at(1000, 1000)), way.mapPoint(at(11000, 1000)),
                                                         way.mapPoint(at(11000, 9000)), way.mapPoint(at(1000, 9000))}))
                                  ->getId());
            });
            Arr<ElementId> copies;
            EXPECT_EQ(change(doc,
                             [&] {
                                 if (isMoved) {
                                     // The elements keep their ids when their group is moved, so
                                     // they stand in for the copies in the checks below.
                                     copies = things;
                                     EXPECT_EQ(transformElements(&doc, {group->getId()}, way), Err_Success);
                                     return;
                                 }
                                 if (isGrouped) {
                                     // Placing a group returns the new one, and its members are
                                     // taken in the order in which they were grouped.
                                     for (const auto& [index, id] : group->place(way)->getMembers())
                                         copies.push_back(id);
                                     return;
                                 }
                                 PasteOptions options;
                                 options.trf = way;
                                 EXPECT_EQ(copyToClipboard(&doc, nullptr, things), Err_Success);
                                 EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &copies), Err_Success);
                             }),
                      0);
            EXPECT_EQ(told(), "");
            // A paste may return more than was selected, but fewer would make the index in the
            // checks run past the end.
            ASSERT_GE(copies.size(), things.size());
            // Maps the box from before the change and compares two opposite corners, with the
            // distances added up. This is used for the arrival and again after the new hosts have
            // moved.
            const auto expectAt = [&](const Trf& trf) {
                for (int i = 0; i < things.size(); ++i) {
                    Outline due = before[i], box;
                    ASSERT_TRUE(doc.getElement(copies[i])->getBBox(&box));
                    due.transform(trf);
                    EXPECT_LT(vecDist(box.getMin(), due.getMin()) + vecDist(box.getMax(), due.getMax()), 1e-6)
                        << i << ": " << boxOf(doc.getElement(copies[i]));
                }
            };
            expectAt(way);
            const XYZ shift = at(300, 700);
            // Just the new wall and floor are moved. If an element still belonged to its old host,
            // or to none, it would stay behind and the next check would fail.
            change(doc, [&] { EXPECT_EQ(transformElements(&doc, others, Trf::translation(shift)), Err_Success); });
            expectAt(Trf::translation(shift) * way);
            // Each round makes three changes: the new hosts, the arrival and the shift. Undoing
            // exactly these keeps the things and their group for the next way, so a change added
            // to the loop needs another undo.
            for (int i = 0; i < 3; ++i)
                ASSERT_TRUE(doc.getTransactions().undo());
        }
    }
}

// The ledge is either selected or just moves with its host. Mirroring twice restores everything.
TEST_F(PlacedByProgramsTest, ALedgeIsMirroredWithItsHost) {
    KindFamily rail;
    ASSERT_EQ(rail.make(OST_GenericModel, Template::Line), "");
    ASSERT_EQ(load(rail.doc), "");
    const Instance *onWall = nullptr, *onFloor = nullptr;
    change(doc, [&] {
        onWall = d.placeAlong(type("Small"), at(2000, 350, 900), at(4500, 350, 900), wall);
        onFloor = d.placeAlong(type("Small"), at(2000, 3000), at(4500, 3000), floor);
    });
    ASSERT_TRUE(onWall && onFloor) << told();
    // The boxes follow from the planes. At x = 5000 the range 2000 to 4500 becomes 5500 to 8000.
    // At y = 500 the range -100 to 400 becomes 600 to 1100, on the other side of the wall. The
    // plane at an angle swaps x and y. On the floor, 3000 to 4000 becomes 6000 to 7000.
    const struct {
        const char* mirror;
        const Instance* ledge;
        const Element* host;
        Plane plane;
        std::string box;
    } rows[] = {{"across the wall", onWall, wall, Plane({1, 0, 0}, at(5000, 0)), "5500 -100 900 .. 8000 400 1900"},
                {"along the wall", onWall, wall, Plane({0, 1, 0}, at(0, 500)), "2000 600 900 .. 4500 1100 1900"},
                {"at an angle", onWall, wall, Plane(XYZ(1, -1, 0).unit(), at(0, 0)), "-100 2000 900 .. 400 4500 1900"},
                {"on the floor", onFloor, floor, Plane({0, 1, 0}, at(0, 5000)), "2000 6000 0 .. 4500 7000 500"}};
    for (const auto& row : rows)
        for (const bool isNamed : {false, true})
            for (const bool isTransformed : {false, true}) {
                SCOPED_TRACE(std::string(row.mirror) + (isNamed ? ", named" : "") + (isTransformed ? ", moved" : ""));
                const std::string before = boxOf(row.ledge);
                // The host is in the set in all four variants, and the ledge just in the named
                // ones. A named ledge must not be mirrored twice, once by itself and once with its
                // host.
                kvo::Set<ElementId> ids{row.host->getId()};
                if (isNamed)
                    ids.insert(row.ledge->getId());
                Trf mirror;
                mirror.setMirrorTrf(row.plane.getOrigin(), row.plane.getNorm());
                // The first pass expects the mirrored box and the second the one from before. As
                // this restores the host as well, the next variant can start without an undo.
                for (const std::string& expected : {row.box, before}) {
                    change(doc, [&] {
                        EXPECT_EQ(
                            isTransformed ? transformElements(&doc, ids, mirror) : mirrorElements(&doc, ids, row.plane),
                            Err_Success);
                    });
                    EXPECT_EQ(boxOf(row.ledge), expected) << told();
                }
            }
}

// The new end point may be given at any height.
TEST_F(PlacedByProgramsTest, TheEndOfALineStaysInItsPlane) {
    KindFamily rail;
    ASSERT_EQ(rail.make(OST_GenericModel, Template::Line), "");
    ASSERT_EQ(load(rail.doc), "");
    Instance* placed = nullptr;
    change(doc, [&] { placed = d.placeAlong(type("Small"), at(2000, 3000), at(4000, 3000)); });
    ASSERT_TRUE(placed);
    change(doc, [&] {
        // The end goes from x = 4000 to 5000. Its height of 800 is ignored, so the box still
        // reaches from z = 0 to 500 and doesn't slope.
        EXPECT_EQ(placed->getCurveDriverForWrite()->setLineEnd(placed, 1, at(5000, 3000, 800)), Err_Success);
    });
    EXPECT_EQ(boxOf(placed), "2000 3000 0 .. 5000 4000 500");
}

TEST_F(PlacedByProgramsTest, AWrongPlacementMethodIsRefusedWithAReason) {
    const std::string inView = "It is placed in a view, not in the building.";
    // The last two texts are the reasons expected for placing at a point and along a line. An
    // empty text means that the placement must succeed.
    const struct {
        const char* name;
        ElementId category;
        Template kind;
        std::string atPoint, alongLine;
    } rows[] = {{"Chair", OST_Furniture, Template::Plain, "", "It is placed at a point, not along a line."},
                {"Rail", OST_GenericModel, Template::Line, "It is placed along a line, between two points.", ""},
                {"Joint", OST_DetailComponents, Template::Line, inView, inView}};
    for (const auto& row : rows) {
        KindFamily family;
        ASSERT_EQ(family.make(row.category, row.kind), "") << row.name;
        ASSERT_EQ(load(family.doc, row.name), "");
        const auto expectReason = [&](const Instance* placed, const std::string& reason) {
            EXPECT_EQ(!placed, !reason.empty()) << row.name;
            // An empty reason is found in every text, so for a successful placement just the line
            // above decides.
            EXPECT_NE(std::string(d.reason.c_str()).find(reason), std::string::npos) << row.name << ": " << d.reason;
        };
        change(doc, [&] {
            expectReason(d.place(type("Small", row.name), at(4000, 4000)), row.atPoint);
            expectReason(d.placeAlong(type("Small", row.name), at(4000, 4000), at(5000, 4000)), row.alongLine);
        });
        if (row.alongLine == inView) {
            // The same family is accepted once a plan is passed in place of a host.
            EXPECT_EQ(boxOfPlaced(
                          [&] { return d.placeAlong(type("Small", row.name), at(4000, 4000), at(6000, 4000), plan); }),
                      "4000 4000 0 .. 6000 5000 0");
        }
    }
}

TEST_F(PlacedByProgramsTest, ALedgeCannotStickOutOfItsWall) {
    KindFamily family;
    ASSERT_EQ(family.make(OST_GenericModel, Template::Line), "");
    ASSERT_EQ(load(family.doc, "Ledge"), "");
    change(doc, [&] {
        // This line leads straight away from the wall, from y = 300 to -700, so it can't lie on
        // the face. The next one runs along the wall, 100 in front of it, and is accepted.
        EXPECT_FALSE(d.placeAlong(type("Small", "Ledge"), at(4000, 300, 900), at(4000, -700, 900), wall));
        EXPECT_TRUE(d.placeAlong(type("Small", "Ledge"), at(4000, 300, 900), at(5000, 300, 900), wall));
    });
}

TEST_F(PlacedByProgramsTest, AChairCannotBecomeADetailComponent) {
    KindFamily chair, mark;
    ASSERT_EQ(chair.make(OST_Furniture, Template::Plain), "");
    ASSERT_EQ(mark.make(OST_DetailComponents, Template::Plain), "");
    ASSERT_EQ(load(chair.doc, "Chair"), "");
    ASSERT_EQ(load(mark.doc, "Mark"), "");
    Instance* placed = nullptr;
    change(doc, [&] { placed = d.place(type("Small", "Chair"), at(4000, 4000)); });
    // The change of type must be refused as a whole: the chair keeps its type, and the message
    // names the type that was asked for.
    change(doc, [&] { Drawing::changeType(placed, type("Small", "Mark")->getId()); });
    EXPECT_EQ(placed->getTypeId(), type("Small", "Chair")->getId());
    EXPECT_NE(told().find("Mark : Small"), std::string::npos) << told();
}

TEST_F(PlacedByProgramsTest, ADetailFamilyCanContainALineBasedDetail) {
    KindFamily joint, part;
    ASSERT_EQ(joint.make(OST_DetailComponents, Template::Line), "");
    const AString path = (files.folder + "/Joint.family").c_str();
    // The joint goes through a file because the second family loads it from a path. It must be
    // saved before the load below.
    ASSERT_EQ(DocumentFile::saveAs(&joint.doc, path), Err_Success);
    ASSERT_EQ(part.make(OST_DetailComponents, Template::Plain), "");
    ASSERT_EQ(part.load(path), Err_Success);
    EXPECT_EQ(change(part.doc,
                     [&] {
                         EXPECT_TRUE(part.placeAlong(part.findType("Joint", "Small"), at(0, 2000), at(3000, 2000)))
                             << part.reason;
                     }),
              0)
        << told();
    ASSERT_EQ(load(part.doc), "");
    EXPECT_EQ(boxOfPlaced([&] {
                  XYZ origin;
                  FamilyInstance* placed = FamilyInstance::create(&doc, origin.data(), type("Small")->getId());
                  // The view has to be set before the component is drawn, as a detail component
                  // belongs to a view and not to the building.
                  placed->setOwnerDBView(drafting);
                  return d.draw(placed);
              }),
              "0 0 0 .. 3000 3000 0");
}

// Views and levels don't count as hosts.
TEST_F(PlacedByProgramsTest, ViewsAndLevelsAreNotTreatedAsHosts) {
    KindFamily chair;
    ASSERT_EQ(chair.make(OST_Furniture, Template::Floor), "");
    ASSERT_EQ(load(chair.doc), "");
    // The casts give the list a single pointer type. Of the four, the wall must be refused, since
    // the family needs a floor, while the plan and the level are accepted as a place but not
    // recorded as a host.
    for (const Element* host : {static_cast<const Element*>(floor), static_cast<const Element*>(wall),
                                static_cast<const Element*>(plan), static_cast<const Element*>(ground)}) {
        const FamilyInstance* placed = nullptr;
        EXPECT_EQ(change(doc, [&] { placed = asKindOf<FamilyInstance>(d.place(type("Small"), at(4000, 4000), host)); }),
                  0)
            << told();
        EXPECT_EQ(!placed, host == wall) << d.reason;
        if (placed) {
            // The raw host is checked to make sure that no id of a view or level is stored there.
            EXPECT_EQ(placed->getRawHostId(), host == floor ? floor->getId() : ElementId());
        }
    }
}

TEST_F(PlacedByProgramsTest, AColumnPlacedInAWallStandsUpright) {
    KindFamily column;
    ASSERT_EQ(column.make(OST_Columns, Template::Plain), "");
    ASSERT_EQ(load(column.doc), "");
    // The column keeps its own z axis instead of turning to the wall's face, so its height of 500
    // runs from 900 to 1400.
    EXPECT_EQ(boxOfPlaced([&] { return d.place(type("Small"), at(4000, 500, 900), wall); }),
              "4000 500 900 .. 5000 800 1400");
}

// The family has its origin above its base.
TEST_F(PlacedByProgramsTest, AColumnBetweenLevelsStandsAtItsPoint) {
    const FamilySymbol* posts = loadDrawnFamily(&doc, "Post", OST_Columns, [](ADocument* drawn) {
        drawPost(drawn, 1);
        // The plane 1.5 above the base defines the family's origin. If it were used for placing,
        // the post would stand 1.5 too low.
        Drawing(drawn).addPlane(2, 1.5)->setDefinesOrigin(true);
    });
    for (const double height : {0.0, 2.0}) {  // the first one makes the shape of the type
        const Instance* post = nullptr;
        EXPECT_EQ(change(doc, [&] { post = d.place(posts, {20, 0, height}); }), 0) << told();
        ASSERT_TRUE(post);
        XYZ origin;
        static_cast<const FamilyInstance*>(post)->getInstanceOrigin(&origin);
        Outline box;
        EXPECT_TRUE(post->getBBox(&box));
        // The bottom of the post and the origin that is reported for it must both be at the given
        // height, for the post on the level and for the one 2 above it.
        EXPECT_NEAR(box.getMin().z, height, 1e-6);
        EXPECT_NEAR(origin.z, height, 1e-6);
    }
}

TEST_F(PlacedByProgramsTest, FurnitureKeepsItsDrawnHeightWhereverItsOriginIs) {
    KindFamily table;
    ASSERT_EQ(table.make(OST_Furniture, Template::Plain), "");
    // With the origin moved up by 500, a table placed by its origin would reach from -500 to 0.
    // The expected box starts at 0, as drawn.
    change(table.doc, [&] { table.addPlane(2, 500 * kMm)->setDefinesOrigin(true); });
    ASSERT_EQ(load(table.doc), "");
    for (int i = 0; i < 2; ++i)  // the first one makes the shape of the type
        EXPECT_EQ(boxOfPlaced([&] { return d.place(type("Small"), at(4000, 4000)); }), "4000 4000 0 .. 5000 4300 500");
}

// Includes the chairs in front of the cupboards. Seen from in front of the wall, the array continues in the same
// direction.
TEST_F(PlacedByProgramsTest, RepeatedCupboardsFollowTheFirstToAnotherWall) {
    KindFamily cupboard, chair;
    ASSERT_EQ(cupboard.make(OST_Furniture, Template::Wall), "");
    ASSERT_EQ(chair.make(OST_Furniture, Template::Plain), "");
    ASSERT_EQ(load(cupboard.doc) + load(chair.doc, "Chair"), "");
    // In both rows the new wall runs from the first point to the second, and the expected step has
    // the same direction: along y in the first case and against x in the second.
    const struct {
        const char* wall;
        XYZ from, to, step;
    } rows[] = {{"square to the first one", at(1000, 500), at(1000, 9000), at(0, 1500)},
                {"on the other side of the room", at(11000, 9000), at(1000, 9000), at(-1500, 0)}};
    for (const auto& [wallName, from, to, step] : rows) {
        SCOPED_TRACE(wallName);
        FamilyInstance* first = nullptr;
        const BaseArray* row = nullptr;
        const Element* other = nullptr;
        change(doc, [&] {
            other = makeNewWall(WallClass::Basic, &doc, GLine(from, to), layers, ground->getId(), 3000 * kMm);
            const Element* before = d.place(type("Small", "Chair"), at(3000, 1500));
            first = asKindOf<FamilyInstance>(d.place(type("Small"), at(3000, 500), wall));
            // The chair comes first in the list and the cupboard second, which is the order of the
            // members read below. The row starts with a step of 1500 along x, beside the old wall.
            row = BaseArray::create(&doc, {before->getId(), first->getId()}, Trf::translation(at(1500, 0)), 3);
        });
        ASSERT_TRUE(first && row) << told();
        // Just the first cupboard gets the new host, at 2000 along it. The chair in front of it
        // and the other members have to follow through the row.
        EXPECT_EQ(change(doc, [&] { first->changeHost(other->getId(), 2000 * kMm); }), 0) << told();
        for (int i = 1; i < 3; ++i)
            for (int k : {0, 1})
                EXPECT_EQ(boxOf(doc.getElement(row->getMember(i)[k]), double(i) * step),
                          boxOf(doc.getElement(row->getMember(0)[k])))
                    << i;
    }
}

// This is allowed if the wall is repeated as well.
TEST_F(PlacedByProgramsTest, RowsOfCupboardsCannotLeadAwayFromTheirWall) {
    KindFamily cupboard;
    ASSERT_EQ(cupboard.make(OST_Furniture, Template::Wall), "");
    ASSERT_EQ(load(cupboard.doc), "");
    const Element* first = nullptr;
    change(doc, [&] { first = d.place(type("Small"), at(3000, 500), wall); });
    ASSERT_TRUE(first) << told();
    // Tries to make a row of three and tells whether it worked. A row that was made is undone at
    // once, so that each attempt starts with the single cupboard.
    const auto canRepeat = [&](const Arr<ElementId>& ids, const XYZ& step) {
        bool isMade = false;
        change(doc, [&] { isMade = BaseArray::create(&doc, ids, Trf::translation(step), 3); });
        if (isMade)
            doc.getTransactions().undo();
        return isMade;
    };
    // A step of 4000 across the wall would leave the copies without it. Steps along the wall and
    // upwards keep them on its face, and in the last case each copy brings its own wall.
    EXPECT_FALSE(canRepeat({first->getId()}, at(0, 4000)));
    EXPECT_TRUE(canRepeat({first->getId()}, at(1500, 0)));
    EXPECT_TRUE(canRepeat({first->getId()}, at(0, 0, 1000)));
    EXPECT_TRUE(canRepeat({wall->getId(), first->getId()}, at(0, 4000)));
}

TEST_F(PlacedByProgramsTest, WindowsCannotBePlacedBeyondTheWallsEnd) {
    KindFamily window;
    ASSERT_EQ(window.make(OST_Windows, Template::Plain), "");
    ASSERT_EQ(load(window.doc), "");
    change(doc, [&] { EXPECT_FALSE(d.place(type("Small"), at(13000, 500), wall)); });
    EXPECT_EQ(told(), " [\"Kind : Small\" can't be placed here. The wall does not reach that far.]");
    // The same window fits at x = 10000. The messages must be empty again, so the earlier refusal
    // doesn't carry over into the next change.
    change(doc, [&] { EXPECT_TRUE(d.place(type("Small"), at(10000, 500), wall)); });
    EXPECT_EQ(told(), "");
}

TEST_F(PlacedByProgramsTest, AWindowFacesTheOutsideOfItsWall) {
    KindFamily window;
    ASSERT_EQ(window.make(OST_Windows, Template::Plain), "");
    ASSERT_EQ(load(window.doc), "");
    for (const bool isFlipped : {false, true}) {
        const Instance* placed = nullptr;
        EXPECT_EQ(change(doc,
                         [&] {
                             wall->setFlipped(isFlipped);
                             // The wall stays in the document with the first window in it, so the
                             // second window is placed at x = 8000 to keep clear of the one at
                             // 4000.
                             placed = d.place(type("Small"), at(isFlipped ? 8000 : 4000, 500), wall);
                         }),
                  0)
            << told();
        ASSERT_TRUE(placed) << d.reason;
        const Trf trf = placed->getTotalTrf();
        EXPECT_NEAR(trf.getY().y, isFlipped ? -1 : 1, 1e-9);
        // A positive determinant means that the window was turned and not mirrored. When its y
        // axis is reversed, its x axis must be reversed as well.
        EXPECT_GT(trf.det(), 0) << "its hinges stay on their side";
    }
}

TEST_F(PlacedByProgramsTest, CupboardsArePlacedOnTheChosenWallSide) {
    KindFamily cupboard;
    ASSERT_EQ(cupboard.make(OST_Casework, Template::Wall), "");
    ASSERT_EQ(load(cupboard.doc), "");
    for (const bool isFlipped : {false, true})
        for (const double y : {100, 900}) {
            const Instance* placed = nullptr;
            change(doc, [&] {
                wall->setFlipped(isFlipped);
                // The flipped wall gets its cupboards at x = 7000, away from those placed at 3000
                // in the first round.
                placed = d.place(type("Small"), at(isFlipped ? 7000 : 3000, y), wall);
            });
            ASSERT_TRUE(placed) << told();
            Outline box;
            ASSERT_TRUE(placed->getBBox(&box));
            EXPECT_EQ(box.getCenter().y > 500 * kMm, y > 500) << boxOf(placed) << isFlipped;
        }
}

TEST_F(PlacedByProgramsTest, ShorteningAWallWarnsAboutALedgeBeyondIt) {
    KindFamily rail;
    ASSERT_EQ(rail.make(OST_GenericModel, Template::Line), "");
    ASSERT_EQ(load(rail.doc), "");
    change(doc, [&] { d.placeAlong(type("Small"), at(2000, 400, 900), at(4500, 400, 900), wall); });
    for (const double start : {3000, 5000}) {
        change(doc, [&] { wall->getCurveDriverForWrite()->setLineEnd(wall, 0, at(start, 500)); });
        // The ledge reaches from x = 2000 to 4500. With the wall starting at 3000, a part of it
        // still touches the face and no warning is given. With the wall starting at 5000, nothing
        // of it does.
        EXPECT_EQ(told(), start > 4500 ? " [The element lies outside the face of its host.]" : "");
    }
}

TEST_F(PlacedByProgramsTest, EachCopyOfAFloorHasItsOwnOpening) {
    change(doc, [&] {
        const std::vector<XYZ> stairs{at(3000, 3000), at(5000, 3000), at(5000, 6000), at(3000, 6000)};
        Opening::create(&doc, floor->getId(), d.addSketch(d.addSketchPlane(ground), stairs));
    });
    const double volume = Drawing::volumeOf(floor);
    // The map is used for all three rounds and must give the newest copy after each of them, as
    // the original's id is the key every time.
    kvo::Map<ElementId, ElementId> copies;
    for (int i = 1; i < 4; ++i) {
        EXPECT_EQ(change(doc,
                         [&] {
                             EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {floor->getId()}, &copies), Err_Success);
                             // A copy starts in the place of the original, so it is moved by the
                             // full distance for its round: 20000, 40000 and 60000.
                             EXPECT_EQ(transformElements(&doc, {copies.at(floor->getId())},
                                                         Trf::translation(at(0, 20000 * i))),
                                       Err_Success);
                         }),
                  0)
            << told();
        const Element* copy = doc.getElement(copies.at(floor->getId()));
        // A copy whose opening was lost or shared with the original would have a larger volume
        // than the original.
        EXPECT_NEAR(Drawing::volumeOf(copy), volume, 1e-6);
        EXPECT_EQ(boxOf(copy, at(0, 20000 * i)), boxOf(floor));
    }
}

struct WallThatGetsRoundTest : PlacedByProgramsTest {
    // The wall runs beside the fixture's own one, 4000 long, with its front face at y = 11900.
    const XYZ from = at(1000, 12000), to = at(5000, 12000);
    VWall* bent = nullptr;

    WallThatGetsRoundTest() {
        change(doc, [&] {
            bent = makeNewWall(WallClass::Basic, &doc, GLine(from, to), layers, ground->getId(), 3000 * kMm);
        });
    }
    void bend() {
        change(doc, [&] {
            // The arc keeps both ends and bulges by 1000 in the middle. Its radius is (2000 * 2000
            // + 1000 * 1000) / (2 * 1000) = 2500.
            Owner<GCurve> round(GArc::throughPoints(from, at(3000, 13000), to));
            // The wall's driver takes over the arc, so the local owner must not be used
            // afterwards.
            EXPECT_EQ(bent->getCurveDriverForWrite()->setCurve(bent, std::move(round), true, true), 0);
        });
    }
};

// The shelf cuts no opening, but keeps its relative position along the wall, as doors do.
TEST_F(WallThatGetsRoundTest, BendingAWallKeepsItsShelfInPosition) {
    KindFamily shelf;
    ASSERT_EQ(shelf.make(OST_Casework, Template::Wall), "");
    ASSERT_EQ(load(shelf.doc), "");
    const Instance* placed = nullptr;
    change(doc, [&] { placed = d.place(type("Small"), at(3000, 12000), bent); });
    bend();
    // The shelf was placed halfway along the straight wall. Half of the arc also lies at x = 3000,
    // so this coordinate must stay the same although the wall is longer now.
    EXPECT_NEAR(placed->getTrf().getOrigin().x / kMm, 3000, 0.1) << told();
}

// The ledge is straight, so it touches the wall only at its middle.
TEST_F(WallThatGetsRoundTest, BendingAWallDetachesItsLedgeWithAWarning) {
    KindFamily rail;
    ASSERT_EQ(rail.make(OST_GenericModel, Template::Line), "");
    ASSERT_EQ(load(rail.doc), "");
    const Instance* ledge = nullptr;
    change(doc, [&] { ledge = d.placeAlong(type("Small"), at(2000, 11900, 900), at(4000, 11900, 900), bent); });
    bend();
    EXPECT_NE(told().find("no longer flat"), std::string::npos) << told();
    // The middle of the wall moves from y = 12000 to 13000 and its front face to 12900. The ledge
    // moves by the same 1000, keeps its length of 2000 and ends at that face.
    EXPECT_EQ(boxOf(ledge), "2000 12400 900 .. 4000 12900 1900");
    // A later move of the wall must not bring up the warning again, as the ledge was already
    // detached.
    change(doc, [&] { Drawing::move(bent, at(0, 1000)); });
    EXPECT_EQ(told(), "");
}

TEST_F(PlacedByProgramsTest, LevelBasedMonitorsCannotBePlacedOnDesks) {
    KindFamily furniture;
    ASSERT_EQ(furniture.make(OST_Furniture, Template::Plain), "");
    ASSERT_EQ(load(furniture.doc), "");
    change(doc, [&] {
        const Instance* desk = d.place(type("Large"), at(2300, 1700));
        // The point is on top of the desk, 500 above the floor. The refusal must name what the
        // family needs and which families would fit there.
        EXPECT_FALSE(d.place(type("Small"), at(2700, 1900, 500), desk));
    });
    EXPECT_EQ(told(),
              " [\"Kind : Small\" can't be placed here. It needs a floor or a level. Only families that fit on any "
              "face can be placed on other components.]");
}

TEST_F(PlacedByProgramsTest, LevelBasedFurnitureCannotBePlacedOnOtherPlanes) {
    KindFamily furniture;
    ASSERT_EQ(furniture.make(OST_Furniture, Template::Plain), "");
    ASSERT_EQ(load(furniture.doc), "");
    change(doc, [&] {
        EXPECT_TRUE(d.place(type("Large"), at(2300, 1700), plane)) << "of a level";
        // This plane is upright at x = 2300, while the one above belongs to a level and is
        // accepted.
        EXPECT_FALSE(d.place(type("Large"), at(2300, 5700), d.addSketchPlane(d.addPlane(0, 2300 * kMm))));
    });
    EXPECT_NE(told().find("any face can be placed on other planes"), std::string::npos) << told();
}

// The author saved the family with the lower sill's type as the current one.
TEST_F(PlacedByProgramsTest, TheFirstWindowTakesItsTypesSillHeight) {
    KindFamily window;
    ASSERT_EQ(window.make(OST_Windows, Template::Plain), "");
    const auto drawOpening = [&] {
        const ElementId sill = window.length("Sill", 900, false);
        const RefPlane* bottom = window.addPlane(2, 900 * kMm);
        // The dimension between the level and the plane is driven by the parameter, so a type's
        // sill height moves the plane. The plane is drawn at 900, which agrees with the
        // parameter's first value.
        window.addDimension(window.level(), bottom, {0, 0, 1})->setSegParamId(window.evaluator, 0, sill);
        const SketchPlane* middle = window.addSketchPlane(window.find(FamilyPredefRef::CenterFrontBack));
        VarSketch* hole = window.draw(new VarSketch(&window.doc, middle->getId()));
        // The first side of the hole is its lower edge, and it is tied to the plane. The three
        // others are tied to nothing, so a different sill height moves just the lower edge.
        window.hold(hole, {{-500, 0, 900}, {500, 0, 900}, {500, 0, 2000}, {-500, 0, 2000}},
                    {bottom, nullptr, nullptr, nullptr});
        EXPECT_TRUE(Opening::create(&window.doc, window.family->getDummyRefId(0), hole));
        // The lower type is added last and so is the current one when the family is loaded. Its
        // height of 300 must not be taken over by a window of the other type.
        for (const auto& [name, height] : {std::pair("High", 900.0), {"Low", 300.0}})
            EXPECT_EQ(window.addType(name, {{sill, ParamStorage(height * kMm)}}), Err_Success);
    };
    ASSERT_EQ(change(window.doc, drawOpening), 0) << told();
    ASSERT_EQ(load(window.doc), "");
    // Two windows are placed, because the first of a type is the one that makes its shape and
    // could still see the values of the current type.
    for (const double x : {4000, 8000}) {
        const Instance* placed = nullptr;
        change(doc, [&] { placed = d.place(type("High"), at(x, 500), wall); });
        ASSERT_TRUE(placed) << d.reason;
        EXPECT_NEAR(placed->getParameterValue(INSTANCE_SILL_HEIGHT_PARAM)->asDouble(), 900 * kMm, 1e-6) << x;
    }
}

// The wall is thicker than in the family, so the component uses a slave.
TEST_F(PlacedByProgramsTest, EditingAHiddenTypeChangesItsMasterType) {
    KindFamily window;
    ASSERT_EQ(window.make(OST_Windows, Template::Plain), "");
    ASSERT_EQ(load(window.doc), "");
    Instance* placed = nullptr;
    ASSERT_EQ(change(doc, [&] { placed = d.place(type("Small"), at(4000, 500), wall); }), 0) << told();
    const ElementId width = d.findParameter(type("Small"), "Width");
    ASSERT_EQ(change(doc,
                     [&] {
                         const DoubleParameterValue wider(1500 * kMm);
                         // The edit is made on the symbol that the component uses, which is not
                         // the type that was chosen for it. The new width must reach that type as
                         // well.
                         EXPECT_EQ(placed->getSymbol()->setParameterValue(width, &wider), Err_Success);
                     }),
              0)
        << told();
    EXPECT_NEAR(type("Small")->getParameterValue(width)->asDouble(), 1500 * kMm, 1e-9);
    // The symbol is fetched again, since the component may use a different one after the change.
    EXPECT_NEAR(placed->getSymbol()->getParameterValue(width)->asDouble(), 1500 * kMm, 1e-9);
}
