// Windows and doors in in-place walls, and hatches in slabs.
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/SketchedHost.h"
#include "app/house/PlacementTool.h"
#include "tests/Authoring/OpenableBuilding.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

// The walls are 10 long, 10 high and 0.5 thick, and viewed from the south. Inserts are 1 wide and 2 high.
struct InPlaceWallTest : OpenableBuilding {
    // The view that click() hands to the placement tool. It can't be created by its initializer
    // because it has to be drawn within a change, so the constructor does that. It is null until
    // then.
    DBViewSection* elevation = nullptr;
    // Runs from (0, 0, 0) to (10, 0.5, 10), so its middle plane is at y = 0.25, where the tests
    // expect the origins of inserts.
    FamilyInstance* wall = drawWall("Wall", 0);

    InPlaceWallTest() {
        change([&] {
            elevation =
                draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Elevation));
        });
    }
    // Draws a box of 10 x 0.5 x 10 with its south face at y. getHole relies on this size.
    FamilyInstance* drawWall(const char* name, double y) {
        return drawInPlace(OST_Walls, name, [&] { addBox({0, y, 0}, {10, y + 0.5, 10}); });
    }
    // Places an insert as a user would, with a click at x in the elevation. The point lies at y =
    // -8, in front of the walls, so it isn't on the host itself. A failed placement is reported
    // here but still returns null, as ASSERT_TRUE can't be used in a function that returns a
    // value. Callers that go on to use the result should check it.
    FamilyInstance* click(FamilySymbol* type, double x, FamilyInstance* in) {
        FamilyInstance* insert = PlacementTool(&doc, elevation, type).click({x, -8, 1}, in);
        EXPECT_TRUE(insert);
        return insert;
    }
    // Returns the volume that is missing from a wall of 10 x 10 x 0.5 = 50. One insert gives 1 x 2
    // x 0.5 = 1. The wall is looked up by its id in the given document, so a pointer from doc also
    // serves for a reopened copy. Don't use it for walls of another size.
    static double getHole(const ADocument& in, const FamilyInstance* wall) {
        return 50 - in.getElementAs<FamilyInstance>(wall->getId())->getComputedSymbol()->getGeometry()->computeVolume();
    }
};

// Moves, turns, reopens and regenerates a wall with an insert, and measures the hole after each
// step. The hole must stay 1 until the insert is deleted.
TEST_F(InPlaceWallTest, InsertsStillCutAMovedInPlaceWall) {
    for (FamilySymbol* type : {windows, doors}) {
        FamilyInstance* insert = click(type, 4, wall);
        ASSERT_TRUE(insert);
        const ElementId id = insert->getId();
        EXPECT_NEAR(getHole(doc, wall), 1, 1e-9);
        EXPECT_EQ(change([&] {
                      // Both steps are one change and thus a single undo step, which the count of
                      // undos below relies on. The angle is in radians, so that the wall ends up
                      // parallel to no axis.
                      move(wall, {9, 0, 0});
                      rotateElements(&doc, {wall->getId()}, GLine({0, 0, 0}, {0, 0, 1}), 1);
                  }),
                  Err_Success);
        EXPECT_NEAR(getHole(doc, wall), 1, 1e-9);
        // The wall now points along (cos 1, sin 1), so this shift is oblique to it: about 2 * cos
        // 1 = 1.08 of it lies along the wall. A hole that is still 1 shows that the insert cuts
        // the full thickness and hasn't left the wall.
        EXPECT_EQ(change([&] { move(doc.getElement(id), {2, 0, 0}); }), Err_Success);
        EXPECT_NEAR(getHole(doc, wall), 1, 1e-9);
        EXPECT_NEAR(getHole(*reopen(), wall), 1, 1e-9);
        // Touches everything, so the hole must also result from a regeneration that isn't limited
        // to what an edit has changed.
        EXPECT_EQ(change([&] { markAllAtomsTouched(&doc); }), Err_Success);
        EXPECT_NEAR(getHole(doc, wall), 1, 1e-9);
        // Takes back the three changes since the click: the moved wall, the moved insert and the
        // touched atoms. The wall is then at its first position again, where the next type will be
        // clicked.
        for (int i = 0; i < 3; ++i)
            ASSERT_TRUE(doc.getTransactions().undo());
        EXPECT_NEAR(getHole(doc, wall), 1, 1e-9);
        // Deleting the insert has to close the hole. It also leaves an uncut wall for the next
        // type, whose first check expects a hole of exactly 1.
        EXPECT_EQ(change([&] { doc.deleteElementAndChildren(id); }), Err_Success);
        EXPECT_NEAR(getHole(doc, wall), 0, 1e-9);
    }
}

