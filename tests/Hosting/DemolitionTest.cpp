// Walls are demolished or deleted, together with everything that depends on them.
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Wallix/HostInfill.h"
#include "tests/Instances/DoorWorld.h"
#include "tests/support/Phases.h"
#include "tests/support/RandomEdits.h"

#include <set>

namespace {

// A door with a handle that cuts two walls, one behind the other.
struct DemolitionTest : InsertWorld {
    VWall *front = nullptr, *behind = nullptr;
    FamilyInstance* door = nullptr;
    // Volume of one uncut wall. Both walls have the same size, so it serves for either of them.
    double whole = 0;

    DemolitionTest() : InsertWorld(OST_Doors, "900 x 2100", {-0.45, 0, 0}, {0.45, 0, 2.1}, 0.0, true) {
        change([&] {
            front = addWall({0, 0, 0}, {10, 0, 0});
            behind = addWall({0, 0.3, 0}, {10, 0.3, 0});
        });
        // Measured before the door is placed and given its second wall, or the opening would
        // already be missing from the volume.
        whole = behind->getGeometry()->computeVolume();
        door = place({4, 0, 0}, front);
        // Makes the door cut the second wall too. `front` stays its main host, which decides what
        // happens when one of the walls is deleted.
        change([&] { door->addExtraHostId(behind->getId()); });
    }
    bool undo() { return doc.getTransactions().undo(); }
    // Creates the phases; everything was built in the first one.
    Arr<ElementId> buildInPhases(int numPhases) {
        // At least one phase is needed, because `phases[0]` is used below.
        Arr<ElementId> phases;
        change([&] {
            for (int i = 0; i < numPhases; ++i)
                phases.append(addPhase(&doc));
            // The handle isn't listed because it takes its phases from the door. Giving the door
            // the same phase as its walls doesn't count as setting it explicitly: it still follows
            // its wall afterwards.
            for (Element* built :
                 {static_cast<Element*>(front), static_cast<Element*>(behind), static_cast<Element*>(door)})
                built->setPhaseCreated_(phases[0]);
        });
        return phases;
    }
};

TEST_F(DemolitionTest, ADoorSurvivesTheDeletionOfItsSecondWall) {
    // Ids instead of pointers, because the same elements are also looked up in the reopened
    // document.
    const ElementId doorId = door->getId(), handle = door->getSubInstTable().begin()->first;
    // Checks the document and the file it is saved to.
    const auto expectLeft = [&](const std::set<const VWall*>& hosts) {
        // Held in a variable because the loop uses a plain pointer to the document.
        const Owner<ADocument> opened = reopen();
        for (const ADocument* in : {static_cast<const ADocument*>(&doc), static_cast<const ADocument*>(opened.get())}) {
            const auto* found = in->getElementAs<FamilyInstance>(doorId);
            // An empty set means that the main host was deleted. The door and its handle must then
            // be gone as well.
            EXPECT_EQ(found != nullptr, !hosts.empty());
            EXPECT_EQ(in->getElement(handle) != nullptr, !hosts.empty());
            for (const VWall* wall : {front, behind}) {
                EXPECT_TRUE(!found || found->hasHost(wall->getId()) == hosts.contains(wall));
                if (const auto* left = in->getElementAs<VWall>(wall->getId())) {
                    // The opening is 0.9 wide, 2.1 high and 0.3 deep, which makes 0.567. A wall
                    // that has lost the door must be whole again, with a difference of 0.
                    EXPECT_NEAR(whole - left->getGeometry()->computeVolume(), hosts.contains(wall) ? 0.567 : 0, 1e-9);
                }
            }
        }
    };
    const auto demolish = [&](ElementId id) {
        Err err = Err_Success;
        change([&] { err = deletePicks(&doc, {doc.getElement(id)->getWholeElementPick()}); });
        return err;
    };
    const std::string before = RandomEdits::textOf(doc);
    // A handle can't be deleted without its door. The refusal leaves nothing to undo, so one undo
    // for each of the two successful deletions is enough.
    EXPECT_EQ(demolish(handle), Err_Forbidden);
    expectLeft({front, behind});
    EXPECT_EQ(demolish(behind->getId()), Err_Success);
    expectLeft({front});
    ASSERT_TRUE(undo());
    // Deleting the main host takes the door and the handle along and closes the opening in the
    // wall behind.
    EXPECT_EQ(demolish(front->getId()), Err_Success);
    expectLeft({});
    ASSERT_TRUE(undo());
    // EXPECT_EQ would print both texts in full if they differed.
    EXPECT_TRUE(RandomEdits::textOf(doc) == before);
    expectLeft({front, behind});
}

TEST_F(DemolitionTest, DemolishingADoorFillsItsOpening) {
    const Arr<ElementId> phases = buildInPhases(2);
    const ElementId wallId = front->getId(), doorId = door->getId();
    change([&] {
        EXPECT_EQ(door->setParameterValue(PHASE_DEMOLISHED, ParameterValue::create(ParamStorage(phases[1])).get()),
                  Err_Success);
        // After this call the infill can be found although the transaction is still open, so code
        // that runs later in the same transaction can use it.
        EarlierCalls::settle(&doc);
        EXPECT_TRUE(HostInfill::find(&doc, wallId, doorId)) << "for the next call";
    });
    const auto expectClosed = [&](const ADocument& in) {
        // The wall keeps its opening even after the demolition. The masonry that fills it is an
        // element of its own, with the same volume.
        EXPECT_NEAR(whole - in.getElement(wallId)->getGeometry()->computeVolume(), 0.567, 1e-9) << "as it was built";
        const HostInfill* infill = HostInfill::find(&in, wallId, doorId);
        ASSERT_TRUE(infill);
        // The infill is built in the phase in which the door is demolished.
        EXPECT_EQ(infill->getCreatedPhaseId(), phases[1]);
        EXPECT_NEAR(infill->getGeometry()->computeVolume(), 0.567, 1e-9);
    };
    expectClosed(doc);
    // The infill comes and goes with the demolition, without a step of its own in the undo
    // history.
    ASSERT_TRUE(undo());
    EXPECT_FALSE(HostInfill::find(&doc, wallId, doorId));
    ASSERT_TRUE(doc.getTransactions().redo());
    expectClosed(doc);
    // The temporary document lives until the end of this statement, so the reference stays valid
    // during the checks.
    expectClosed(*reopen());
}

TEST_F(DemolitionTest, CopiesOfADemolishedDoorAreFilledIn) {
    const Arr<ElementId> phases = buildInPhases(2);
    change([&] { door->setPhaseDemolished_(phases[1]); });
    kvo::Map<ElementId, ElementId> copies;
    change([&] {
        EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {door->getId()}, &copies), Err_Success);
        // The copy is made exactly where the original is, at x = 4, and then moved to x = 7 within
        // the same transaction. Its infill must belong to the new place.
        EXPECT_EQ(transformElements(&doc, {copies.at(door->getId())}, Trf::translation({3, 0, 0})), Err_Success);
    });
    const HostInfill* infill = HostInfill::find(&doc, front->getId(), copies.at(door->getId()));
    ASSERT_TRUE(infill);
    EXPECT_EQ(infill->getCreatedPhaseId(), phases[1]);
    EXPECT_NEAR(infill->getGeometry()->computeVolume(), 0.567, 1e-9);
}

