// What other modules can query about instances without knowing their class.
#include "Formex/CurveLoop.h"
#include "Kernova/Curves/AutoJoinDependencyFilter.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "tests/Instances/DoorWorld.h"

namespace {

// Asks the module interface about a door at x 4 in a wall 10 long, and about the wall itself as an
// element that is no instance. Queries must give the door's real data and harmless defaults or
// errors for the wall. The constructor draws the wall before the door, which needs it as its host.
// Reports that a query makes have to be claimed right after it.
struct InstanceInterfaceTest : DoorWorld {
    VWall* wall = nullptr;
    FamilyInstance* door = nullptr;
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();

    InstanceInterfaceTest() {
        change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
        door = place({4, 0, 0}, wall);
    }
};

TEST_F(InstanceInterfaceTest, InstanceQueriesReturnDefaultsForOtherElements) {
    EXPECT_TRUE(module->isFamilyInstance(door));
    EXPECT_FALSE(module->isFamilyInstance(wall));
    EXPECT_EQ(module->getComputedSymbol(door), door->getComputedSymbol());
    EXPECT_EQ(module->getHostIdOfInstance(door), wall->getId());
    EXPECT_TRUE(module->getInstanceTrf(door)->isEqual(door->getTrf()));
    EXPECT_EQ(module->getHostIdOfInstance(wall), ElementId());
    EXPECT_TRUE(claimReport("Null pInst."));
    // Starts as false so that the true expected below can only have been written by the call, even
    // though the call itself returns false.
    bool ownGeometry = false;
    EXPECT_FALSE(module->instanceHasOwnGeometry(wall, &ownGeometry));
    EXPECT_TRUE(ownGeometry);
    // Refused for two reasons in turn: a door without a valid host id, then an element that is not
    // an instance.
    EXPECT_EQ(module->addExplicitHostId(door, ElementId()), Err_InvalidInput);
    EXPECT_EQ(module->addExplicitHostId(wall, wall->getId()), Err_InvalidInput);

    const ElemRecAccess records[] = {ElemRecAccess(door), ElemRecAccess(wall)};
    Arr<ElementId> hosts;
    module->getHostChainIds(&doc, &records[0], &hosts);
    EXPECT_EQ(hosts, Arr<ElementId>{wall->getId()});
    // The list still holds the wall from the call before, so an empty result also shows that old
    // content is cleared.
    module->getHostChainIds(&doc, &records[1], &hosts);
    EXPECT_TRUE(hosts.empty()) << "a wall that fills no panel stands for itself";

    change([&] { module->flipInstance(door); });
    EXPECT_TRUE(door->flippedX() && door->flippedFromToRoom());
}

TEST_F(InstanceInterfaceTest, SymmetricOpeningsAreRecognised) {
    EXPECT_TRUE(door->instanceSymmAboutPlane());
    const auto isSymmetric = [&](const std::vector<XYZ>& corners) {
        bool answer = false;
        change([&] {  // the next regeneration removes the cut
            Owner<CurveLoop> loop(new CurveLoop);
            for (size_t i = 0; i < corners.size(); ++i)
                loop->append(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % corners.size()])));
            door->getComputedSymbol()->clearCuts();
            door->getComputedSymbol()->addCut(std::move(loop), XYZ(0, 1, 0), 0);
            // Must be read inside the change, while the symbol still has the cut that was just
            // added. The cuts it had before are cleared so that they do not affect the answer.
            answer = door->instanceSymmAboutPlane();
        });
        return answer;
    };
    // The base runs from 0 to 3 and its middle is 1.5, but the tip is at 1. In the next case the
    // base ends at 2, which puts the tip over the middle.
    EXPECT_FALSE(isSymmetric({{0, 0, 0}, {3, 0, 0}, {1, 0, 1}}));
    EXPECT_TRUE(isSymmetric({{0, 0, 0}, {2, 0, 0}, {1, 0, 1}}));
}

TEST_F(InstanceInterfaceTest, OnlyStructuralMembersRecheckTheirJoins) {
    const Atom moved(AtomType::InstanceTransform, door->getId());
    EXPECT_TRUE(AutoJoinDependencyFilter::getAutoJoins(door, moved).empty());
    // The same move of the same door now yields three filters, so the category decides. A changed
    // parameter still yields none.
    change([&] { table->setFamilyCategoryId(OST_StructuralFoundation); });
    EXPECT_EQ(AutoJoinDependencyFilter::getAutoJoins(door, moved).size(), 3u);
    EXPECT_TRUE(AutoJoinDependencyFilter::getAutoJoins(door, Atom(AtomType::Param, door->getId(), 7)).empty());
}

}  // namespace