// The wall is sketched on the top face of a floor and so depends on it. Floor, wall and door are
// then mirrored together, and the door must still be in its wall and cut it.
TEST_F(InPlaceWallTest, DoorsAreMirroredWithTheFloorBelowTheirWall) {
    Floor* slab = nullptr;
    change([&] {
        slab = Floor::create(&doc, wallType,
                             addSketch(addSketchPlane(floor), {{0, 0, 0}, {10, 0, 0}, {10, 9, 0}, {0, 9, 0}}));
    });
    const FamilyInstance* onSlab = drawInPlace(OST_Walls, "Wall", [&] {
        Arr<int> top;
        slab->getTopOrBottomFaces(true, &top);
        // The sketch plane refers to the face of the slab instead of a fixed plane, which ties the
        // wall to the slab.
        const auto* plane = draw(new SketchPlane(&doc, newGeomOnPlaneRef(GeomRef(slab->getId(), top[0])), ElementId()));
        VarSketch* outline = addSketch(plane, {{0, 5, 0}, {10, 5, 0}, {10, 5.5, 0}, {0, 5.5, 0}});
        // The sign of the normal makes the wall go up whichever way the sketch plane faces: with a
        // normal of -z, the end is at -10 along it, which is 10 upwards.
        ExtrusionElem::create(&doc, outline, 0, 10 * outline->getNorm().z);
    });
    const Element* door = nullptr;
    change([&] { door = place(doors, {3, 5.1, 0}, onSlab); });
    ASSERT_TRUE(door) << reason;
    const kvo::Set<ElementId> all{slab->getId(), onSlab->getId(), door->getId()};
    change([&] { mirrorElements(&doc, all, Plane({1, 0, 0}, {0, 0, 0})); });
    // The door is 1 wide and centred at x = 3, so it covers 2.5 to 3.5. Mirrored at x = 0, it
    // covers -3.5 to -2.5.
    EXPECT_NEAR(boxOf(door).getMin().x, -3.5, 1e-6);
    EXPECT_NEAR(getHole(doc, onSlab), 1, 1e-9);
}

// Copies a door within the second instance of a group. The copy has to find the wall of that
// instance, not the one in the first group, which is 10 below it.
TEST_F(InPlaceWallTest, DoorsAreCopiedAlongAWallThatItsGroupHasPlacedUpstairs) {
    const Element* door = nullptr;
    change([&] {
        addLevel(10);
        door = place(doors, {3, 0.1, 0}, wall);
    });
    ASSERT_TRUE(door) << reason;
    ElementGroup *first = nullptr, *above = nullptr;
    change([&] {
        first = ElementGroup::create(&doc, {wall->getId(), door->getId()}, "Flat");
        above = first->place(Trf::translation({0, 0, 10}));
    });
    // Finds the counterpart of a member of the first group in the one above. Both instances share
    // the member indices, so the index leads from one to the other.
    const auto getTwin = [&](const Element* member) {
        return above->getMemberIdFromIndex(first->getMemberIndex(member->getId()));
    };
    change([&] {
        copyToClipboard(&doc, nullptr, {getTwin(door)});
        PasteOptions options;
        options.trf = Trf::translation({3, 0, 0});
        EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options), Err_Success);
        clearClipboards();
    });
    // The wall above has its own door at x = 3 and the pasted one at x = 6, which don't overlap,
    // so the two holes add up to 2.
    EXPECT_NEAR(getHole(doc, doc.getElementAs<FamilyInstance>(getTwin(wall))), 2, 1e-9);
}

// Places each type once by code and once with a click at the same x, and compares the two
// transforms. The first insert is removed before the second one is placed, so they never share the
// wall.
TEST_F(InPlaceWallTest, InsertsPlacedByCodeMatchClickedOnes) {
    for (FamilySymbol* type : {windows, doors}) {
        const FamilyInstance* placed = nullptr;
        EXPECT_EQ(change([&] { placed = asKindOf<FamilyInstance>(place(type, {7, 0.1, 0}, wall)); }), Err_Success);
        ASSERT_TRUE(placed) << reason;
        EXPECT_NEAR(getHole(doc, wall), 1, 1e-9);
        // Kept as a copy, because the insert is deleted before the comparison.
        const Trf byProgram = placed->getTrf();
        EXPECT_EQ(change([&] { doc.deleteElementAndChildren(placed->getId()); }), Err_Success);
        const FamilyInstance* clicked = click(type, 7, wall);
        EXPECT_TRUE(byProgram.isEqual(clicked->getTrf())) << type->getFullName();
        EXPECT_EQ(change([&] { doc.deleteElementAndChildren(clicked->getId()); }), Err_Success);
    }
    // The wall covers x from 0 to 10. Beyond its end, placing has to fail with null and to give a
    // reason.
    change([&] { EXPECT_FALSE(place(windows, {11, 0.1, 0}, wall)); });
    EXPECT_FALSE(reason.empty()) << "the wall has ended there";
}

