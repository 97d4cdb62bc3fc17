// The linear system for a family's dimensions: what a new constraint contributes, and what a dependent one is
// equivalent to.
#include "Constraints/DimConstrSys.h"
#include "Constraints/GrefAndDirRegistry.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Ostrel/ElementIdIntPair.h"
#include "Ostrel/ReportSinks.h"
#include "tests/Family/BoardFamily.h"

#include <cmath>

namespace {

// Adds constraints between positions on the X axis to a DimConstrSys one by one and compares what
// it reports: unknowns, rows and, for a dependent constraint, the earlier segments that add up to
// it. The tests name references by index; makeExpr turns such terms into an expression and textOf
// makes the answer comparable as text, such as "+1*s0+1*s1". The registry of references is shared
// by all systems, so it is cleared before each new system and after each test.
struct DimConstrSysTest : BoardFamily {
    struct Term {
        int reference;  // index into `references`
        double coefficient;
    };
    // Segment k of an imaginary dimension.
    static ElementIdIntPair segment(int k) { return ElementIdIntPair(ElementId(99999), k); }

    // Three planes perpendicular to the X axis, a parallel side of the board, an end of that side, and the joined end
    // of the adjacent side.
    Arr<GeomRef> references;
    DimConstrSysTest() {
        change([&] {
            references = {refTo(left), refTo(right), refTo(addPlane(0, 7))};
            autoJoin(&doc, true, {});
        });
        // The order matters, as the cases use the numbers: 3 is the side, 4 its own end, 5 the end
        // of the adjacent side.
        const GeomRef side = refTo(sketch->getCurveElem(1)), bottom = refTo(sketch->getCurveElem(0));
        references.append(side);
        references.append(GeomRef(side.getElementId(), -1, 0));
        references.append(GeomRef(bottom.getElementId(), -1, 1));
    }
    ~DimConstrSysTest() override { GrefAndDirRegistry::get().clear(); }

