// An old house is altered: parts are demolished and replaced, and each plan shows the state of its phase.
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Inkwell/ViewPicture.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Pictal/GArc.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/HostInfill.h"
#include "Zonara/RoomElem.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/Phases.h"

namespace {

// Checks how walls, inserts, infills, rooms and slabs behave when elements are built in one phase
// and demolished in another. The fixture puts one wall of 10 x 3 x 0.3 into the phase old, and the
// tests then add, demolish, move or paste elements inside change(). Results are mostly read as
// volumes of walls and infills, or as the area a view cuts once it is switched to a phase.
// Elements that are given no phase are expected in the one added last, so phases must be added in
// order of time.
constexpr double kWhole = 10 * 3 * 0.3;  // the volume of the wall without openings

// GoogleTest makes a new fixture for each test, so a test may leave the document, the plan and the
// wall altered.
struct RebuildingTest : FurnishedProject {
    ElementId old, now;
    // Layers 0.3 thick, used by the walls of these tests. Half of that, 0.15, lies between a
    // wall's line and its face, and it appears in the expected sums wherever one wall stops at the
    // side of another.
    ElementId layers;
    DBViewPlan* plan = nullptr;
    double inFamilies = 0;  // the area that the plan cuts in families
    VWall* wall = nullptr;
    // The opening is 1.0 wide and reaches from 0.8 to 2.5, so it takes 1.7 x 0.3 = 0.51 out of a
    // wall.
    const FamilySymbol* window = addInsertFamily("Window", OST_Windows, {-0.5, 0, 0.8}, {0.5, 0, 2.5});
    // The opening is 0.8 wide and 2 high, so it takes 1.6 x 0.3 = 0.48 out of a wall.
    const FamilySymbol* door = addInsertFamily("Door", OST_Doors, {-0.4, 0, 0}, {0.4, 0, 2});