// The sidelight is a nested window, which needs a wall, too.
TEST_F(InPlaceWallTest, InPlaceWallsCanHostDoorsWithSidelights) {
    // Saves a family under the given name in a folder of its own and returns the path. The
    // temporary file is kept in the fixture's list, so that it outlives this call and the family
    // can be loaded from there.
    const auto save = [&](ADocument* family, const char* name) {
        files.push_back(std::make_unique<TempFile>());
        const AString path = (files.back()->folder + "/" + name).c_str();
        EXPECT_EQ(DocumentFile::saveAs(family, path), Err_Success);
        return path;
    };
    // Three documents are involved: the window family is loaded into the door family, which is
    // then loaded into the project. Each must be saved after its last change and before it is
    // loaded.
    ADocument light, entrance;
    changeIn(&light, [&] {
        InsertFamily(&light, OST_Windows, 0.5, 1, 1, 0.1);
        // The checks at the end expect the sidelight as an element of its own in the project,
        // listed in the door's table of sub-instances.
        asKindOf<Family>(light.getOwnerFamilyBase())->setShared(true);
    });
    changeIn(&entrance, [&] { InsertFamily(&entrance, OST_Doors, 1, 2, 0, 0.1); });
    const FamilySymbol* sidelight = loadFamily(&entrance, save(&light, "Light"));
    changeIn(&entrance, [&] {
        const auto* family = asKindOf<Family>(entrance.getOwnerFamilyBase());
        // Within the door family, the sidelight is hosted by the family's own sample wall. In the
        // project, the actual host must take its place.
        EXPECT_TRUE(Drawing(&entrance).place(sidelight, {1.5, 0, 0}, entrance.getElement(family->getDummyRefId(0))));
    });
    loadFamily(&doc, save(&entrance, "Entrance"));
    const FamilyInstance* door = nullptr;
    EXPECT_EQ(change([&] {
                  door = asKindOf<FamilyInstance>(place(findType("Entrance", "Entrance"), {5, 0.1, 0}, wall));
              }),
              Err_Success);
    ASSERT_TRUE(door) << reason;
    // Has to be an assertion, because the next line reads the first entry of the table.
    ASSERT_EQ(door->getSubInstTable().size(), 1);
    const auto* part = doc.getElementAs<FamilyInstance>(door->getSubInstTable().begin()->first);
    // The nested window must belong to the in-place wall itself, and have the same elevation as
    // its door.
    EXPECT_EQ(part->getHostId(), wall->getId());
    EXPECT_NEAR(part->getElevation(), door->getElevation(), 1e-9);
}

// In an in-place wall it needs a position on a face, which wasn't picked.
TEST_F(InPlaceWallTest, AWindowCannotSwitchToAnInPlaceWall) {
    FamilyInstance* window = nullptr;
    const VWall* plain = nullptr;
    change([&] { plain = addWall({0, 20, 0}, {10, 20, 0}); });
    change([&] { window = asKindOf<FamilyInstance>(place(windows, {5, 20, 0}, plain)); });
    ASSERT_TRUE(window);
    // The change as a whole succeeds. The refusal shows up as a report, which the next line
    // claims, and in the host that stays the same.
    EXPECT_EQ(change([&] { window->changeHost(wall->getId(), 5); }), Err_Success);
    EXPECT_TRUE(claimReport("An insert keeps its host"));
    EXPECT_EQ(window->getHostId(), plain->getId());
}

// Edits the shape of an in-place wall that already has a window. The opening must then go through
// the new thickness as well.
TEST_F(InPlaceWallTest, AThickenedInPlaceWallKeepsItsOpening) {
    ExtrusionElem* body = nullptr;
    FamilyInstance* thicker = drawInPlace(OST_Walls, "Thicker", [&] { body = addBox({0, 6, 0}, {10, 6.5, 10}); });
    // The body is looked up by this id once the wall has been opened for editing.
    const ElementId bodyId = body->getId();
    ASSERT_TRUE(click(windows, 4, thicker));
    open(doc, thicker->getId());
    EXPECT_EQ(change([&] {
                  // Curve 2 is the north edge of the outline. It goes from y = 6.5 to 7, which
                  // makes the wall 1 thick instead of 0.5.
                  move(doc.getElementAs<ExtrusionElem>(bodyId)->getSketch()->getCurveElem(2), {0, 0.5, 0});
              }),
              Err_Success);
    ASSERT_TRUE(finish(doc));
    // The wall is now 10 x 10 x 1 = 100 and the hole 1 x 2 x 1 = 2. getHole doesn't fit here, as
    // it assumes a volume of 50.
    EXPECT_NEAR(thicker->getComputedSymbol()->getGeometry()->computeVolume(), 100 - 2, 1e-9);
}

