// Walls go, and take along what cannot do without them.
#include "Pictal/Pick.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "Wallix/HostInfill.h"
#include "tests/Instances/DoorWorld.h"
#include "tests/support/RandomEdits.h"

namespace {

// A window with a handle, in a wall and through another one behind it.
struct DemolitionTest : InsertWorld {
    // Both walls are 10 long, 3 high and 0.3 thick, so each holds 9 before the window cuts it.
    VWall *front = nullptr, *behind = nullptr;
    ElementId window, handle;

    // The opening runs from 1 to 2 in height and is 1 wide, so it takes 1 * 1 * 0.3 = 0.3 out of
    // each wall that hosts the window.
    DemolitionTest() : InsertWorld(OST_Windows, "1000 x 1000", {-0.5, 0, 1}, {0.5, 0, 2}, 0.0, true) {
        change([&] {
            front = addWall({0, 0, 0}, {10, 0, 0});
            behind = addWall({0, 0.3, 0}, {10, 0.3, 0});
        });
        FamilyInstance* placed = place({4, 0, 0}, front);
        // place() takes a single host, so the second wall is added afterwards, in a change of its
        // own.
        change([&] { placed->addExtraHostId(behind->getId()); });
        window = placed->getId();
        // The family nests just one handle, so the first key of the table is its id.
        handle = placed->getSubInstTable().begin()->first;
    }
    // What is left in the document, and in the file that it is saved to.
    void expectLeft(std::initializer_list<const VWall*> hosts) {
        // Everything is looked up by id, so the same checks run on the open document and on the
        // one read back. An empty list of hosts means that the window and its handle must be gone,
        // too.
        const Owner<ADocument> opened = reopen();
        for (const ADocument* in : {static_cast<const ADocument*>(&doc), static_cast<const ADocument*>(opened.get())}) {
            const auto* found = in->getElementAs<FamilyInstance>(window);
            EXPECT_EQ(found != nullptr, hosts.size() > 0);
            EXPECT_EQ(in->getElement(handle) != nullptr, hosts.size() > 0);
            for (const VWall* wall : {front, behind}) {
                const bool isOpen = std::find(hosts.begin(), hosts.end(), wall) != hosts.end();
                EXPECT_TRUE(!found || found->hasHost(wall->getId()) == isOpen);
                // A demolished wall is not found and has no volume to compare. One that still
                // hosts the window holds 9 - 0.3 = 8.7, and one that does not must be whole again
                // at 9.
                if (const auto* left = in->getElementAs<VWall>(wall->getId()))
                    EXPECT_NEAR(left->getGeometry()->computeVolume(), 9 - (isOpen ? 0.3 : 0), 1e-9);
            }
        }
    }
};

TEST_F(DemolitionTest, AWindowStaysWithTheWallThatIsLeftAndItsHandleWithTheWindow) {
    const std::string before = RandomEdits::textOf(doc);
    // Deletes by a pick of the whole element, and hands the error out of the change.
    const auto demolish = [&](ElementId id) {
        Err err = Err_Success;
        change([&] { err = deletePicks(&doc, {doc.getElement(id)->getWholeElementPick()}); });
        return err;
    };
    // Comparing the whole text also finds leftovers that the checks by id would miss.
    const auto undo = [&] { return doc.getTransactions().undo() && RandomEdits::textOf(doc) == before; };
    // The handle is part of the window and cannot go alone, so the refused attempt must leave both
    // openings as they were.
    EXPECT_EQ(demolish(handle), Err_Forbidden);
    expectLeft({front, behind});
    EXPECT_EQ(demolish(behind->getId()), Err_Success);
    expectLeft({front});
    ASSERT_TRUE(undo());
    // This is the wall that the window was placed in. The window goes with it although its extra
    // host still stands, and that one is closed.
    EXPECT_EQ(demolish(front->getId()), Err_Success);
    expectLeft({});
    ASSERT_TRUE(undo());
    expectLeft({front, behind});
}

TEST_F(DemolitionTest, AWallIsClosedInThePhaseInWhichItsDoorGoes) {
    ElementId phases[2];
    const ElementId wallId = front->getId(), doorId = door->getId();
    change([&] {
        // The order of appending is the order of the phases, so phases[0] comes before phases[1].
        for (ElementId& phase : phases) {
            phase = draw(new ProjectPhase(&doc, "Phase"))->getId();
            AllProjectPhases::getOrCreate(&doc)->appendPhase(phase);
        }
        // Wall and door both stand from the first phase on, which lets the second one demolish the
        // door alone.
        for (Element* built : {static_cast<Element*>(front), static_cast<Element*>(door)})
            built->setPhaseCreated_(phases[0]);
    });
    change([&] {
        EXPECT_EQ(door->setParameterValue(PHASE_DEMOLISHED, ParameterValue::create(ParamStorage(phases[1])).get()),
                  Err_Success);
    });
    // The wall keeps its hole, and a separate infill created in the later phase fills it. Both
    // volumes are 0.9 * 2.1 * 0.3 = 0.567.
    const auto expectClosed = [&](const ADocument& in) {
        EXPECT_NEAR(whole - in.getElement(wallId)->getGeometry()->computeVolume(), 0.567, 1e-9) << "as it was built";
        const HostInfill* infill = HostInfill::find(&in, wallId, doorId);
        ASSERT_TRUE(infill);
        EXPECT_EQ(infill->getCreatedPhaseId(), phases[1]);
        EXPECT_NEAR(infill->getGeometry()->computeVolume(), 0.567, 1e-9);
    };
    expectClosed(doc);
    // A single undo must take back the infill together with the demolition, as both belong to one
    // change.
    ASSERT_TRUE(undo());
    EXPECT_FALSE(HostInfill::find(&doc, wallId, doorId));
    ASSERT_TRUE(doc.getTransactions().redo());
    expectClosed(doc);
    expectClosed(*reopen());
}

}  // namespace
