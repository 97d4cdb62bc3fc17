// Where concrete beams meet: which one runs through, and which step cleans up each end.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/Joins.h"
#include "Pictal/GLine.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/VWall.h"
#include "tests/Positioning/FramingWorld.h"

namespace {

// Beams drawn here are concrete and square in section, 1, 2 or 3 deep. The base constructor has
// finished before these members are initialised, so shallow picks up the type that the base has
// set up, and deep and deepest are loaded after it.
struct ConcreteJoinsTest : FramingWorld {
    FamilySymbol *shallow = type, *deep = nullptr, *deepest = nullptr;

    ConcreteJoinsTest() : FramingWorld({.width = 1.0, .height = 1.0, .material = StructuralMaterialType::Concrete}) {
        deep = BeamFamily{.width = 2.0, .height = 2.0, .material = StructuralMaterialType::Concrete}.load(&project);
        deepest = BeamFamily{.width = 3.0, .height = 3.0, .material = StructuralMaterialType::Concrete}.load(&project);
    }
    // Sets the fixture's current type before drawing, because draw takes no type of its own. The
    // type stays set for later calls.
    ElementId drawOf(FamilySymbol* beamType, const XYZ& start, const XYZ& end) {
        type = beamType;
        return draw(new GLine(start, end))->getId();
    }
    // Joins everything in the given document as a change of its own, and checks both the joining
    // and the change around it.
    static void joinIn(ADocument* doc) {
        EXPECT_EQ(World::changeIn(doc, [&] { EXPECT_EQ(autoJoin(doc, true, {}), Err_Success); }), Err_Success);
    }
    // Looks the beam up by id in the given document, so one id serves for the drawn project and
    // for its reopened copy.
    static bool leads(const ADocument* doc, ElementId beam, int end = 0) {
        return DLLAccess_Trussel::getInstance().isPrimaryAtEnd(doc->getElement(beam), end, true);
    }
};

TEST_F(ConcreteJoinsTest, DeepestBeamRunsThroughUnlessOverridden) {
    // Both beams start at (0, 0, 8), so end 0 is the shared end. The second is 2 deep against 1,
    // and must lead.
    const ElementId first = drawOf(shallow, {0, 0, 8}, {10, 0, 8}), second = drawOf(deep, {0, 0, 8}, {0, 10, 8});
    joinIn(&project);
    EXPECT_TRUE(leads(&project, second));
    EXPECT_FALSE(leads(&project, first));
    // The copy is taken after the first joining, so both documents enter the loop in the same
    // state.
    const Owner<ADocument> opened = reopen();
    for (ADocument* doc : {&project, opened.get()}) {
        SCOPED_TRACE(doc == &project ? "drawn" : "opened");
        EXPECT_EQ(
            World::changeIn(
                doc, [&] { EXPECT_EQ(Drawing::changeType(doc->getElement(first), deepest->getId()), Err_Success); }),
            Err_Success);
        joinIn(doc);
        EXPECT_TRUE(leads(doc, first)) << "3 deep";
        // One step back must be enough to give the second beam its lead again. The redo that
        // follows puts the first one in front, so that the user's choice below has something to
        // override.
        ASSERT_TRUE(doc->getTransactions().undo());
        EXPECT_TRUE(leads(doc, second)) << "undone";
        ASSERT_TRUE(doc->getTransactions().redo());

        // By depth alone the first beam would win, 3 against 2, so only the explicit choice can
        // make the second one lead.
        EXPECT_EQ(World::changeIn(
                      doc, [&] { DLLAccess_Trussel::getInstance().makePrimaryAtEnd(doc->getElement(second), 0); }),
                  Err_Success);
        EXPECT_TRUE(leads(doc, second)) << "as the user wants it";
        EXPECT_EQ(World::changeIn(
                      doc,
                      [&] {
                          // Both beams move by the same amount, so they still meet, now at (1, 2,
                          // 8). Joining again must not fall back to comparing depths.
                          EXPECT_EQ(transformElements(doc, {first, second}, Trf::translation({1, 2, 0})), Err_Success);
                      }),
                  Err_Success);
        joinIn(doc);
        EXPECT_TRUE(leads(doc, second)) << "moved and joined again";
    }
}

// Beams that meet at (0, 0, 8).
TEST_F(ConcreteJoinsTest, BeamEndsGetTheStepTheirJointNeeds) {
    const ElementId beam = drawOf(shallow, {0, 0, 8}, {10, 0, 8}), other = drawOf(shallow, {0, 0, 8}, {0, 10, 8});
    // Both beams must have the same kind of step at the shared end 0. End 1 is free throughout and
    // must not get a concrete step.
    const auto expectSteps = [&](bool isConcrete, bool isAdjusted, const char* when) {
        for (const ElementId id : {beam, other}) {
            const Element* member = project.getElement(id);
            EXPECT_EQ(ConcreteJoinGStep::getConcreteJoinGStep(member, 0) != nullptr, isConcrete) << when;
            EXPECT_EQ(AdjustEndGStep::getAdjustEndGStep(member, 0) != nullptr, isAdjusted) << when;
            EXPECT_FALSE(ConcreteJoinGStep::getConcreteJoinGStep(member, 1)) << when;
        }
    };
    // Moves only the far end of the second beam, so the joint at end 0 stays where it is, then
    // joins again so that the steps can be chosen anew.
    const auto moveEnd = [&](double height) {
        change([&] {
            Element* member = project.getElement(other);
            EXPECT_EQ(member->getCurveDriverForWrite()->setLineEnd(member, 1, {0, 10, height}), Err_Success);
        });
        joinIn(&project);
    };
    joinIn(&project);
    expectSteps(true, false, "level");
    // The far end rises from 8 to 9 over a length of 10. One sloping beam changes the step on
    // both, the level one included.
    moveEnd(9);
    expectSteps(false, true, "one slopes");
    moveEnd(8);
    expectSteps(true, false, "level again");
    // No joining follows here, so the steps must go within the change that detaches the end.
    change([&] { EXPECT_EQ(detachEntEnd(&project, project.getElement(other), 0), Err_Success); });
    expectSteps(false, false, "apart");

    // The braces meet at (33, 0, 5), which is end 1 of the first and end 0 of the second, hence
    // the check at end 1.
    const Element* brace = draw(new GLine({30, 0, 0}, {33, 0, 5}), StructuralType::Brace);
    draw(new GLine({33, 0, 5}, {36, 0, 0}), StructuralType::Brace);
    joinIn(&project);
    EXPECT_TRUE(AdjustEndGStep::getAdjustEndGStep(brace, 1)) << "braces slope";
}

}  // namespace