TEST_F(InPlaceWallTest, WindowsCanBeRepeatedAlongAnInPlaceWall) {
    const FamilyInstance* window = click(windows, 4, wall);
    // Makes room for the array. With steps of 3, the windows will be at x = 2, 5 and 8 and cover
    // 1.5 to 8.5. Starting from 4, the last one would be at 10 and stick out of the wall.
    change([&] { transformElements(&doc, {window->getId()}, Trf::translation({-2, 0, 1})); });
    EXPECT_LT(vecDist(window->getTrf().getOrigin(), {2, 0.25, 1}), 1e-9);
    // The count includes the original window, so there are three holes in the end and not four.
    change([&] { BaseArray::create(&doc, {window->getId()}, Trf::translation({3, 0, 0}), 3); });
    EXPECT_NEAR(getHole(doc, wall), 3, 1e-9);
}

// A new level must take the window along with its height above the level unchanged, and a new
// height must move it from there. The same is expected in an in-place wall and in an ordinary one.
TEST_F(InPlaceWallTest, WindowsFollowTheirLevelAndHeightInAnyWall) {
    const Level* upstairs = nullptr;
    const Element* plain = nullptr;
    change([&] {
        upstairs = addLevel(4);
        plain = addWall({0, 12, 0}, {10, 12, 0});
    });
    // The cast gives both entries the same type, without which the list can't be deduced.
    for (const Element* host : {static_cast<const Element*>(wall), plain}) {
        FamilyInstance* window = nullptr;
        change([&] { window = asKindOf<FamilyInstance>(place(windows, {4, host == plain ? 12.0 : 0.0, 1}, host)); });
        ASSERT_TRUE(window) << reason;
        const double before = window->getTrf().getOrigin().z;
        const ElementIdParameterValue level(upstairs->getId());
        change([&] { EXPECT_EQ(window->setParameterValue(FAMILY_LEVEL_PARAM, &level), Err_Success); });
        // The new level is 4 higher. The next change adds 1 to the height above it, so the total
        // is 5 from the first position.
        EXPECT_NEAR(window->getTrf().getOrigin().z, before + 4, 1e-9);
        change([&] { window->setHeightAboveLevel(window->getHeightAboveLevel() + 1); });
        EXPECT_NEAR(window->getTrf().getOrigin().z, before + 5, 1e-9);
    }
}

// Both values would lift the window above its wall, which ends at z = 10: the level is at 40 and
// the sill would be at 30. The setter must refuse them, show one failure and leave the window
// where it was.
TEST_F(InPlaceWallTest, AWindowReportsThatItsWallDoesNotReachALevel) {
    const Level* sky = nullptr;
    change([&] { sky = addLevel(40); });
    FamilyInstance* window = click(windows, 4, wall);
    const double height = window->getTrf().getOrigin().z;
    const ElementIdParameterValue level(sky->getId());
    const DoubleParameterValue sill(30);
    const std::pair<ElementId, const ParameterValue*> values[] = {{FAMILY_LEVEL_PARAM, &level},
                                                                  {INSTANCE_SILL_HEIGHT_PARAM, &sill}};
    for (const auto& [param, value] : values) {
        // The failures shown are counted per value, so those of the previous pass have to go
        // first.
        doc.getFailures()->clearShown();
        EXPECT_EQ(change([&] { EXPECT_EQ(window->setParameterValue(param, value), Err_NotApplicable); }), Err_Success);
        EXPECT_EQ(doc.getFailures()->getShown().size(), 1);
        EXPECT_NEAR(window->getTrf().getOrigin().z, height, 1e-9);
    }
}

