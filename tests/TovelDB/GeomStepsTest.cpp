/*
 * Checks that the geometry steps of an element run in stages, each starting from the result of the
 * stage before. The test step adds a length to whatever bar it finds, so the final length shows
 * which steps ran and from which snapshot they started, and run counters show which stages were
 * skipped. The fixture settles a bar of 10 + 1 + 0.5 = 11.5 before each test, which then touches,
 * adds or removes steps and regenerates. Further tests cover painted faces, dependent atoms, a
 * trial inside a running step, and undo.
 */
#include "StandIns.h"

#include "Formex/CurveTools.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "TovelDB/Helpers/PatternHelper.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/ADocUndoAndFailureSwapper.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <gtest/gtest.h>

namespace {

// Lengthens the existing bar, or creates one if there is none.
class LengthenStep : public GeomStep {
    A_CLASS(LengthenStep)
public:
    LengthenStep(Element* element, int list, double length) : GeomStep(element), m_list(list), m_length(length) {}
    int getGStepType() const override { return m_list; }
    Err regen(Element* element) override {
        ++numRuns;
        if (before)
            before();
        if (m_length == 0)
            return Err_Success;
        Outline box;
        // The new piece starts where the bar ends now. Running twice on the same geometry would
        // therefore lengthen it twice, which is what makes a wrong starting point visible.
        const double end = element->getBBox(&box) ? box.getMax().x : 0;
        GRep* grep = element->getOrCreateAndAddBaseGRep();
        if (!grep->getGeometry())
            grep->attachSubNode(new Geometry);
        grep->getGeometry()->setGenerator(this);
        return extrudeLoops(grep->getGeometry(), square(), {1, 0, 0}, end, end + m_length);
    }
    int numRuns = 0;
    // Called at the start of each run, so that a test can interfere while the element is being
    // regenerated.
    std::function<void()> before;

private:
    LengthenStep() = default;
    static OwnerArr<CurveLoop> square() {
        OwnerArr<CurveLoop> loops;
        loops.append(makePolygon({{0, 0, 0}, {0, 1, 0}, {0, 1, 1}, {0, 0, 1}}, 1));
        return loops;
    }
    int m_list = 0;
    double m_length = 0;
};
A_CLASS_DEF(LengthenStep, GeomStep, A_CREATE)
A_FIELDS(LengthenStep, 1, A_F(m_list), A_F(m_length))

// A bar with a joined end, followed by a cut.
struct GeomStepsTest : testing::Test, StandInWorld {
    // Must stay the first member, because the steps below are constructed with it.
    StandIn* bar = add();
    LengthenStep* base = new LengthenStep(bar, GStepType::Element, 10);
    LengthenStep* join = new LengthenStep(bar, GStepType::Join, 1);
    LengthenStep* cut = new LengthenStep(bar, GStepType::Cut, 0.5);
    GeomStepsTest() {
        bar->hasFinish = true;
        // The order of adding gives the steps the ids 1, 2 and 3.
        for (LengthenStep* step : {base, join, cut})
            bar->getGeomStepsForWrite().addGStep(step);
        settle();
    }
    double length() const {
        Outline box;
        return bar->getBBox(&box) ? box.getMax().x - box.getMin().x : 0;
    }
};

TEST_F(GeomStepsTest, StepStartsFromThePreviousStagesResult) {
    for (int i = 0; i < 3; ++i) {
        EXPECT_NEAR(length(), 11.5, 1e-9);
        // Only the Join stage and the later Cut stage run again, starting from the saved bar of
        // length 10. Starting from the finished bar would add another 1.5 in each round.
        join->markMyAtomTouched();
        regenerate();
    }
    EXPECT_NEAR(length(), 11.5, 1e-9);
    EXPECT_EQ(base->numRuns, 1);
    EXPECT_EQ(join->numRuns, 4);
    EXPECT_EQ(cut->numRuns, 4);

    const int removedId = join->getId();
    bar->getGeomStepsForWrite().removeGStep(removedId);
    regenerate();
    EXPECT_NEAR(length(), 10.5, 1e-9);
    // The id of the removed step is not used again. The new step is added last but still runs
    // before the cut, because its type decides the stage: 10 + 2 + 0.5 = 12.5.
    EXPECT_GT(bar->getGeomStepsForWrite().addGStep(new LengthenStep(bar, GStepType::Join, 2)), cut->getId());
    regenerate();
    EXPECT_NEAR(length(), 12.5, 1e-9);
    EXPECT_EQ(base->numRuns, 1);
}

TEST_F(GeomStepsTest, FinishingAloneRunsNoStages) {
    bar->markAtomTouched(AtomType::Finish, -1);
    // Only the finishing atom itself runs, and the cut keeps its single run from the setup.
    EXPECT_EQ(regenerate().size(), 1u);
    EXPECT_NEAR(length(), 11.5, 1e-9);
    EXPECT_EQ(cut->numRuns, 1);
}

// The bar is a square rod with one painted end.
TEST_F(GeomStepsTest, PaintedMaterialCountsForItsFace) {
    bar->getGeomStepsForWrite().removeGStep(join->getId());
    bar->getGeomStepsForWrite().removeGStep(cut->getId());
    bar->addCell(new PatternHelper(bar));
    regenerate();
    const Geometry* rod = bar->getGRep()->getGeometry();
    ASSERT_EQ(rod->getNumFaces(), 6);
    const ElementId paint(77);
    int end = 0;
    // The long sides have an area of 10 and the ends 1, so this stops at the first end.
    while (rod->getFace(end)->getArea() > 2)
        ++end;
    PatternHelper::setFacePaintMaterial(bar, rod->getFace(end)->getTag(), paint);
    const PatternHelper* helper = bar->getPatternHelper();
    EXPECT_NEAR(helper->getMaterialArea(paint, true), 1, 1e-9);
    // The four long sides and the unpainted end give 4 * 10 + 1 = 41. Paint takes up area but no
    // volume, so the whole volume of 10 stays with the unpainted material.
    EXPECT_NEAR(helper->getMaterialArea(ElementId(), false), 41, 1e-9);
    EXPECT_NEAR(helper->getMaterialVolume(ElementId()), 10, 1e-9);
}

TEST_F(GeomStepsTest, OtherStepsCanDependOnTheElementsSolids) {
    const Atom follower{1001, bar->getId()};
    // The follower depends on the bar as it is after the Join stage. Touching the base changes
    // that snapshot too, so the follower must run, and only once.
    bar->rows = {{follower, {GeomStepList::snapshotAtom(bar->getId(), GStepType::Join)}}};
    bar->change();
    base->markMyAtomTouched();
    const std::vector<Atom> ran = regenerate();
    EXPECT_EQ(std::count(ran.begin(), ran.end(), follower), 1);
}

// For example, a geometry step of a type regenerates the family in a trial, which writes to the type.
TEST_F(GeomStepsTest, StepContinuesAfterATrialChangedItsElement) {
    join->before = [&] {
        // The trial ends with this scope, while the join is still running. Its new value and extra
        // step must be gone by then, and the running step must still be the same object in the
        // list.
        ADocUndoAndFailureSwapper trial(&doc);
        bar->setValue(5);
        bar->getGeomStepsForWrite().addGStep(new LengthenStep(bar, GStepType::Join, 3));
    };
    Transaction transaction({}, &doc, "test");
    join->markMyAtomTouched();
    EXPECT_EQ(transaction.commit(), 0);
    EXPECT_EQ(bar->getValue(), 0);
    EXPECT_EQ(bar->getGeomSteps().findGStep(join->getId()), join);
    EXPECT_NEAR(length(), 11.5, 1e-9);
}

// Undo restores the old graphics and the snapshots that the next change starts from.
TEST_F(GeomStepsTest, UndoRestoresStageSnapshots) {
    // Each change gets its own transaction, so that undo takes back exactly one of them.
    auto commit = [&](auto change) {
        Transaction transaction({}, &doc, "test");
        change();
        EXPECT_EQ(transaction.commit(), 0);
    };
    commit([&] { bar->getGeomStepsForWrite().removeGStep(join->getId()); });
    EXPECT_NEAR(length(), 10.5, 1e-9);
    EXPECT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(length(), 11.5, 1e-9);
    // Step 3 is the cut, which starts from the snapshot of the Join stage. If undo had restored
    // only the graphics, the snapshot without the join would give 10 + 0.5 = 10.5.
    commit([&] { bar->getGeomSteps().findGStep(3)->markMyAtomTouched(); });
    EXPECT_NEAR(length(), 11.5, 1e-9);
}

}  // namespace