    // All terms are measured along X, so each coefficient multiplies a position on that axis.
    GrefAndDirExpr makeExpr(const Arr<Term>& terms) {
        GrefAndDirExpr result;
        for (const Term& term : terms)
            result.addTerm(getCanonicalGrefAndDir(references[term.reference], {1, 0, 0}, ElementId(), &doc),
                           term.coefficient);
        return result;
    }
    // Coefficients are rounded to six decimals, so 0.9999999999 for segment 1 gives "+1*s1". Null
    // gives an empty text, which is what a step expects if its constraint is independent.
    static std::string textOf(const DimValueExpr* expression) {
        std::string text;
        for (int i = 0; expression && i < expression->m_entries.size(); ++i) {
            const DimValueExprEntry& entry = expression->m_entries[i];
            text += AString::format("%+g*s%d", std::round(entry.m_coeff * 1e6) / 1e6, entry.m_seg);
        }
        return text;
    }
};

TEST_F(DimConstrSysTest, NewConstraintsMergeUnknownsOrAreDependent) {
    struct Step {
        Arr<Term> terms;
        double value;
        Err result;
        // Totals after the step, not what the step adds.
        int numDofs, numRows;
        const char* equivalent;
        // Whether the value agrees with what the earlier constraints imply. Expected to be false
        // for an independent constraint.
        bool isConsistent;
    };
    struct Case {
        const char* what;
        bool mayMerge;
        std::vector<Step> steps;
    };
    // With planes at p0, p1 and p2, these are p1 - p0, p2 - p1, p2 - p0 and p0 - 2 * p1 + p2. So
    // `whole` is the sum of the first two, and `equality` with the value 0 puts p1 midway.
    const Arr<Term> first{{0, -1}, {1, 1}}, second{{1, -1}, {2, 1}}, whole{{0, -1}, {2, 1}},
        equality{{0, 1}, {1, -2}, {2, 1}};
    // In the first two cases 3 + 4 = 7, so a whole of 7 is consistent and 8 is not. In the third,
    // s0 is the equality and s1 the distance of 3. The second distance is s0 + s1 = 3, as given,
    // but the whole is s0 + 2 * s1 = 6, which contradicts 7.
    const Case cases[] = {
        {"distances merge their planes",
         true,
         {{first, 3, Err_Success, 1, 0, "", false},
          {second, 4, Err_Success, 1, 0, "", false},
          {whole, 7, Err_Dependent, 1, 0, "+1*s0+1*s1", true},
          {whole, 8, Err_Dependent, 1, 0, "+1*s0+1*s1", false}}},
        {"distances that may not merge are rows",
         false,
         {{first, 3, Err_Success, 2, 1, "", false},
          {second, 4, Err_Success, 3, 2, "", false},
          {whole, 7, Err_Dependent, 3, 2, "+1*s0+1*s1", true},
          {whole, 8, Err_Dependent, 3, 2, "+1*s0+1*s1", false}}},
        {"a merge goes through the rows that are there",
         true,
         {{equality, 0, Err_Success, 3, 1, "", false},
          {first, 3, Err_Success, 2, 1, "", false},
          {second, 3, Err_Dependent, 2, 1, "+1*s0+1*s1", true},
          {whole, 7, Err_Dependent, 2, 1, "+1*s0+2*s1", false}}},
        {"a line across shares its place with its ends and with what is joined there",
         true,
         {{{{3, 1}, {4, -1}}, 0, Err_Dependent, 1, 0, "", true},
          {{{0, -1}, {5, 1}}, 3, Err_Success, 1, 0, "", false},
          {{{0, -1}, {3, 1}}, 3, Err_Dependent, 1, 0, "+1*s1", true}}},
    };
    for (const Case& row : cases) {
        SCOPED_TRACE(row.what);
        GrefAndDirRegistry::get().clear();
        DimConstrSys system(&doc, table);
        for (int i = 0; i < static_cast<int>(row.steps.size()); ++i) {
            SCOPED_TRACE(i);
            const Step& step = row.steps[i];
            // The value is passed with the options, as the expression itself has only
            // coefficients.
            const DimConstrSys::Options options{row.mayMerge, false, true, {ElementId(), step.value, true, false}};
            Owner<DimValueExpr> equivalent;
            bool isConsistent = false;
            EXPECT_EQ(system.addDimConstr(segment(i), makeExpr(step.terms), options, &equivalent, &isConsistent),
                      step.result);
            EXPECT_EQ(system.getNumDofs(), step.numDofs);
            EXPECT_EQ(system.getNumRows(), step.numRows);
            EXPECT_EQ(textOf(equivalent.get()), step.equivalent);
            EXPECT_EQ(isConsistent, step.isConsistent);
            EXPECT_TRUE(system.checkBasis());
        }
    }
}

// At the limit between dependent and independent, a row can turn out to have no expression. It must leave no trace, so
// that later constraints are still handled correctly.
TEST_F(DimConstrSysTest, ANearlyDependentRowDoesNotCorruptTheOthers) {
    int numDegenerate = 0;
    for (int i = 0; i < 400; ++i) {
        SCOPED_TRACE(i);
        GrefAndDirRegistry::get().clear();
        DimConstrSys system(&doc, table);
        const DimConstrSys::Options options{false, false, true, {}};
        // The second row below differs from a multiple of the first by `off`, about 1.4e-9, in one
        // coefficient. Rounding decides how it is classified, so sizes from 1 to 148.63 are tried.
        const double size = 1 + i * 0.37;
        ASSERT_EQ(system.addDimConstr(segment(0), makeExpr({{0, 1}, {1, 1}}), options), Err_Success);
        const double off = std::sqrt(2.0) * 1e-9;
        // Other results are accepted here. A failure must also have been reported.
        if (system.addDimConstr(segment(1), makeExpr({{0, size}, {1, size + off}}), options) == Err_Failure) {
            ++numDegenerate;
            EXPECT_TRUE(claimReport("Degenerate row in addDimConstr"));
        }
        // Uses a reference that the nearly dependent row doesn't have, so twice this row must be
        // exactly "+2*s2", with nothing from s1.
        ASSERT_EQ(system.addDimConstr(segment(2), makeExpr({{2, 1}}), options), Err_Success);
        Owner<DimValueExpr> equivalent;
        EXPECT_EQ(system.addDimConstr(segment(3), makeExpr({{2, 2}}), options, &equivalent), Err_Dependent);
        EXPECT_EQ(textOf(equivalent.get()), "+2*s2");
    }
    // Without this, the test could pass without having met a degenerate row at all.
    EXPECT_GT(numDegenerate, 0);
}

}  // namespace