// Repeats the wall alone, first with an array and then with a group. The window isn't selected,
// but each copy of the wall must have one.
TEST_F(InPlaceWallTest, RepeatedInPlaceWallsIncludeTheirWindow) {
    click(windows, 4, wall);
    const Trf way = Trf::translation({0, 5, 0});
    const std::function<void()> repeat[] = {[&] { BaseArray::create(&doc, {wall->getId()}, way, 2); },
                                            [&] { ElementGroup::create(&doc, {wall->getId()}, "Wall")->place(way); }};
    for (const auto& work : repeat) {
        EXPECT_EQ(change(work), Err_Success);
        // Adds up the holes of the walls in the document: 1 in the original and 1 in its copy.
        // Without a window in the copy, the sum would be 1.
        int holes = 0;
        for (const ElementId id : doc.getAllElementIds())
            if (const auto* each = doc.getElementAs<FamilyInstance>(id); each && each->getCategoryId() == OST_Walls)
                holes += std::lround(getHole(doc, each));
        EXPECT_EQ(holes, 2);
        // Removes the copy again, so that the group also starts with a single wall.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// Also works if the wall was rotated or mirrored before, and if its content is moved with it.
TEST_F(InPlaceWallTest, CopyingAnInPlaceWallKeepsItsWindowPosition) {
    const ElementId window = click(windows, 4, wall)->getId();
    // The centre of the bounding box tells where an element really is, whatever its own transform
    // says.
    const auto getCenter = [&](ElementId id) {
        Outline box;
        EXPECT_TRUE(doc.getElement(id)->getBBox(&box));
        return box.getCenter();
    };
    // Each entry changes the wall before it is copied, so that its transform differs from the one
    // it was drawn with.
    const std::function<void()> before[] = {
        [&] {
            move(wall, {1, 0, 0});
        },
        [&] {
            rotateElements(&doc, {wall->getId()}, GLine({0, 0, 0}, {0, 0, 1}), std::acos(0.0));
        },
        [&] {
            mirrorElements(&doc, {wall->getId()}, Plane({0, 1, 0}, {0, 7, 0}));
        },
    };
    Trf mirror;
    mirror.setMirrorTrf({0, 30, 0}, {0, 1, 0});
    for (const auto& work : before) {
        EXPECT_EQ(change(work), Err_Success);
        for (const Trf& way : {Trf::translation({0, 15, 0}), mirror})
            for (const bool isPasted : {true, false}) {
                // Collects the new elements of either way of copying, so that the same checks
                // apply to both.
                Arr<ElementId> copies;
                EXPECT_EQ(change([&] {
                              if (isPasted) {
                                  PasteOptions options;
                                  options.trf = way;
                                  EXPECT_EQ(copyToClipboard(&doc, nullptr, {wall->getId()}), Err_Success);
                                  EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &copies), Err_Success);
                                  return;
                              }
                              // This way of copying leaves the copies on top of their originals.
                              // They are then transformed together, the wall with its content,
                              // which must not move the window twice.
                              kvo::Map<ElementId, ElementId> all;
                              EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {wall->getId()}, &all), Err_Success);
                              for (const auto& [original, copy] : all)
                                  copies.append(copy);
                              transformElements(&doc, {copies.begin(), copies.end()}, way);
                          }),
                          Err_Success);
                for (const ElementId original : {wall->getId(), window}) {
                    const ElementId category = doc.getElement(original)->getCategoryId();
                    // The copies come in no particular order, so the wall and the window are
                    // recognised by category.
                    const auto copy = std::find_if(copies.begin(), copies.end(), [&](ElementId id) {
                        const auto* instance = doc.getElementAs<FamilyInstance>(id);
                        return instance && instance->getCategoryId() == category;
                    });
                    ASSERT_TRUE(copy != copies.end());
                    // The box centre can be mapped directly, as a shift or a mirroring along an
                    // axis turns an upright box into another one with the mapped centre. The
                    // message tells mirrored copies by a determinant of -1.
                    EXPECT_LT(vecDist(getCenter(*copy), way.mapPoint(getCenter(original))), 1e-9)
                        << way.det() << isPasted;
                }
                // There are two levels of undo: this one removes the copies, and the one after the
                // inner loops restores the wall for the next entry.
                ASSERT_TRUE(doc.getTransactions().undo());
            }
        ASSERT_TRUE(doc.getTransactions().undo());
    }
    clearClipboards();
}

