// Dimensions in a family can be drivers, driven, redundant or contradictory.
#include "Constraints/BadFamConstrWarning.h"
#include "Constraints/FamDimConstrMgrImpl.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "tests/Family/BoardFamily.h"
#include "tests/support/TempFile.h"

namespace {

// Adds dimensions with labels, locks or equal segments to a board and checks which of them control
// the geometry, which merely measure it and what becomes of contradictory ones. A typical test
// makes parameters with addLength, dimensions the board with addHeight and then sets a parameter
// to see whether the board follows. `change` returns the result of its transaction, so a refused
// dimension shows up as an error. The last test works on a chain of planes with a formula and
// repeats its checks in a reopened file.
struct DimensionConstraintsTest : BoardFamily {
    ElementId addLength(const char* name, double value) {
        ElementId id;
        change([&] {
            // The definition needs the id that addElement returns, and the table gets the
            // parameter last, when its element has a definition.
            auto* element = new ParamElemFamily(&doc, table->getId(), false);
            auto* def = new ParamDefValue;
            id = doc.addElement(element);
            def->setId_(id);
            def->setName_(name);
            element->acquireParamDef(def);
            EXPECT_EQ(table->addUserParam(id, value), Err_Success);
        });
        return id;
    }
    // Names in the text are looked up among the family's current parameters, so these must have
    // been added before.
    void setFormula(ElementId param, const char* text) {
        Owner<Expression> formula;
        const FamilyFormulaParseHelper names(&doc, *table->getDefaultParams());
        ASSERT_TRUE(parseExpression(names, getAUnits(&doc), text, FormulaUnits::length(), &formula));
        EXPECT_EQ(change([&] { EXPECT_EQ(table->setExpression(param, formula.get()), Err_Success); }), Err_Success);
    }
    // Measures along Z from the floor to the top face of the board. Each call creates another
    // dimension, at first without label or lock, and has to be made within a `change`.
    LinearConstraint* addHeight() {
        const GeomRef top(board->getId(), board->getEndFaceId(1));
        return LinearConstraint::create(&doc, {refTo(floor), top}, {0, 0, 1}, {0, 1, 0}, ElementId());
    }
};

// A second dimension between the same references is only redundant if it is satisfied for all values.
TEST_F(DimensionConstraintsTest, ASecondDimensionIsRedundantOrContradictory) {
    // Both are 1, which is the height of the board. A second dimension therefore fits at first,
    // whatever it is tied to, and can only be refused for what would happen at other values.
    const ElementId height = addLength("H", 1), other = addLength("O", 1);
    LinearConstraint* first = nullptr;
    ASSERT_EQ(change([&] {
                  first = addHeight();
                  first->setSegParamId(evaluator, 0, height);
              }),
              Err_Success);
    EXPECT_TRUE(table->isDimSegPropagatedByDriving(first->getId(), 0));
    EXPECT_TRUE(table->areElemParamsDriven(board->getId(), nullptr, nullptr, nullptr));

    struct Row {
        const char* what;
        ElementId label;
        bool isLocked, isAccepted, isRedundant;
    };
    // A lock would hold 1 while H becomes 2, and O can be set independently of H. The same label
    // is satisfied for every H, and a dimension that just measures demands nothing, so it isn't
    // redundant either.
    const Row rows[] = {{"measures only", ElementId(), false, true, false},
                        {"same label", height, false, true, true},
                        {"lock of the same value", ElementId(), true, false, false},
                        {"label of the same value", other, false, false, false}};
    for (const Row& row : rows) {
        SCOPED_TRACE(row.what);
        ElementId second;
        const Err result = change([&] {
            LinearConstraint* dimension = addHeight();
            second = dimension->getId();
            dimension->setSegLocked(evaluator, 0, row.isLocked);
            if (row.label.isValid())
                dimension->setSegParamId(evaluator, 0, row.label);
        });
        EXPECT_EQ(result == Err_Success, row.isAccepted);
        // A refused change leaves no dimension behind, so the next row starts without it.
        EXPECT_EQ(doc.getElement(second) != nullptr, row.isAccepted);
        EXPECT_EQ(table->getFamDimConstrMgr()->isDimSegRedundant(second, 0), row.isRedundant);
        // Whatever the second dimension is, the first remains the driver.
        EXPECT_TRUE(table->isDimSegPropagatedByDriving(first->getId(), 0));
        EXPECT_FALSE(table->isDimSegPropagatedByDriving(second, 0));
    }
    // The base of the board has an area of 6, so a height of 2 gives 12. The two accepted
    // dimensions are still there and must not prevent this.
    EXPECT_EQ(set(height, 2), Err_Success);
    EXPECT_NEAR(volumeOf(board), 12, 1e-9);
}

// The ends of slanted lines are points, so there is no direction to measure them in by default.
TEST_F(DimensionConstraintsTest, SlantedLinesWithoutDimensionsCauseNoError) {
    change([&] {
        // Two sides of this triangle are slanted, and no dimension refers to any of them.
        ExtrusionElem::create(&doc, addSketch(addSketchPlane(floor), {{5, 0, 0}, {7, 0, 0}, {6, 1, 0}}), 0, 2);
    });
    change([&] { addHeight()->setSegParamId(evaluator, 0, addLength("H", 1)); });
    // Has everything handled again, including the triangle. The report must not have been made in
    // this or an earlier change.
    change([&] { markAllAtomsTouched(&doc); });
    EXPECT_FALSE(claimReport("Cannot evaluate gref"));
}

TEST_F(DimensionConstraintsTest, ADeletedParameterCannotLabelADimension) {
    const ElementId height = addLength("H", 1);
    change([&] { doc.deleteElementAndChildren(height); });
    change([&] {
        LinearConstraint* dimension = addHeight();
        // The id is still a valid number but belongs to no parameter any more. The label is
        // refused, and the dimension stays without one.
        EXPECT_NE(dimension->setSegParamId(evaluator, 0, height), Err_Success);
        EXPECT_FALSE(dimension->isSegLabeled(evaluator, 0));
    });
}

TEST_F(DimensionConstraintsTest, ResolvingAContradictionReleasesTheNewDimension) {
    const ElementId height = addLength("H", 1), other = addLength("O", 1);
    ASSERT_EQ(change([&] { addHeight()->setSegParamId(evaluator, 0, height); }), Err_Success);
    LinearConstraint* locked = nullptr;
    LinearConstraint* labelled = nullptr;
    // The same lock is refused in the first test. With `true` as the last argument, the failure is
    // resolved and the change succeeds: the dimension stays, but constrains nothing.
    EXPECT_EQ(change([&] { (locked = addHeight())->setSegLocked(evaluator, 0, true); }, true), Err_Success);
    EXPECT_EQ(change([&] { (labelled = addHeight())->setSegParamId(evaluator, 0, other); }, true), Err_Success);
    EXPECT_FALSE(locked->isConstraint());
    EXPECT_FALSE(labelled->isConstraint());
    EXPECT_EQ(set(height, 2), Err_Success);
    // The released dimension still measures, so it shows the new height instead of the locked 1.
    EXPECT_NEAR(valueOf(locked), 2, 1e-9);
}

// The simplest column is a solid locked to its two levels.
TEST_F(DimensionConstraintsTest, LockingToAPlaneMakesAFamilyPermanentlyParametric) {
    // Switched off first, so that the lock has to switch it on.
    change([&] { table->setIsParametric(false); });
    change([&] { addHeight()->setSegLocked(evaluator, 0, true); });
    EXPECT_TRUE(table->isParametric());
    EXPECT_TRUE(table->shouldStayParametric());
    const double before = volumeOf(board);
    // If the foot alone rose by 1, nothing would be left of the board's height of 1.
    change([&] { move(floor, {0, 0, 1}); });
    EXPECT_NEAR(volumeOf(board), before, 1e-9) << "its top keeps its distance, its foot stands on the plane";
}

// Driven parameters used to be stored separately from driven dimensions.
TEST_F(DimensionConstraintsTest, DrivenParametersOfOldFilesAreUpgraded) {
    const ElementId height = addLength("H", 1);
    ASSERT_EQ(change([&] { addHeight()->setSegParamId(evaluator, 0, height); }), Err_Success);
    kvo::Set<ElementIdIntPair> driven, taken;
    table->getFamDimConstrMgr()->getDrivenDimSegSet(&driven);
    // An empty set here would make the comparison at the end meaningless.
    ASSERT_EQ(driven.size(), 1u);

    // Imitates an old file: the manager is written as text, the field gets its former name, and
    // the text is read again.
    std::string text(ObjectWriter().write(*table->getFamDimConstrMgr()));
    const std::string now = "m_drivenDimSegs";
    // Has to be checked before the replacement, since std::string::replace throws if the position
    // is npos.
    ASSERT_NE(text.find(now), text.npos);
    text.replace(text.find(now), now.size(), "m_drivenParamExprs");
    const kvo::Set<GUIDvalue> none;
    ObjectReader reader(nullptr, &none);
    const Owner<FamDimConstrMgrImpl> old = reader.read<FamDimConstrMgrImpl>(text);
    // Must run before the set is read, as it converts what was stored under the former name.
    reader.upgrade();
    ASSERT_TRUE(old);
    old->getDrivenDimSegSet(&taken);
    EXPECT_EQ(taken, driven);
}

// Failures can't be resolved while a document is loading, so the contradiction is kept, with a warning.
TEST_F(DimensionConstraintsTest, ALoadedContradictionIsKeptWithAWarning) {
    const ElementId height = addLength("H", 1);
    LinearConstraint* lock = nullptr;
    {
        // In this mode the label and the lock can be committed together, although they contradict
        // each other. It ends with the block, so the calls below find the contradiction.
        const DebugModes::ScopedDebugMode drawnWithoutDriver("FamDimConstrDisable");
        EXPECT_EQ(change([&] {
                      addHeight()->setSegParamId(evaluator, 0, height);
                      lock = addHeight();
                      lock->setSegLocked(evaluator, 0, true);
                  }),
                  Err_Success);
    }
    // Stands for segment 0 of the lock, not of the labelled dimension. It serves to look for an
    // equal warning in the document.
    const BadFamConstrWarning warning(lock->getId(), 0);
    {
        const ADocument::LoadingScope loading(&doc);
        // The lock contradicts the label, yet the result is a success, because the document counts
        // as loading within this scope.
        EXPECT_EQ(table->redoFamDrivenDims(nullptr), Err_Success);
    }
    EXPECT_TRUE(doc.getDocWarnings()->find(warning));
    // A known contradiction no longer prevents changes.
    EXPECT_EQ(change([&] { table->redoFamDrivenDims(nullptr); }), Err_Success);
    // The same call outside of loading leaves no warning, even though the lock is still there.
    EXPECT_FALSE(doc.getDocWarnings()->find(warning));
    // Once the lock is gone, H controls the height again: 6 * 2 = 12.
    EXPECT_EQ(change([&] { lock->setSegLocked(evaluator, 0, false); }), Err_Success);
    EXPECT_EQ(set(height, 2), Err_Success);
    EXPECT_NEAR(volumeOf(board), 12, 1e-9);
}

// Equal segments are drivers, too: the side of a sketch stays midway between two planes.
TEST_F(DimensionConstraintsTest, ALineBetweenEqualSegmentsStaysInTheMiddle) {
    const ElementId width = addLength("W", 3);
    LinearConstraint* equal = nullptr;
    LinearConstraint* measured = nullptr;
    EXPECT_EQ(
        change([&] {
            LinearConstraint::create(&doc, {refTo(left), refTo(right)}, {1, 0, 0}, {0, 0, 1}, ElementId())
                ->setSegParamId(evaluator, 0, width);
            // The side at x = 1.5 is already midway between the planes at 0 and 3, so the equality
            // holds when it is added.
            VarSketch* outline = addSketch(addSketchPlane(floor), {{0, 0, 0}, {1.5, 0, 0}, {1.5, 2, 0}, {0, 2, 0}});
            const CurveElem* side = outline->getCurveElem(1);
            equal = LinearConstraint::create(&doc, {refTo(left), refTo(side), refTo(right)}, {1, 0, 0}, {0, 0, 1},
                                             ElementId());
            equal->setSegsEqual(true);
            // Not locked, so it can show where the side ends up without holding it there.
            measured = addDimension(left, side, {1, 0, 0}, outline, false);
        }),
        Err_Success);
    // The equality concerns the dimension as a whole, hence -1 instead of the index of a segment.
    EXPECT_TRUE(table->isDimSegPropagatedByDriving(equal->getId(), -1));
    EXPECT_EQ(set(width, 5), Err_Success);
    // The planes are now 5 apart, so each half is 2.5.
    EXPECT_NEAR(valueOf(measured), 2.5, 1e-9);
    EXPECT_NEAR(equal->getSegValue(evaluator, 0), 2.5, 1e-9);
    EXPECT_NEAR(equal->getSegValue(evaluator, 1), 2.5, 1e-9);
}

// Three planes; the second distance is computed from the first. A block is between the last two. Its right side is
// locked from outside its sketch, so the sketch's own dimension there is driven.
struct PlaneChainTest : DimensionConstraintsTest {
    // Created before the constructor's body, which needs both for the formula. The values fit the
    // planes at 0, 3 and 9, and B is already twice A.
    ElementId first = addLength("A", 3), second = addLength("B", 6);
    RefPlane* far = nullptr;
    ExtrusionElem* block = nullptr;
    LinearConstraint* chain = nullptr;
    LinearConstraint* measured = nullptr;