    RebuildingTest() {
        change([&] {
            addPhases(&doc, &old, &now);
            plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
            // At 1.2 the plan passes through both kinds of opening, the window's (0.8 to 2.5) and
            // the door's (0 to 2). Their widths can therefore be read from the cut area.
            plan->setCutPlaneOffset(1.2);
        });
        // Has to be measured before the wall is added, or the wall's own area would later be
        // subtracted as well.
        inFamilies = ViewPicture(plan).getCutArea();
        change([&] {
            layers = addLayers(0.3);
            wall = addWall({0, 0, 0}, {10, 0, 0}, layers);
            // Without this the wall would belong to the phase added last, and the old house would
            // be empty.
            wall->setPhaseCreated_(old);
        });
    }
    // Static and given its document, because the pasting test also prepares a second one with it.
    // The second phase is added last and so becomes the one for new elements.
    static void addPhases(ADocument* in, ElementId* first, ElementId* second) {
        *first = addPhase(in, "Existing");
        *second = addPhase(in, "New");
    }
    // Places the insert in the middle of the wall first and moves it back to the old phase in a
    // change of its own.
    FamilyInstance* placeOld(const FamilySymbol* type) {
        FamilyInstance* insert = placeIn(type, {5, 0, 0}, wall);
        change([&] { insert->setPhaseCreated_(old); });
        return insert;
    }
    // Goes through the parameter, as an edit of the property would, and hands back its error code
    // so that tests can check it. An invalid phase id takes the demolition back.
    static Err demolish(Element* element, ElementId phase) {
        return element->setParameterValue(PHASE_DEMOLISHED, ParameterValue::create(ParamStorage(phase)).get());
    }
    void showPhase(ElementId phase) {
        change([&] { plan->setViewPhaseId(phase); });
    }
    std::vector<ViewPicture::Shape> getShapes() const {
        std::vector<ViewPicture::Shape> shapes = ViewPicture(plan).getShapes();
        // What belongs to families is dropped, so that only shapes of the project's own elements
        // are left. Each shape's element must still exist in doc, as the result of the lookup is
        // used unchecked.
        std::erase_if(shapes, [&](const auto& shape) { return doc.getElement(shape.elementId)->isInAFamily(); });
        return shapes;
    }
    // The area that the plan cuts in a phase. Inserts count like the wall they fill.
    double cutIn(ElementId phase) {
        // The plan stays in this phase afterwards, which countCorners relies on when it calls
        // getShapes next.
        showPhase(phase);
        return ViewPicture(plan).getCutArea() - inFamilies;
    }
};

TEST_F(RebuildingTest, NewWindowsCutTheInfillsOfOldOnes) {
    const struct {
        const FamilySymbol* type;
        bool comesFirst;  // before the old one is demolished
        // The volume that must stay open in the end: the opening of the new insert alone, whatever
        // the old window had cut.
        double opening;
    } cases[] = {
        {window, false, 1.7 * 0.3}, {window, true, 1.7 * 0.3}, {door, false, 1.6 * 0.3}, {door, true, 1.6 * 0.3}};
    for (const auto& [type, comesFirst, opening] : cases) {
        SCOPED_TRACE(testing::Message() << "a door: " << (type == door) << ", comes first: " << comesFirst);
        FamilyInstance* before = placeOld(window);
        // If it comes first, the new insert overlaps a window that still stands, and the infill
        // appears only later. Otherwise it is placed into an infill that exists already.
        FamilyInstance* after = comesFirst ? placeIn(type, {5, 0, 0}, wall) : nullptr;
        change([&] { EXPECT_EQ(demolish(before, now), Err_Success); });
        if (!after)
            after = placeIn(type, {5, 0, 0}, wall);
        const auto expectOpen = [&](const ADocument& in) {
            const HostInfill* infill = HostInfill::find(&in, wall->getId(), before->getId());
            // A failed assertion leaves only this lambda, and the loop over the cases goes on.
            ASSERT_TRUE(infill);
            // An infill without geometry counts as zero, which suits a new window that takes up
            // the whole old opening.
            const double filled = infill->getGeometry() ? infill->getGeometry()->computeVolume() : 0;
            // What neither the wall nor the infill fills is open. For a door in the old window,
            // both openings together cover 1.7 + 1.6 - 0.8 x 1.2 = 2.34 of the wall's face. The
            // infill may close 0.74 of this, which leaves 1.6 x 0.3 = 0.48.
            EXPECT_NEAR(kWhole - in.getElement(wall->getId())->getGeometry()->computeVolume() - filled, opening, 1e-6);
        };
        expectOpen(doc);
        for (const ShownFailure& shown : doc.getFailures()->getShown())
            EXPECT_TRUE(shown.id != CutFailures::InstanceNotCuttingAnything &&
                        shown.id != FamilyFailures::InstMayCutMoreOrFewerHosts);
        const Owner<ADocument> opened = reopen();
        // Touching everything makes the reopened document compute its geometry again, so the check
        // doesn't just see what was stored in the file.
        World::changeIn(opened.get(), [&] { markAllAtomsTouched(opened.get()); });
        expectOpen(*opened);
        // Both inserts go, because the next case uses the same wall and needs it without openings.
        change([&] { doc.deleteElementsAndChildren(kvo::Set<ElementId>{before->getId(), after->getId()}); });
    }
}

// A door is replaced by a window, and this by another door or by wall infill. The infill of the first opening must be
// open where the next insert is.
TEST_F(RebuildingTest, AnOpeningUsedTwiceIsFilledInOnce) {
    ElementId later;
    change([&] { later = addPhase(&doc, "Later"); });
    // The door takes up 4.6 to 5.4 along the wall and the window 4.7 to 5.7. They overlap without
    // covering each other, so each opening has a strip that the other one lacks.
    FamilyInstance *first = placeOld(door), *second = placeIn(window, {5.2, 0, 0}, wall);
    change([&] {
        EXPECT_EQ(demolish(first, now), Err_Success);
        // Set explicitly, since the window would otherwise belong to the phase "Later" that was
        // just added.
        second->setPhaseCreated_(now);
    });
    change([&] { EXPECT_EQ(demolish(second, later), Err_Success); });
    // Taking the demolition back and repeating it makes the first infill come after the second, so
    // the result must not depend on the order in which they arise.
    change([&] { first->setPhaseDemolished_(ElementId()); });
    change([&] { EXPECT_EQ(demolish(first, now), Err_Success); });  // the infill of the second opening is updated
    // The case without a third insert has to run first, because the door placed in the second pass
    // stays in the wall.
    for (const bool hasThird : {false, true}) {
        if (hasThird)
            placeIn(door, {5, 0, 0}, wall);
        EXPECT_NEAR(cutIn(old), (10 - 0.8) * 0.3, 1e-6) << "there is a third: " << hasThird;
        // Only the window is open in this phase: (10 - 1.0) x 0.3 = 2.7. The strip from 4.6 to
        // 4.7, which belonged to the door alone, must be closed.
        EXPECT_NEAR(cutIn(now), (10 - 1.0) * 0.3, 1e-6) << "there is a third: " << hasThird;
        // Without a third insert the wall is closed again and gives 3.0. The third door reopens
        // 0.8 across both infills, which gives 2.76.
        EXPECT_NEAR(cutIn(later), (10 - (hasThird ? 0.8 : 0)) * 0.3, 1e-6);
    }
}

TEST_F(RebuildingTest, OverlappingDemolishedWindowsAreFilledInOnce) {
    FamilyInstance *first = placeOld(window), *second = placeIn(window, {8, 0, 0}, wall);
    change([&] {
        second->setPhaseCreated_(old);
        EXPECT_EQ(demolish(first, now), Err_Success);
        EXPECT_EQ(demolish(second, now), Err_Success);
    });
    // The steps add up: the second window goes from 8 to 5, where it coincides with the first,
    // then to 5.5, where they overlap by half, and back to 8, clear of it.
    for (const double way : {-3.0, 0.5, 2.5}) {
        change([&] { transformElements(&doc, {second->getId()}, Trf::translation({way, 0, 0})); });
        // Filling the shared part twice would show here as extra area, 0.5 x 0.3 = 0.15 at the
        // position 5.5.
        EXPECT_NEAR(cutIn(now), 10 * 0.3, 1e-6) << "moved by " << way;
    }
}

TEST_F(RebuildingTest, AWindowCannotBeBuiltBeforeItsWall) {
    change([&] { wall->setPhaseCreated_(now); });
    FamilyInstance* added = placeIn(window, {5, 0, 0}, wall);
    change([&] { added->setPhaseCreated_(old); });
    // The getter gives the phase that applies, which is never earlier here than that of the wall.
    // The wish for the old phase is still kept, as the last check shows once the wall is old
    // again.
    EXPECT_EQ(added->getCreatedPhaseId(), now);
    change([&] { wall->setPhaseCreated_(old); });
    EXPECT_EQ(added->getCreatedPhaseId(), old) << "as was wished";
}

// The wall that the window was moved out of is complete again.
TEST_F(RebuildingTest, TheInfillOfADemolishedWindowMovesWithIt) {
    // Only the id is kept, and the window is looked up again for each step.
    const ElementId windowId = placeOld(window)->getId();
    VWall* other = nullptr;
    change([&] {
        other = addWall({0, 5, 0}, {10, 5, 0}, layers);
        EXPECT_EQ(demolish(doc.getElement(windowId), now), Err_Success);
    });
    const VWall* walls[] = {wall, other};
    // Goes to the other wall, back and there again, so a wall that has lost its infill must also
    // be able to get one again.
    for (const int to : {1, 0, 1}) {
        change([&] { doc.getElementAs<FamilyInstance>(windowId)->changeHost(walls[to]->getId(), 3); });
        const HostInfill* infill = HostInfill::find(&doc, walls[to]->getId(), windowId);
        ASSERT_TRUE(infill && infill->getGeometry());
        EXPECT_NEAR(infill->getGeometry()->computeVolume(), 1.7 * 0.3, 1e-6);
        // With two walls, 1 - to is the index of the one that was left. It may keep neither the
        // infill nor the hole.
        EXPECT_FALSE(HostInfill::find(&doc, walls[1 - to]->getId(), windowId));
        EXPECT_NEAR(walls[1 - to]->getGeometry()->computeVolume(), kWhole, 1e-6);
    }
}

// There is no overlap if one is demolished before the other is built.
TEST_F(RebuildingTest, OverlappingWindowsAreAllowedWithAWarning) {
    const FamilyInstance* former = placeOld(window);
    Element* added = nullptr;
    // Runs the work as one change and compares the inserts warned about during it with what is
    // expected. Earlier warnings are cleared first, so an overlap that merely persists doesn't
    // count.
    const auto expectWarning = [&](const char* when, bool isWarned, const auto& work) {
        doc.getFailures()->clearShown();
        EXPECT_EQ(change(work), Err_Success);
        Arr<ElementId> warned;
        for (const ShownFailure& shown : doc.getFailures()->getShown())
            if (shown.id == FamilyFailures::MightntPlaceInsertsWarning)
                warned.push_back(*shown.elements.begin());
        // The id is read after the work has run, because the first and the last step set added
        // themselves. Comparing whole lists also catches a warning that is given twice.
        EXPECT_EQ(warned, isWarned ? Arr<ElementId>{added->getId()} : Arr<ElementId>()) << when;
    };
    const auto shift = [&](double way) { transformElements(&doc, {added->getId()}, Trf::translation({way, 0, 0})); };
    // The windows take up 4.5 to 5.5 and 5.0 to 6.0. Shifted by 1.5, the second one starts at 6.5
    // and is clear of the first.
    expectWarning("placed", true, [&] { added = Drawing::place(window, {5.5, 0, 0}, wall); });
    expectWarning("beside it", false, [&] { shift(1.5); });
    expectWarning("back", true, [&] { shift(-1.5); });
    // Both windows move with the wall and still overlap, but their positions in relation to each
    // other are the same, so nothing new is reported.
    expectWarning("the wall moves", false, [&] { move(wall, {0, 1, 0}); });
    expectWarning("after it", false, [&] {
        EXPECT_EQ(demolish(doc.getElement(former->getId()), now), Err_Success);
        added->setPhaseCreated_(now);
        // At 5.3 the windows still overlap in space, from 4.8 to 5.5, but no longer in time.
        shift(-0.2);
    });
    expectWarning("a copy of its group", true, [&] {
        // The copy lands at 5.8 and takes up 5.3 to 6.3, which overlaps the grouped window at 5.3.
        // Both belong to the new phase, so the warning is due and must name the copy.
        const ElementGroup* copy =
            ElementGroup::create(&doc, {added->getId()}, "Bay")->place(Trf::translation({0.5, 0, 0}));
        added = doc.getElement(copy->getMembers().begin()->second);
    });
}

TEST_F(RebuildingTest, AColumnIsWholeAfterItsWallIsDemolished) {
    const FamilySymbol* type = addFamily("Pillar", OST_Columns, [&](Family*) {
        addBlock({-0.5, -0.5, 0}, {0.5, 0.5, 3});
    });
    change([&] { Drawing::place(type, {5, 0, 0})->setPhaseCreated_(old); });
    // The column covers 1 x 1, of which 1 x 0.3 lies inside the wall. The shared part counts once,
    // so the column adds 0.7.
    EXPECT_NEAR(cutIn(old), 10 * 0.3 + 0.7, 1e-6);
    change([&] { EXPECT_EQ(demolish(wall, now), Err_Success); });
    // Switches between the phases twice, so that the joined and the whole shape must each come
    // back after the other was shown.
    for (int i = 0; i < 2; ++i) {
        EXPECT_NEAR(cutIn(now), 1, 1e-6);
        EXPECT_NEAR(cutIn(old), 10 * 0.3 + 0.7, 1e-6);
    }
}

TEST_F(RebuildingTest, APlanShowsTheStateOfItsPhase) {
    EXPECT_NEAR(cutIn(old), 10 * 0.3, 1e-6);
    showPhase(now);  // the phase of the new elements
    FamilyInstance* added = placeIn(door, {5, 0, 0}, wall);
    for (int i = 0; i < 2; ++i)  // the second time from cached results
        EXPECT_NEAR(cutIn(old), 10 * 0.3, 1e-6) << "closed where the new door comes";
    // The door opens 0.8 x 0.3 = 0.24, which leaves 2.76 and so stays below the limit of 2.8.
    EXPECT_LT(cutIn(now), 10 * 0.3 - 0.2);
    change([&] { added->setPhaseCreated_(old); });
    EXPECT_LT(cutIn(old), 10 * 0.3 - 0.2) << "the door was always there";

    // At a corner, each wall ends square in phases where the other one doesn't exist.
    VWall* side = nullptr;
    showPhase(now);
    change([&] {
        side = addWall({10, 0, 0}, {10, 5, 0}, layers);
        autoJoin(&doc, false, {wall->getId(), side->getId()});
    });
    const auto countCorners = [&](ElementId phase) {  // corners that aren't at a right angle
        // Called to switch the plan to the phase; the area itself isn't needed.
        cutIn(phase);
        int count = 0;
        for (const ViewPicture::Shape& shape : getShapes())
            if (shape.elementId == wall->getId() && shape.kind == ViewPicture::Kind::Cut)
                for (const UV& corner : shape.outlines[0])
                    count += corner.u > 9 && std::abs(corner.u - 10) > 0.01;
        return count;
    };
    EXPECT_EQ(countCorners(old), 0) << "the other wall is new";
    EXPECT_GT(countCorners(now), 0) << "they mitre";
    // Swaps the roles: the side wall now stands only in the old phase, so the mitre has to change
    // phases with it.
    change([&] {
        side->setPhaseCreated_(old);
        EXPECT_EQ(demolish(side, now), Err_Success);
    });
    EXPECT_GT(countCorners(old), 0);
    EXPECT_EQ(countCorners(now), 0) << "the other wall has gone";
}

// The front wall is replaced, and the new one moved outwards and inwards. Rooms and partitions behind it are extended
// each time, and the old house doesn't change.
TEST_F(RebuildingTest, PartitionsExtendToAReplacementWall) {
    Element* front = nullptr;
    change([&] {
        for (const double x : {0.0, 5.0, 10.0})
            addWall({x, 0, 0}, {x, 5, 0}, layers)->setPhaseCreated_(old);
        autoJoin(&doc, true, {});
    });
    const auto expect = [&](const char* when, double added) {
        // The outer walls meet the front at corners, where a mitre adds as much outside as it
        // takes away inside, so their full lengths count. The middle one stops at the front's face
        // and loses 0.15. That makes 0.3 x 24.85 = 7.455.
        EXPECT_NEAR(cutIn(old), 0.3 * (10 + 3 * 5 - 0.15), 1e-6) << when;
        EXPECT_NEAR(cutIn(now), 0.3 * (10 + 3 * (5 + added) - 0.15), 1e-6) << when;
    };
    change([&] {
        EXPECT_EQ(demolish(wall, now), Err_Success);
        front = addWall({0, 0, 0}, {10, 0, 0}, layers);
        autoJoin(&doc, false, {front->getId()});
    });
    expect("replaced", 0);
    for (const double place : {-1, 1}) {
        // Subtracting the present position makes place absolute: the front moves by -1 and then by
        // 2. The three walls behind it are first 6 and then 4 long.
        change([&] { move(front, {0, place - front->getCurveDriver()->getCurve()->getEnd(0).y, 0}); });
        expect("moved", -place);
    }
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    change([&] { doc.deleteElementAndChildren(front->getId()); });
    // The front was last at 1, where the walls behind it had shrunk to 4. With it gone they are 5
    // long again, and the middle one still ends 0.15 short.
    EXPECT_NEAR(cutIn(now), 0.3 * (3 * 5 - 0.15), 1e-6) << "the partition does not get longer where the old wall was";
}

// The wall is drawn at the new position of the front, one metre before the end of the old wall beside it.
TEST_F(RebuildingTest, TheReplacementOfAMovedWallMeetsItsNeighbours) {
    ElementId later;
    Element* front = nullptr;
    change([&] {
        addWall({0, 0, 0}, {0, 5, 0}, layers)->setPhaseCreated_(old);
        EXPECT_EQ(demolish(wall, now), Err_Success);
        front = addWall({0, 0, 0}, {10, 0, 0}, layers);
        autoJoin(&doc, true, {});
    });
    change([&] { move(front, {0, -1, 0}); });
    change([&] {
        // The phase has to exist before the new wall is added, so that the wall belongs to it and
        // doesn't stand in the same phase as the front it replaces.
        later = addPhase(&doc, "Later");
        EXPECT_EQ(demolish(front, later), Err_Success);
        autoJoin(&doc, false, {addWall({0, -1, 0}, {10, -1, 0}, layers)->getId()});
    });
    EXPECT_NEAR(cutIn(old), 0.3 * (10 + 5), 1e-6);
    // The side wall follows the front to -1 and is 6 long from then on. In the last phase it must
    // keep that length with the replacement, though the front it was extended to is gone.
    EXPECT_NEAR(cutIn(now), 0.3 * (10 + 6), 1e-6);
    EXPECT_NEAR(cutIn(later), 0.3 * (10 + 6), 1e-6);
}

// A warning tells the user to draw the room again.
TEST_F(RebuildingTest, MovingNewWallsDoesNotChangeOldRooms) {
    const RoomElem* room = nullptr;
    Element* front = nullptr;
    change([&] {
        // The room starts at the wall's inner face, 0.15 from its line, and measures 10 x 4 = 40.
        // Following the new wall would make it 10 x 5 = 50.
        room = RoomElem::create(&doc, makePolygon({{0, 0.15, 0}, {10, 0.15, 0}, {10, 4.15, 0}, {0, 4.15, 0}}), 3);
        doc.getElement(room->getId())->setPhaseCreated_(old);
        EXPECT_EQ(demolish(wall, now), Err_Success);
        front = addWall({0, 0, 0}, {10, 0, 0}, layers);
    });
    // Drops what the setup reported, so that the count below covers the move alone.
    doc.getFailures()->clearShown();
    change([&] { move(front, {0, -1, 0}); });
    EXPECT_NEAR(room->getParameterValue(HOST_AREA_COMPUTED)->asDouble(), 40, 1e-6);
    EXPECT_EQ(doc.getFailures()->getShown().size(), 1);
}

// The new wing continues the line of the old wall until it is moved. The wall at the corner is then extended to it.
TEST_F(RebuildingTest, CornerWallsExtendToAWingThatMovesAway) {
    Element* wing = nullptr;
    change([&] {
        addWall({10, 0, 0}, {10, -5, 0}, layers);
        wing = addWall({10, 0, 0}, {15, 0, 0}, layers);
        autoJoin(&doc, true, {});
    });
    // While the wing continues the old wall, the corner wall stops at the side of that straight
    // line and loses 0.15.
    EXPECT_NEAR(cutIn(now), 0.3 * (10 + 5 + 5 - 0.15), 1e-6);
    change([&] { move(wing, {0, 1, 0}); });
    // The corner wall now runs on to the wing at 1 and is 6 long. It passes the end of the old
    // wall, which loses 0.15 instead.
    EXPECT_NEAR(cutIn(now), 0.3 * (10 - 0.15 + 6 + 5), 1e-6);
    EXPECT_NEAR(cutIn(old), 0.3 * 10, 1e-6);
}

TEST_F(RebuildingTest, NewStairwellsDoNotCutSlabsInEarlierPhases) {
    Floor* slab = nullptr;
    DBViewSection* section = nullptr;
    Opening* hole = nullptr;
    change([&] {
        slab = addSlab({0, 0, 0}, {4, 3, 0}, addLayers(0.2), floor);
        slab->setPhaseCreated_(old);
        section = draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
        // The section at y = 1.5 runs through the middle of the hole, which reaches from 1 to 2 in
        // that direction.
        const XYZ origin(0, 1.5, 0), right(1, 0, 0), up(0, 0, 1);
        section->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
        hole = Opening::create(&doc, slab->getId(),
                               addSketch(addSketchPlane(floor), {{1, 1, 0}, {3, 1, 0}, {3, 2, 0}, {1, 2, 0}}));
    });
    EXPECT_EQ(hole->getCreatedPhaseId(), now);
    // The hole is 2 wide along the section. The slab shows its full 4 in the old phase and 4 - 2 =
    // 2 in the new one.
    for (const auto& [phase, width] : {std::pair(old, 4.0), std::pair(now, 2.0)}) {
        change([&] { section->setViewPhaseId(phase); });
        EXPECT_NEAR(ViewPicture(section).getCutArea(), 0.2 * width, 1e-6) << "after " << (phase == now);
    }
}

TEST_F(RebuildingTest, AMirroredBayWindowKeepsItsDepth) {
    VWall* bay = nullptr;
    change([&] {
        // The half circle of radius 2 around (0, 9) from pi to 2 pi has its lowest point at (0,
        // 7), where the window is placed.
        bay = makeNewWall(WallClass::Basic, &doc, GArc({0, 9, 0}, {1, 0, 0}, {0, 1, 0}, 2, M_PI, 2 * M_PI), layers,
                          floor->getId(), 3);
    });
    const FamilyInstance* inBay = placeIn(window, {0, 7, 0}, bay);
    // Has to be a copy, since the position is compared with the one after mirroring. The mirror
    // plane is y = 0, so only the sign of y may change.
    const XYZ before = inBay->getTrf().getOrigin();
    change([&] {
        EXPECT_EQ(mirrorElements(&doc, {bay->getId(), inBay->getId()}, Plane({0, 1, 0}, {0, 0, 0})), Err_Success);
    });
    expectAt(inBay, {before.x, -before.y, before.z});
}

// Applies to doors that were only demolished because their wall was.
TEST_F(RebuildingTest, RestoringAWallRestoresDoorsDemolishedWithIt) {
    FamilyInstance* goesAlong = placeOld(door);
    FamilyInstance* goesAnyway = placeIn(window, {2, 0, 0}, wall);
    change([&] {
        goesAnyway->setPhaseCreated_(old);
        // This window is demolished in its own right, before the wall. Afterwards both inserts
        // give the same demolition phase, and only restoring the wall tells them apart.
        EXPECT_EQ(demolish(goesAnyway, now), Err_Success);
    });
    change([&] { EXPECT_EQ(demolish(wall, now), Err_Success); });
    EXPECT_EQ(goesAlong->getDemolishedPhaseId(), now);
    change([&] { EXPECT_EQ(demolish(goesAlong, ElementId()), Err_Success); });
    EXPECT_EQ(goesAlong->getDemolishedPhaseId(), now) << "taken back without its wall, it would stand in the air";
    // Reopened while the wall is still demolished, so the file too must hold which insert went
    // only because of its wall.
    const Owner<ADocument> opened = reopen();
    for (ADocument* in : {&doc, opened.get()}) {
        World::changeIn(in, [&] { EXPECT_EQ(demolish(in->getElement(wall->getId()), ElementId()), Err_Success); });
        EXPECT_FALSE(in->getElement(goesAlong->getId())->getDemolishedPhaseId().isValid());
        EXPECT_TRUE(in->getElement(goesAnyway->getId())->getDemolishedPhaseId().isValid());
    }
}

TEST_F(RebuildingTest, PastedCopiesTakeThePhaseOfTheirPlan) {
    FamilyInstance* before = placeOld(window);
    change([&] { EXPECT_EQ(demolish(before, now), Err_Success); });
    ADocument other;
    ElementId otherOld, otherNow;
    World::changeIn(&other, [&] {
        initStyleSettings(&other, UnitSystem::Metric);
        Drawing(&other).addLevel(0);
        Drawing(&other).draw(new ProjectPhase(&other, "Survey"));  // so that the ids of the phases differ
        addPhases(&other, &otherOld, &otherNow);
    });
    // Copies the wall with its demolished window and pastes them 5 further on, clear of the
    // originals. A view passed here serves both for copying and for pasting, and the clipboards
    // are emptied so that nothing is left for the next call.
    const auto paste = [&](ADocument* into, DBView* view) {
        Arr<ElementId> copies;
        PasteOptions options;
        options.trf = Trf::translation({0, 5, 0});
        EXPECT_EQ(copyToClipboard(&doc, view, {wall->getId(), before->getId()}), Err_Success);
        World::changeIn(into, [&] { EXPECT_EQ(pasteFromClipboard(into, view, options, &copies), Err_Success); });
        clearClipboards();
        return copies;
    };
    int numInserts = 0;
    for (const ElementId id : paste(&other, nullptr)) {
        const Element* copy = other.getElement(id);
        if (!copy || asKindOf<HostInfill>(copy))
            continue;
        // Without a view the phases are matched by name: "Existing" and "New" are found in the
        // other document although their ids differ.
        EXPECT_EQ(copy->getCreatedPhaseId(), otherOld) << copy->debugGetClassName();
        EXPECT_EQ(copy->getDemolishedPhaseId(), asKindOf<FamilyInstance>(copy) ? otherNow : ElementId());
        numInserts += asKindOf<FamilyInstance>(copy) != nullptr;
    }
    // Makes sure that the window was really pasted, as the loop would also pass without it.
    EXPECT_EQ(numInserts, 1);
    World::changeIn(&other, [&] { other.getElementAs<ProjectPhase>(otherOld)->setName("Works"); });
    for (const ElementId id : paste(&other, nullptr))
        if (const Element* copy = other.getElement(id)) {
            EXPECT_EQ(copy->getCreatedPhaseId(), otherNow) << "the last one, where none is called so";
        }
    change([&] { plan->setViewPhaseId(now); });
    for (const ElementId id : paste(&doc, plan))
        if (const Element* copy = doc.getElement(id)) {
            // With a view, the phase of the plan replaces both phases of the originals: the copies
            // are new and not demolished.
            EXPECT_EQ(copy->getCreatedPhaseId(), now) << copy->debugGetClassName();
            EXPECT_FALSE(copy->getDemolishedPhaseId().isValid());
        }
}

}  // namespace