// Deleting the pasted window must close the hole in the pasted wall and leave the original wall
// with its own.
TEST_F(InPlaceWallTest, ACopiedInPlaceWallHasItsOwnWindow) {
    click(windows, 4, wall);
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {wall->getId()}), Err_Success);
    Arr<ElementId> pasted;
    PasteOptions options;
    options.trf = Trf::translation({0, 5, 0});
    EXPECT_EQ(change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); }),
              Err_Success);
    clearClipboards();
    const FamilyInstance *copy = nullptr, *window = nullptr;
    for (const ElementId id : pasted)
        if (const auto* instance = doc.getElementAs<FamilyInstance>(id))
            (instance->getCategoryId() == OST_Walls ? copy : window) = instance;
    ASSERT_TRUE(copy && window);
    EXPECT_NEAR(getHole(doc, copy), 1, 1e-9);
    EXPECT_EQ(change([&] { doc.deleteElementAndChildren(window->getId()); }), Err_Success);
    EXPECT_NEAR(getHole(doc, copy), 0, 1e-9);
    EXPECT_NEAR(getHole(doc, wall), 1, 1e-9);
}

// Copies just the shelf, so it is pasted without its host. Mirrored at y = 7, it ends up near y =
// 14, where there is no wall.
TEST_F(Building, InPlaceShelvesCanBeMirroredWithoutTheirWall) {
    const VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    ElementId board;
    Outline before, now;
    const FamilyInstance* shelf = drawShelf(wall, &board);
    ASSERT_TRUE(shelf->getBBox(&before));
    PasteOptions options;
    options.trf.setMirrorTrf({0, 7, 0}, {0, 1, 0});
    Arr<ElementId> pasted;
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {shelf->getId()}), Err_Success);
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); });
    clearClipboards();
    const auto copy = std::find_if(pasted.begin(), pasted.end(),
                                   [&](ElementId id) { return doc.getElementAs<FamilyInstance>(id) != nullptr; });
    ASSERT_TRUE(copy != pasted.end() && doc.getElement(*copy)->getBBox(&now));
    EXPECT_LT(vecDist(now.getCenter(), options.trf.mapPoint(before.getCenter())), 1e-9);
}

// Floors, ceilings and roofs are 10 x 10 and 0.8 thick; hatches are 1 x 1.
TEST_F(Building, AHatchCutsItsInPlaceSlab) {
    const struct {
        ElementId category;
        FamHost::FamilyHosts kind;
        const char* name;
        // The z at which the origin of the hatch is expected: the top of a floor, but the
        // underside of a ceiling or roof.
        double height;
    } rows[] = {{OST_Floors, FamHost::Floor, "Floor", 0.8},
                {OST_Ceilings, FamHost::Ceiling, "Ceiling", 0},
                {OST_Roofs, FamHost::Roof, "Roof", 0}};
    for (const auto& row : rows) {
        const FamilySymbol* hatches = loadDrawnFamily(&doc, row.name, OST_SpecialityEquipment, [&](ADocument* drawn) {
            Drawing drawing(drawn);
            const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(2, 0));
            // Takes half the side length: 4 gives the sample slab of 8 x 8, and 0.5 the opening of
            // 1 x 1.
            const auto addSquare = [&](double half) {
                return drawing.addSketch(plane,
                                         {{-half, -half, 0}, {half, -half, 0}, {half, half, 0}, {-half, half, 0}});
            };
            const ElementId layers = drawing.draw(new BasicWallType(drawn, 0.5, WallFunction::Exterior))->getId();
            // The sample host is a floor in each of the families. What differs is the kind of host
            // that is registered with the family below.
            const Element* sample = Floor::create(drawn, layers, addSquare(4));
            auto* family = asKindOf<Family>(drawn->getOwnerFamilyBase());
            family->updateDummyRefIds({sample->getId()});
            family->addDummyRefTypeId(row.kind);
            EXPECT_TRUE(Opening::create(drawn, sample->getId(), addSquare(0.5)));
        });
        const FamilyInstance *slab = drawInPlace(row.category, row.name,
                                                 [&] {
                                                     addBox({0, 0, 0}, {10, 10, 0.8});
                                                 }),
                             *hatch = nullptr;
        // The slabs of earlier rows remain in the same place, so the host is passed explicitly.
        // The point is inside the slab at z = 0.5, and the hatch has to settle at the height of
        // its row.
        change([&] { hatch = asKindOf<FamilyInstance>(place(hatches, {2, 3, 0.5}, slab)); });
        ASSERT_TRUE(hatch) << row.name << ": " << reason;
        // The mirroring at x = 5 takes the hatch from 2 to 8 and, in the second pass, back to 2.
        // The slab covers the same square throughout, and its volume stays 10 x 10 x 0.8 less 1 x
        // 1 x 0.8.
        for (const double x : {2, 8}) {
            EXPECT_LT(vecDist(hatch->getTrf().getOrigin(), {x, 3, row.height}), 1e-9) << row.name << x;
            EXPECT_NEAR(slab->getComputedSymbol()->getGeometry()->computeVolume(), 80 - 0.8, 1e-9) << row.name << x;
            EXPECT_EQ(change([&] { mirrorElements(&doc, {slab->getId()}, Plane({1, 0, 0}, {5, 0, 0})); }), Err_Success);
        }
        const BaseArray* ring = nullptr;
        Trf quarter;
        // Turns about a point well outside the slab, so the copy covers x from -19 to -9 and y
        // from 9 to 19 and doesn't touch the original.
        quarter.setToRotationAtPoint({-9, 0, 0}, {0, 0, 1}, std::acos(0.0));
        EXPECT_EQ(change([&] { ring = BaseArray::create(&doc, {slab->getId()}, quarter, 2); }), Err_Success);
        for (const ElementId id : ring->getMember(1))
            if (const auto* copy = doc.getElementAs<FamilyInstance>(id);
                copy && copy->getTypeId() == hatch->getTypeId()) {
                EXPECT_TRUE(vecAlmostEqual(copy->getTrf().getX(), quarter.mapVector(hatch->getTrf().getX())))
                    << row.name;
            }
        ASSERT_TRUE(doc.getTransactions().undo());
        // The hatch can be rotated with its slab or on its own.
        XYZ place{2, 3, row.height}, direction = hatch->getTrf().getX();
        // Turning about the slab's centre takes the hatch from (2, 3) to (7, 2) with the slab, and
        // then to (8, 7) on its own. The slab is square, so the hatch remains within it.
        for (const Element* turned : {slab, hatch}) {
            const GLine axis({5, 5, 0}, {5, 5, 1});
            Trf turn;
            turn.setToRotationAtPoint(axis.getOrigin(), axis.getDirection(), std::acos(0.0));
            EXPECT_EQ(change([&] { rotateElements(&doc, {turned->getId()}, axis, std::acos(0.0)); }), Err_Success);
            place = turn.mapPoint(place);
            direction = turn.mapVector(direction);
            EXPECT_LT(vecDist(hatch->getTrf().getOrigin(), place), 1e-9) << row.name;
            EXPECT_TRUE(vecAlmostEqual(hatch->getTrf().getX(), direction)) << row.name;
        }
    }
}