    PlaneChainTest() {
        setFormula(second, "A * 2");
        EXPECT_EQ(
            change([&] {
                far = addPlane(0, 9);
                chain = LinearConstraint::create(&doc, {refTo(left), refTo(right), refTo(far)}, {1, 0, 0}, {0, 0, 1},
                                                 ElementId());
                chain->setSegParamId(evaluator, 0, first);
                chain->setSegParamId(evaluator, 1, second);
                // From the second plane to the third, 2 deep. Curve 3 is its left side at x = 3,
                // curve 1 its right side at x = 9.
                VarSketch* outline = addSketch(addSketchPlane(floor), {{3, 0, 0}, {9, 0, 0}, {9, 2, 0}, {3, 2, 0}});
                addDimension(right, outline->getCurveElem(3), {1, 0, 0}, outline, true);
                // Given no sketch, unlike the dimensions before and after it. This lock ties the
                // right side to the third plane.
                addDimension(far, outline->getCurveElem(1), {1, 0, 0}, nullptr, true);
                // The side is held by the lock above, so this one is left unlocked and has to
                // follow.
                measured = addDimension(left, outline->getCurveElem(1), {1, 0, 0}, outline, false);
                block = ExtrusionElem::create(&doc, outline, 0, 1);
            }),
            Err_Success);
    }
    // Takes the document as an argument because it is also used on the reopened one, where the
    // same ids are valid.
    void setFirst(ADocument& where, double value) const {
        FamilyParams params(*where.getElementAs<Family>(table->getId())->getDefaultParams());
        params.setParam(first, value);
        // Must come before applyParams, which is given the finished set: for A = 4, this makes B
        // 8.
        EXPECT_EQ(params.updateParamsForFormulas(&where, first, table->getId(), nullptr), Err_Success);
        // The values are worked out on a copy, so the transaction is needed only for applying
        // them. It makes each call a single step to undo.
        Transaction transaction({}, &where, AString("Widen"));
        EXPECT_EQ(Family::applyParams(&where, table->getId(), params, nullptr, nullptr), Err_Success);
        EXPECT_EQ(transaction.commit(), Err_Success);
    }
    // All expected values follow from A. For a = 4 the planes are at 4 and 12, and the block
    // between them has a volume of 8 * 2 * 1 = 16, which is 4 * a.
    void expect(const ADocument& where, double a) const {
        SCOPED_TRACE(a);
        ElementEvaluator evaluator;
        const auto* family = where.getElementAs<Family>(table->getId());
        EXPECT_NEAR(where.getElementAs<RefPlane>(right->getId())->getOrigin().x, a, 1e-9);
        EXPECT_NEAR(where.getElementAs<RefPlane>(far->getId())->getOrigin().x, 3 * a, 1e-9);
        EXPECT_NEAR(volumeOf(where.getElement(block->getId())), 4 * a, 1e-9);
        EXPECT_TRUE(family->isDimSegDriven(measured->getId(), 0));
        double value = 0;
        // The family's value for the driven segment and the dimension's own value must agree: both
        // are the distance from the first plane to the third.
        EXPECT_EQ(family->evalDrivenDimSeg(measured->getId(), 0, &value, nullptr, nullptr), Err_Success);
        EXPECT_NEAR(value, 3 * a, 1e-9);
        EXPECT_NEAR(where.getElementAs<LinearConstraint>(measured->getId())->getSegValue(evaluator, 0), 3 * a, 1e-9);
    }
};

TEST_F(PlaneChainTest, APlaneChainFollowsItsFormulaAfterReopening) {
    expect(doc, 3);
    setFirst(doc, 4);
    expect(doc, 4);
    doc.getTransactions().undo();
    expect(doc, 3);
    doc.getTransactions().redo();
    expect(doc, 4);

    // Declared before the document is saved and opened, so it outlives both.
    const TempFile file;
    const AString path(file.path.c_str());
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document);
    // Valid as long as `opened` is, which owns the document.
    ADocument& copy = *opened.document;
    expect(copy, 4);
    // Unchanged positions could have come from the file as they were. A new value shows that the
    // formula and the dimensions still work: the third plane goes to 15.
    setFirst(copy, 5);
    expect(copy, 5);
}

}  // namespace
