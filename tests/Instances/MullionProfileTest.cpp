// The detail of a mullion's profile lies in plans as the mullion does.
#include "Formex/CurveLoop.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Pictal/GLine.h"
#include "TovelDB/Helpers/DetailrepHelper.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Instances/FurnishedProject.h"

namespace {

// Mullions whose profile lies beside their line, and is turned by 0.3.
struct TurnedProfiles : DLLAccess_Mullara {
    // The test sets both ids once its families exist. Mullion types are recognised by id alone, so
    // a type with another id does not count as a mullion.
    ElementId mullionType, profileType;
    GLine side{{0, 0, 0}, {1, 0, 0}};
    bool isMirrored = false;

    bool isMullionType(const Element* type) const override { return type->getId() == mullionType; }
    ElementId getProfileTypeId(const Element*) const override { return profileType; }
    bool isMullionRef(const FamilyRef*) const override { return true; }
    const GCurve* getProfileCurve(const FamilyRef*) const override { return &side; }
    bool getProfileOffset(const Element*, double* across, double* along) const override {
        *across = 0.2;
        *along = 0.1;
        return true;
    }
    double getProfileAngle(const FamilyRef*) const override { return 0.3; }
    bool hasMirroredHand(const Element*) const override { return isMirrored; }
};

TEST_F(FurnishedProject, TheProfileOfAMullionLiesAsTheMullionDoes) {
    const auto drawBlock = [&](Family*) { addBlock({0, 0, 0}, {1, 0.5, 3}); };
    const FamilySymbol* profile = addFamily("Detail", OST_GenericModel, drawBlock);
    const FamilySymbol* type = addFamily("Mullion", OST_CurtainWallMullions, drawBlock);
    const FamilyInstance* mullion = place(type, {0, 0, 0});
    const DBView* plan = nullptr;
    change([&] { plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId())); });
    const DetailrepHelper* details = mullion->getDetailrepHelper();
    // Checked before a TurnedProfiles exists. The helper is never handed that object, yet its
    // answer changes once it is there, so this line must stay above the declaration.
    EXPECT_FALSE(details->hasCustomProfile(mullion, plan));

    TurnedProfiles grids;
    grids.mullionType = type->getId();
    grids.profileType = profile->getId();
    EXPECT_TRUE(details->hasCustomProfile(mullion, plan));
    for (const bool isMirrored : {false, true}) {
        // The hand is read through hasMirroredHand on each query, so setting the flag is enough to
        // get the other placement in the second round.
        grids.isMirrored = isMirrored;
        const double side = isMirrored ? -1 : 1;
        OwnerArr<CurveLoop> loops;
        Trf trf;
        const Element* source = nullptr;
        ASSERT_EQ(details->getCustomProfilePlacement(mullion, plan, &loops, &trf, &source), Err_Success);
        EXPECT_EQ(source, profile->getSymbolFamily());
        ASSERT_EQ(loops.size(), 1);
        // Starts from the block's corner (1, 0). The offset across adds 0.2 to x and the offset
        // along takes 0.1 from y, giving (1.2, -0.1), or (1.2, 0.1) when mirrored.
        EXPECT_TRUE(vecAlmostEqual(loops[0]->getCurve(0)->getEnd(1), {1.2, side * -0.1, 0}, 1e-9));
        // Mirroring negates y after the turn: the x axis goes to (cos 0.3, -sin 0.3) and the y
        // axis to (-sin 0.3, -cos 0.3). That is a reflection, not a turn by -0.3.
        EXPECT_TRUE(vecAlmostEqual(trf.mapPoint({1, 0, 0}), {std::cos(0.3), side * std::sin(0.3), 0}, 1e-9));
        EXPECT_TRUE(vecAlmostEqual(trf.mapPoint({0, 1, 0}), {-std::sin(0.3), side * std::cos(0.3), 0}, 1e-9));
    }
}

}  // namespace