// Whether the user selected both or only the wall.
TEST_F(InPlaceWallTest, MirroringAWallKeepsTheWindowsPlaceAndSide) {
    const ElementId window = click(windows, 4, wall)->getId();
    const XYZ outside = doc.getElementAs<FamilyInstance>(window)->getTrf().getY();
    // Checks the position and the hole in the given document, so that it also works for a reopened
    // one.
    const auto expectAt = [&](const ADocument& in, double x) {
        const XYZ at = in.getElementAs<FamilyInstance>(window)->getTrf().getOrigin();
        EXPECT_LT(vecDist(at, {x, 0.25, 0}), 1e-9) << at.x << " " << at.y << " " << at.z;
        EXPECT_NEAR(getHole(in, wall), 1, 1e-9);
    };
    for (const kvo::Set<ElementId>& chosen : {kvo::Set<ElementId>{wall->getId()}, {wall->getId(), window}}) {
        EXPECT_EQ(change([&] { mirrorElements(&doc, chosen, Plane({1, 0, 0}, {6, 0, 0})); }), Err_Success);
        // Mirrored at x = 6, the window goes from 4 to 8 and the wall covers 2 to 12. If the
        // window were mirrored both by itself and with its wall, it would be back at 4.
        expectAt(doc, 8);
        ASSERT_TRUE(doc.getElementAs<FamilyInstance>(window)->isMirrored());  // its type is drawn with swapped sides
        EXPECT_TRUE(vecAlmostEqual(doc.getElementAs<FamilyInstance>(window)->getTrf().getY(), -outside));
        // A mirrored window must still move in the direction it is told to, to 9 and not to 7.
        EXPECT_EQ(change([&] { move(doc.getElement(window), {1, 0, 0}); }), Err_Success);
        expectAt(doc, 9);
        expectAt(*reopen(), 9);
        // Undoes the move and then the mirroring, so the second selection starts from the same
        // state.
        ASSERT_TRUE(doc.getTransactions().undo());
        ASSERT_TRUE(doc.getTransactions().undo());
        expectAt(doc, 4);
    }
}

