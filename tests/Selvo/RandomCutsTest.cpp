// Cuts random solids, rotated and mirrored, with section boxes. The result must match the intersection of solid and box
// calculated directly by the kernel.
#include "../Formex/RandomSolids.h"

#include "Formex/GenericFaceFinisherBase.h"
#include "Pictal/GRep.h"
#include "Selvo/GRepCutVisitor.h"

TEST(RandomCuts, SectionBoxKeepsTheIntersectionWithTheSolid) {
    // Fixed seeds make a failure repeatable. All draws come from one sequence, so adding or
    // reordering a dice call changes the cases after it.
    for (unsigned seed = 0; seed < 16; ++seed) {
        SolidDice dice(seed);
        DrawnSolid drawn = drawSolid(dice);
        SCOPED_TRACE(testing::Message() << drawn.kind << ", seed " << seed);
        Geometry* solid = drawn.solid.get();
        const double whole = solid->computeVolume();
        solid->transform(dice.turn());
        if (dice.count(0, 1))
            solid->transform(dice.mirror());
        EXPECT_TRUE(solid->validate());
        EXPECT_NEAR(solid->computeVolume(), whole, 1e-6 * whole);

        Outline extent;
        solid->addToBBox(&extent);
        auto share = [&](double from, double to) {
            const XYZ size = extent.getSize(), part = dice.point(from, to);
            return XYZ(part.x * size.x, part.y * size.y, part.z * size.z);
        };
        // Fractions of the solid's extent. If it goes from 0 to 10 in x, the corner is between -2
        // and 7 and the box is 2 to 8 wide, so boxes can stick out of the solid or lie within it.
        const XYZ corner = extent.getMin() + share(-0.2, 0.7);
        const Outline limits(corner, corner + share(0.2, 0.8));
        Trf turn;
        if (dice.count(0, 1))
            turn.setToRotationAtPoint(limits.getCenter(), dice.direction(), dice.number(0, 3));
        // The expected result needs its own copy, made now: the operation changes its first
        // operand, and the solid is moved into the GRep below.
        Geometry common(*solid);
        Owner<Geometry> block = box(limits.getMin(), limits.getMax());
        block->transform(turn);
        BooleanOptions byKernel;
        byKernel.forceKernel = true;
        ASSERT_EQ(booleanSolidsCopySecondOperand(&common, *block, BooleanOperation::Intersection, byKernel), 0);

        GRep grep;
        grep.attachSubNode(std::move(drawn.solid));
        DummyFaceFinisher finisher;
        const Owner<GRep> cut = GRepCutVisitor::cutGRep(nullptr, BoxCutter(limits, turn), finisher, &grep, nullptr);
        const Geometry* left = cut ? cut->getGeometry() : nullptr;
        // A null result counts as a volume of 0, which is right if the box misses the solid.
        EXPECT_NEAR(left ? left->computeVolume() : 0, common.computeVolume(), 1e-5 * whole);
        EXPECT_TRUE(!left || left->validate());
    }
}