TEST_F(DemolitionTest, ARowOfDemolishedDoorsIsFilledIn) {
    const Arr<ElementId> phases = buildInPhases(2);
    ElementId copy;
    // Member 0 of the array is the door itself, member 1 is its copy at x = 7.
    change([&] { copy = BaseArray::create(&doc, {door->getId()}, Trf::translation({3, 0, 0}), 2)->getMember(1)[0]; });
    // The invalid id takes the demolition back, which must remove both infills again.
    for (const ElementId gone : {phases[1], ElementId()}) {
        // Only the original is changed. The copy has to follow through the array.
        change([&] { door->setPhaseDemolished_(gone); });
        for (const ElementId id : {door->getId(), copy})
            EXPECT_EQ(HostInfill::find(&doc, front->getId(), id) != nullptr, gone.isValid()) << id.getInt();
    }
}

TEST_F(DemolitionTest, DoorsTakeTheirWallsPhaseUnlessSetExplicitly) {
    const Arr<ElementId> phases = buildInPhases(3);
    const auto buildWall = [&](ElementId phase) { change([&] { front->setPhaseCreated_(phase); }); };
    // Two steps in a row show that the door still follows after it has followed once.
    buildWall(phases[1]);
    buildWall(phases[2]);
    EXPECT_EQ(door->getCreatedPhaseId(), phases[2]);
    buildWall(phases[0]);
    EXPECT_EQ(door->getCreatedPhaseId(), phases[0]);
    // The wall is in `phases[0]` now, so this phase differs from the wall's and counts as set
    // explicitly.
    change([&] { door->setPhaseCreated_(phases[2]); });
    buildWall(phases[1]);
    buildWall(phases[0]);
    EXPECT_EQ(door->getCreatedPhaseId(), phases[2]) << "because it was set explicitly";
}

