// Walls go, and take along what cannot do without them.
#include "Pictal/Pick.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "Wallix/HostInfill.h"
#include "tests/Instances/DoorWorld.h"

namespace {

// A door with a handle, through a wall and another one behind it.
struct DemolitionTest : InsertWorld {
    VWall *front = nullptr, *behind = nullptr;
    FamilyInstance* door = nullptr;
    double whole = 0;

    DemolitionTest() : InsertWorld(OST_Doors, "900 x 2100", {-0.45, 0, 0}, {0.45, 0, 2.1}, 0.0, true) {
        change([&] {
            front = addWall({0, 0, 0}, {10, 0, 0});
            behind = addWall({0, 0.3, 0}, {10, 0.3, 0});
        });
        whole = behind->getGeometry()->computeVolume();
        door = place({4, 0, 0}, front);
        change([&] { door->addExtraHostId(behind->getId()); });
    }
    bool undo() { return doc.getTransactions().undo(); }
};

TEST_F(DemolitionTest, ADoorStaysWithTheWallThatIsLeftAndItsHandleWithTheDoor) {
    ASSERT_EQ(door->getSubInstTable().size(), 1u);
    const ElementId handle = door->getSubInstTable().begin()->first, doorId = door->getId();
    EXPECT_NEAR(whole - behind->getGeometry()->computeVolume(), 0.567, 1e-9);
    change([&] {
        EXPECT_EQ(deletePicks(&doc, {doc.getElement(handle)->getWholeElementPick()}), Err_Forbidden);
        EXPECT_TRUE(doc.getElement(handle));
    });

    change([&] { EXPECT_EQ(deletePicks(&doc, {behind->getWholeElementPick()}), Err_Success); });
    EXPECT_EQ(door->getHostId(), front->getId());
    EXPECT_FALSE(door->isMultiHost());
    EXPECT_TRUE(doc.getElement(handle));
    expectSamePlacesInFile(doc);
    ASSERT_TRUE(undo());
    EXPECT_TRUE(door->isMultiHost());

    change([&] { EXPECT_EQ(deletePicks(&doc, {front->getWholeElementPick()}), Err_Success); });
    EXPECT_FALSE(doc.getElement(doorId));
    EXPECT_FALSE(doc.getElement(handle));
    EXPECT_NEAR(behind->getGeometry()->computeVolume(), whole, 1e-9);
    ASSERT_TRUE(undo());
    EXPECT_TRUE(doc.getElement(handle));
    EXPECT_NEAR(whole - behind->getGeometry()->computeVolume(), 0.567, 1e-9);
}

TEST_F(DemolitionTest, AWallIsClosedInThePhaseInWhichItsDoorGoes) {
    ElementId phases[2];
    const ElementId wallId = front->getId(), doorId = door->getId();
    change([&] {
        for (ElementId& phase : phases) {
            phase = draw(new ProjectPhase(&doc, "Phase"))->getId();
            AllProjectPhases::getOrCreate(&doc)->appendPhase(phase);
        }
        for (Element* built : {static_cast<Element*>(front), static_cast<Element*>(door)})
            built->setPhaseCreated_(phases[0]);
    });
    change([&] {
        EXPECT_EQ(door->setParameterValue(PHASE_DEMOLISHED, ParameterValue::create(ParamStorage(phases[1])).get()),
                  Err_Success);
    });
    const auto expectClosed = [&](const ADocument& in) {
        EXPECT_NEAR(whole - in.getElement(wallId)->getGeometry()->computeVolume(), 0.567, 1e-9) << "as it was built";
        const HostInfill* infill = HostInfill::find(&in, wallId, doorId);
        ASSERT_TRUE(infill);
        EXPECT_EQ(infill->getCreatedPhaseId(), phases[1]);
        EXPECT_NEAR(infill->getGeometry()->computeVolume(), 0.567, 1e-9);
    };
    expectClosed(doc);
    ASSERT_TRUE(undo());
    EXPECT_FALSE(HostInfill::find(&doc, wallId, doorId));
    ASSERT_TRUE(doc.getTransactions().redo());
    expectClosed(doc);
    expectClosed(*reopen());
}

}  // namespace
