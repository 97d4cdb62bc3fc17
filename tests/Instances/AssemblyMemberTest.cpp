// Instances compared as members of assemblies, and divided into parts.
#include "Formex/CurveLoop.h"
#include "Formex/TrfRange.h"
#include "Instances/FamInstAssemblyComponentDescriptor.h"
#include "Pictal/GArc.h"
#include "TovelDB/Assemblies/AssemblyMemberDifference.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/Instances/FurnishedProject.h"

// Checks when two instances count as equal members of assemblies, what such a member forgets when
// its type is deleted, and which curves remain as profiles along the gap between two parts. The
// first two tests place chairs and build descriptors from them, which are then compared or updated
// without changing the chairs. The last needs no document: it passes loops straight to the
// function declared here, whose parameter types must agree with its definition or the program
// won't link.
void computeDivisionProfileLoops(const CurveLoop* first, const CurveLoop* second, double width, Owner<CurveLoop>* left,
                                 Owner<CurveLoop>* right);

namespace {

using AssemblyMemberTest = FurnishedProject;

TEST_F(AssemblyMemberTest, MovedChairsMatchAsAssemblyMembers) {
    const FamilySymbol* type = addFamily("Chair", OST_Furniture, [&](Family* family) {
        family->addUserParam(FURNITURE_WIDTH, 0.5);
        // As an instance parameter, the width can be changed on one chair while both keep the same
        // type.
        family->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_WIDTH, true);
        addBlock({0, 0, 0}, {0.5, 0.5, 0.5});
    });
    FamilyInstance *first = place(type, {1, 1, 0}), *second = place(type, {5, 2, 0}, {0, 1, 0});
    Trf turn;
    // The second chair is the first one turned by 90 degrees and then shifted: (1, 1) turns to
    // (-1, 1), and adding (6, 1) gives (5, 2). The product below applies the turn first.
    turn.setToRotationAtPoint({0, 0, 0}, {0, 0, 1}, M_PI / 2);
    const DoubleParameterValue wider(0.7);
    changeAndBack([&] { EXPECT_EQ(second->setParameterValue(FURNITURE_WIDTH, &wider), Err_Success); },
                  [&](const ADocument& document, bool differ) {
                      // The chairs are looked up in the document that is passed in, and the
                      // descriptors are built anew, since one made earlier would describe the
                      // chair before the change.
                      const FamInstAssemblyComponentDescriptor a(*in(document, first)), b(*in(document, second));
                      TrfRange moves;
                      Owner<AssemblyMemberDifference> difference;
                      EXPECT_EQ(a.compareAndShrinkTrfRange(b, moves, true, true, nullptr, &difference), !differ);
                      EXPECT_EQ(dynamic_cast<AssemblyMemberDifferentParameters*>(difference.get()) != nullptr, differ);
                      if (!differ) {
                          EXPECT_TRUE(moves.contains(Trf::translation({6, 1, 0}) * turn));
                          // Members that match must also be equal in the ordering, so neither may
                          // come before the other.
                          EXPECT_FALSE(a.isLessForCompatibilityOrdering(b) || b.isLessForCompatibilityOrdering(a));
                      }
                  });
}

TEST_F(AssemblyMemberTest, AssemblyMembersForgetDeletedTypes) {
    // Answers whether an id is being deleted. The field is set between the two calls, so the same
    // object first names no type of the chair and then names it.
    struct IsDeleted : kvo::Closure1<ElementId, bool> {
        ElementId deleted;
        bool operator()(ElementId id) const override { return id == deleted; }
    } isDeleted;
    const FamilySymbol* type = addFamily("Chair", OST_Furniture, [&](Family*) {
        addBlock({0, 0, 0}, {0.5, 0.5, 0.5});
    });
    FamInstAssemblyComponentDescriptor member(*place(type, {1, 1, 0}));
    EXPECT_EQ(member.updateForDeletion(isDeleted), Err_Success);
    isDeleted.deleted = type->getId();
    EXPECT_EQ(member.updateForDeletion(isDeleted), Err_Failure);
    // Both ids that led to the deleted type are cleared, while the family is still known.
    EXPECT_FALSE(member.getMasterTypeId().isValid() || member.getSymId().isValid());
    EXPECT_EQ(member.getFamId(), type->getSymbolFamilyId());
}

TEST(DivisionProfileTest, ProfilesKeepOnlyTheCurvesAcrossTheGap) {
    // A loop to the left of a gap 0.2 wide, with a V-shaped edge towards the gap.
    const XYZ corners[] = {{-1, -0.1, 0}, {-2, 0, 0}, {-1, 0.1, 0}, {-3, 0.1, 0}, {-3, -0.1, 0}};
    CurveLoop loop;
    // Starting at corner 4 makes the side at x = -3 the last of the five curves, so removing it
    // below leaves one unbroken chain.
    for (int i = 4; i < 9; ++i)
        loop.append(Owner<GCurve>(new GLine(corners[i % 5], corners[(i + 1) % 5])));
    CurveLoop open = loop;
    open.removeCurveFromLoop(open.getCurve(4));  // the side at x = -3
    Owner<CurveLoop> left, right;
    // The loop reaches from y = -0.1 to 0.1, which just fits a width of 0.2. The two long sides
    // are dropped and the two curves of the V remain.
    computeDivisionProfileLoops(&open, nullptr, 0.2, &left, &right);
    ASSERT_TRUE(left);
    EXPECT_EQ(left->getNumCurves(), 2);
    EXPECT_FALSE(right);
    // Half of 0.1 is 0.05, less than the 0.1 the loop reaches to either side. The result of the
    // call before must be cleared as well.
    computeDivisionProfileLoops(&open, nullptr, 0.1, &left, &right);
    EXPECT_FALSE(left) << "it leaves the strip";
    // The loop covers x from -3 to -1. Shifted by 4 or -4 the second one is 2 away, while 0.5
    // makes them overlap.
    for (const double shift : {-4.0, 0.5, 4.0}) {
        CurveLoop second = open;
        second.transform(Trf::translation({shift, 0, 0}));
        computeDivisionProfileLoops(&open, &second, 0.2, &left, &right);
        ASSERT_EQ(left && right, std::abs(shift) > 1) << "loops that meet leave no gap between them";
        if (left) {
            // Left and right go by position and not by the order of the arguments: with -4 the
            // second loop is the left one.
            EXPECT_LT(left->getCurve(0)->getEnd(0).x, right->getCurve(0)->getEnd(0).x);
        }
    }
}

}  // namespace