TEST_F(InPlaceWallTest, PastedWindowsFaceTheSameWayInAnyWall) {
    // Four walls, 6 apart, with their middles at y = 0.25, 6.25, 12.25 and 18.25: an in-place one,
    // two ordinary ones drawn in opposite directions, and a mirrored in-place one. The mirroring
    // at x = 5 leaves the last in its place and changes only its orientation.
    const Element* walls[] = {wall, nullptr, nullptr, drawWall("Mirrored", 18)};
    change([&] {
        walls[1] = addWall({0, 6.25, 0}, {10, 6.25, 0});
        walls[2] = addWall({10, 12.25, 0}, {0, 12.25, 0});
        mirrorElements(&doc, {walls[3]->getId()}, Plane({1, 0, 0}, {5, 0, 0}));
    });
    for (int from = 0; from < 4; ++from) {
        const FamilyInstance* window = nullptr;
        change([&] { window = asKindOf<FamilyInstance>(place(windows, {4, 6 * from + 0.25, 1}, walls[from])); });
        ASSERT_TRUE(window) << from << reason;
        EXPECT_EQ(copyToClipboard(&doc, nullptr, {window->getId()}), Err_Success);
        for (int to = 0; to < 4; ++to) {
            PasteOptions options;
            // The shift of 3 along the wall keeps the copy at x = 7 clear of the window at 4,
            // which matters when source and target are the same wall. The factor has to be 6.0, as
            // an int variable can't be narrowed to double within braces.
            options.trf = Trf::translation({3, 6.0 * (to - from), 0});
            Arr<ElementId> pasted;
            change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); });
            ASSERT_EQ(pasted.size(), 1) << from << to;
            const auto* copy = doc.getElementAs<FamilyInstance>(pasted[0]);
            EXPECT_EQ(copy->getHostId(), walls[to]->getId()) << from << to;
            EXPECT_TRUE(vecAlmostEqual(copy->getTrf().getY(), window->getTrf().getY())) << from << to;
            // Each target starts without the previous copy. The source windows stay, but at x = 4
            // they are out of the way.
            ASSERT_TRUE(doc.getTransactions().undo());
        }
    }
    clearClipboards();
}

// Pasted into another in-place wall, into an ordinary one, on the next storey, and where there is no wall.
TEST_F(InPlaceWallTest, PastedWindowsJoinTheWallAtTheirNewPlace) {
    const Level* upstairs = nullptr;
    const VWall* plain = nullptr;
    change([&] {
        upstairs = addLevel(10);
        plain = addWall({0, 12, 0}, {10, 12, 0});
    });
    // Starts at z = 10 on the upper level, straight above the fixture's wall, so a copy that is
    // pasted to that level finds it at the same x and y.
    const FamilyInstance *other = drawWall("Other", 6), *above = drawInPlace(OST_Walls, "Above", [&] {
        ExtrusionElem::create(
            &doc, addSketch(addSketchPlane(upstairs), {{0, 0, 10}, {10, 0, 10}, {10, 0.5, 10}, {0, 0.5, 10}}), 0, 10);
    });
    const FamilyInstance* window = click(windows, 4, wall);
    // The window is at (4, 0.25, 0). Thus a shift of 6 in y leads to the middle of the other
    // in-place wall at 6.25, and 11.75 to the ordinary wall at 12.
    const struct {
        XYZ way;
        const Element* host;
    } rows[] = {{{1, 6, 0}, other}, {{1, 11.75, 0}, plain}, {{0, 0, 10}, above}, {{1, 20, 0}, nullptr}};
    for (const auto& [way, host] : rows) {
        EXPECT_EQ(copyToClipboard(&doc, nullptr, {window->getId()}), Err_Success);
        PasteOptions options;
        // Pasting to a level replaces the translation here. The row's shift of 10 in z is then
        // used just for the expected position.
        if (host == above)
            options.levelId = upstairs->getId();
        else
            options.trf = Trf::translation(way);
        Arr<ElementId> pasted;
        EXPECT_EQ(change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); }),
                  Err_Success);
        // Without a wall, the paste itself still succeeds, but it shows one failure and yields no
        // window.
        EXPECT_EQ(doc.getFailures()->getShown().size(), host ? 0 : 1) << way.y;
        doc.getFailures()->clearShown();
        // The list may be empty if there was no host, so it is checked before its first entry is
        // read.
        const auto* copy = pasted.empty() ? nullptr : doc.getElementAs<FamilyInstance>(pasted[0]);
        ASSERT_EQ(copy != nullptr, host != nullptr) << way.y;
        if (copy) {
            EXPECT_EQ(copy->getHostId(), host->getId()) << way.y;
            EXPECT_LT(vecDist(copy->getTrf().getOrigin(), window->getTrf().getOrigin() + way), 1e-9) << way.y;
            EXPECT_TRUE(host == plain || vecAlmostEqual(copy->getTrf().getY(), window->getTrf().getY())) << way.y;
        }
    }
    clearClipboards();
}

}  // namespace
