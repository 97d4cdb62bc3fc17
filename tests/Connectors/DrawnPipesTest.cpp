// Plans may show a fitting as a symbol with a constant size on paper. Its pipes are drawn up to the symbol.
#include "Pictal/GArc.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "tests/Connectors/PipedProject.h"

#include <numbers>

namespace {

using DrawnPipesTest = PipedProject;

// Two pipes are joined to a coupling, and the x range that each element's graphics cover in a plan
// is measured as the view changes. With the annotation setting off, the first pipe ends at the
// connector, x = 10 - 0.5 = 9.5.
TEST_F(DrawnPipesTest, PipesAreDrawnUpToTheFittingSymbol) {
    FamilyInstance* coupling =
        place(addFitting("Coupling", OST_PipeFitting, ConnectorDomainType::Piping,
                         {{{-0.5, 0, 0}, {-1, 0, 0}}, {{0.5, 0, 0}, {1, 0, 0}}}, MEPBehaviorBits::Union),
              {10, 0, 0});
    MEPCurve *before = addPipe({0, 0, 0}, {9.5, 0, 0}), *after = addPipe({10.5, 0, 0}, {12, 0, 0});
    join(before->getEndConnector(1), getConnector(coupling, 0));
    join(after->getEndConnector(0), getConnector(coupling, 1));
    change([&] {
        plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        plan->setViewDetailLevel(ViewDetailLevel::Coarse);
    });
    // The graphics are fetched from the plan at each call, so the same lambda sees the latest
    // scale and symbol setting. It needs an element that is drawn.
    const auto getExtent = [&](const Element* element) {
        Outline box;
        EXPECT_EQ(GOutliner::computeOutline(plan->getGRep(element).get(), &box), Err_Success);
        return std::pair(box.getMin().x, box.getMax().x);
    };
    EXPECT_NEAR(getExtent(before).second, 9.5, 1e-6);
    change([&] { setParamValue(coupling, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY, 1); });
    for (const double scale : {10.0, 50.0, 500.0}) {
        change([&] { plan->setViewFrameInfo(1 / scale, nullptr, nullptr, nullptr, nullptr); });
        const auto [left, right] = getExtent(coupling);
        // The symbol is 1/8 inch wide on paper, and model lengths are in feet: at 1:50 that is 50
        // / 8 / 12 = 0.52.
        EXPECT_NEAR(right - left, scale / 8 / 12, 1e-6);
        EXPECT_NEAR(getExtent(before).second, left, 1e-6) << "1:" << scale;
        // At 1:500 the symbol is 5.2 wide. Centred on x = 10 it reaches 12.6, past the second
        // pipe's far end at 12, so that pipe has no graphics to measure.
        if (right < 12)
            EXPECT_NEAR(getExtent(after).first, right, 1e-6) << "1:" << scale;
        else
            EXPECT_FALSE(plan->getGRep(after)) << "the symbol covers it";
    }
}

TEST_F(DrawnPipesTest, FittingsShowTheirCentrelineOnlyInDetailedViews) {
    const FamilyInstance* elbow = place(addElbow("Elbow", 1), {10, 0, 0});
    change([&] { plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId())); });
    for (const auto& [detail, length] :
         {std::pair{ViewDetailLevel::Detailed, std::numbers::pi / 2}, std::pair{ViewDetailLevel::Coarse, 0.0}}) {
        change([&] { plan->setViewDetailLevel(detail); });
        // The collected arcs are pointers into these graphics, so the owner has to outlive the
        // loop that sums them.
        const Owner<GRep> drawn = plan->getGRep(elbow);
        Arr<const GNode*> bends;
        parseForGNodes(
            drawn.get(),
            [](const GNode* node) { return asKindOf<GArc>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass; },
            &bends);
        // A quarter circle of radius 1 has length pi / 2. In the coarse view no arc is expected,
        // so the sum stays 0.
        double sum = 0;
        for (const GNode* bend : bends)
            sum += asKindOf<GArc>(bend)->approxLength();
        EXPECT_NEAR(sum, length, 1e-3) << detail;
    }
}

}  // namespace
