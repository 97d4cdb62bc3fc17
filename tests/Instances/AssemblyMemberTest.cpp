// Instances are compared as members of assemblies, and their solids are made into parts.
#include "Instances/FamInstAssemblyComponentDescriptor.h"
#include "Instances/FamilyInstance.h"
#include "Formex/CurveLoop.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Assemblies/AssemblyMemberDifference.h"
#include "Formex/TrfRange.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FamilyWorld.h"

#include <gtest/gtest.h>

void computeDivisionProfileLoops(const CurveLoop* first, const CurveLoop* second, double width, Owner<CurveLoop>* left,
                                 Owner<CurveLoop>* right);

namespace {

struct AssemblyMemberTest : testing::Test, FamilyWorld {
    FamilySymbol* chair = nullptr;

    AssemblyMemberTest() {
        change([&] {
            family->setFamilyCategoryId(OST_Furniture);
            family->addUserParam(FURNITURE_WIDTH, 0.5);
            family->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_WIDTH, true);
            chair = add(family->createSymbol());
            chair->getParamsForWrite()->setInstanceParam(FURNITURE_WIDTH, true);
        });
    }
    FamilyInstance* place(XYZ at, XYZ direction) {
        FamilyInstance* instance = nullptr;
        change([&] {
            instance = FamilyInstance::create(&doc, at.data(), chair->getId(), direction.data());
            doc.addElement(instance);
        });
        return instance;
    }
};

TEST_F(AssemblyMemberTest, TwoChairsAreTheSameMemberMoved) {
    FamilyInstance* first = place({1, 1, 0}, {1, 0, 0});
    FamilyInstance* second = place({5, 2, 0}, {0, 1, 0});
    TrfRange moves;
    const FamInstAssemblyComponentDescriptor a(*first), b(*second);
    ASSERT_TRUE(a.compareAndShrinkTrfRange(b, moves));
    Trf turn;
    turn.setToRotationAtPoint({0, 0, 0}, {0, 0, 1}, M_PI / 2);
    EXPECT_TRUE(moves.contains(Trf::translation({6, 1, 0}) * turn));
    EXPECT_FALSE(a.isLessForCompatibilityOrdering(b) || b.isLessForCompatibilityOrdering(a));

    change([&] { second->getInstanceParamsForWrite()->setParam(FURNITURE_WIDTH, ParamStorage(0.7)); });
    TrfRange none;
    Owner<AssemblyMemberDifference> difference;
    EXPECT_FALSE(a.compareAndShrinkTrfRange(FamInstAssemblyComponentDescriptor(*second), none, true, true, nullptr, &difference));
    EXPECT_TRUE(dynamic_cast<AssemblyMemberDifferentParameters*>(difference.get()));
}

TEST(DivisionProfileTest, TheCurvesAcrossTheStripAreLeft) {
    // A gap 0.2 wide whose left side bulges out.
    const XYZ corners[] = {{-1, -0.1, 0}, {-2, 0, 0}, {-1, 0.1, 0}, {-3, 0.1, 0}, {-3, -0.1, 0}};
    CurveLoop loop;
    for (int i = 4; i < 9; ++i)
        loop.append(Owner<GCurve>(new GLine(corners[i % 5], corners[(i + 1) % 5])));
    CurveLoop open = loop;
    open.removeCurveFromLoop(open.getCurve(4));  // the side at x = -3
    Owner<CurveLoop> left, right;
    computeDivisionProfileLoops(&open, nullptr, 0.2, &left, &right);
    ASSERT_TRUE(left);
    EXPECT_EQ(left->getNumCurves(), 2);
    EXPECT_FALSE(right);
    computeDivisionProfileLoops(&open, nullptr, 0.1, &left, &right);
    EXPECT_FALSE(left) << "it leaves the strip";
}

}  // namespace