TEST_F(DemolitionTest, ADoorIsDemolishedWithItsWall) {
    const Arr<ElementId> phases = buildInPhases(3);
    // Returns the result of the whole transaction; the result of setting the parameter is checked
    // inside.
    const auto demolish = [&](Element* element, ElementId phase) {
        return change([&] {
            EXPECT_EQ(element->setParameterValue(PHASE_DEMOLISHED, ParameterValue::create(ParamStorage(phase)).get()),
                      Err_Success);
        });
    };
    EXPECT_EQ(demolish(front, phases[2]), Err_Success);
    EXPECT_EQ(door->getDemolishedPhaseId(), phases[2]);
    // The door also follows when the demolition of its wall is changed to an earlier phase.
    EXPECT_EQ(demolish(front, phases[1]), Err_Success);
    EXPECT_EQ(door->getDemolishedPhaseId(), phases[1]);
    // If a phase is deleted, elements demolished in it stay demolished, and elements built in it aren't deleted.
    change([&] { behind->setPhaseCreated_(phases[1]); });
    for (const int deleted : {1, 2}) {
        EXPECT_EQ(change([&] { doc.deleteElementAndChildren(phases[deleted]); }), Err_Success);
        // The next phase takes over, or the one before if there is none. With phases 0, 1 and 2,
        // deleting 1 leaves its elements to 2, and deleting 2 then leaves them to 0.
        const ElementId heir = phases[deleted == 1 ? 2 : 0];
        for (const Element* gone : {static_cast<Element*>(front), static_cast<Element*>(door)})
            EXPECT_EQ(gone->getDemolishedPhaseId(), heir) << deleted;
        EXPECT_EQ(behind->getCreatedPhaseId(), heir) << deleted;
    }
    // Brings both deleted phases back. The front wall is demolished in `phases[1]` again.
    ASSERT_TRUE(undo() && undo());
    EXPECT_EQ(demolish(front, ElementId()), Err_Success);
    EXPECT_FALSE(door->getDemolishedPhaseId().isValid()) << "because it was only demolished with its wall";
}

TEST_F(DemolitionTest, AHandleIsBuiltAndDemolishedWithItsDoor) {
    const Arr<ElementId> phases = buildInPhases(3);
    const ElementId doorId = door->getId(), handle = door->getSubInstTable().begin()->first;
    // The handle must have the same phases as the door, both here and after saving and reopening.
    const auto expectSame = [&](ElementId created, ElementId demolished) {
        const Owner<ADocument> opened = reopen();
        for (const ADocument* in : {static_cast<const ADocument*>(&doc), static_cast<const ADocument*>(opened.get())})
            for (const ElementId id : {doorId, handle}) {
                EXPECT_EQ(in->getElement(id)->getCreatedPhaseId(), created) << id.getInt();
                EXPECT_EQ(in->getElement(id)->getDemolishedPhaseId(), demolished) << id.getInt();
            }
    };
    expectSame(phases[0], ElementId());
    change([&] { door->setPhaseDemolished_(phases[2]); });
    expectSame(phases[0], phases[2]);
    // The wall is demolished before the phase that was set for the door, so the earlier phase wins
    // for the door and its handle.
    change([&] { front->setPhaseDemolished_(phases[1]); });
    expectSame(phases[0], phases[1]);
    ASSERT_TRUE(undo() && undo());
    expectSame(phases[0], ElementId());
    // The door is now built later than its wall, and the handle must follow the door, not the
    // wall.
    change([&] { door->setPhaseCreated_(phases[1]); });
    expectSame(phases[1], ElementId());
}

}  // namespace
