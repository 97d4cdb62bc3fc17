// Symbols in a component have a constant size on paper, whatever the scale of the view.
#include "FamilyProject.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Views/DBView.h"

namespace {

// Checks that a symbol nested in an electrical component keeps its size on paper when the scale of
// the plan changes. For each of three kinds of symbol, the test builds the symbol and a component
// around it, places the component, and measures it with findLength() at two scales, after
// reopening and after an undo.
struct OutletTest : FamilyProject {
    // The total length of all lines that the view draws for the element.
    static double findLength(const DBView* view, const Element* element) {
        const Owner<GRep> shown = view->getGRep(element);
        Arr<const GNode*> lines;
        Arr<Trf> trfs;
        const kvo::Closure1<const GNode*, int> isCurve = [](const GNode* node) {
            return asKindOf<GCurve>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
        };
        // Takes the curves and passes over other nodes. Each curve comes with the transform at the
        // same index, which is needed because nested curves have coordinates of their own.
        if (shown)
            parseForGNodes(shown.get(), isCurve, &lines, &trfs);
        Outline box;
        for (int i = 0; i < lines.size(); ++i)
            for (int end = 0; end < 2; ++end)
                box.addPoint(trfs[i].mapPoint(static_cast<const GCurve*>(lines[i])->getEnd(end)));
        // The result is the extent along x of the end points together, which for the symbol's
        // single line along x is its length.
        return box.getSize().x;
    }
};

TEST_F(OutletTest, OutletSymbolsKeepTheirPaperSizeInEveryPlan) {
    const FamilySymbol* symbol = nullptr;
    DBViewPlan* plan = nullptr;
    change([&] { plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId())); });
    const struct {
        const char* name;
        bool isDrawnInView;  // of the family, which has its own scale
        bool isShared;
    } rows[] = {{"Outlet", false, false}, {"Switch", true, false}, {"Lamp", false, true}};
    for (const auto& [name, isDrawnInView, isShared] : rows) {
        symbol = addFamily((std::string("Symbol of ") + name).c_str(), OST_GenericAnnotation, [&](Family* family) {
            family->setShared(isShared);
            CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {0.125, 0, 0})),
                              addSketchPlane(addLevel(0))->getId(), CurveElem::Type::Symbolic);
        });
        const FamilySymbol* type = addFamily(name, OST_ElectricalFixtures, [&](Family*) {
            addBlock({-0.1, -0.1, 0}, {0.1, 0.1, 0.1});
            XYZ at;
            FamilyInstance* drawn = draw(FamilyInstance::create(&doc, at.data(), symbol->getId()));
            if (!isDrawnInView)
                return;
            auto* view = draw(new DBViewPlan(&doc, ElementId(), addLevel(0)->getId()));
            view->setViewFrameInfo(0.05, nullptr, nullptr, nullptr, nullptr);
            drawn->setOwnerDBView(view);
        });
        const FamilyInstance* outlet = place(type, {3, 2, 0});
        const auto expectLength = [&](const ADocument& in, double length) {
            EXPECT_NEAR(findLength(in.getElementAs<DBView>(plan->getId()), in.getElement(outlet->getId())), length,
                        1e-9)
                << name;
        };
        // The line is 0.125 on paper, so it has to be 6.25 long in the model at 1 to 50, and 12.5
        // at 1 to 100.
        for (const double scale : {50.0, 100.0}) {
            change([&] { plan->setViewFrameInfo(1 / scale, nullptr, nullptr, nullptr, nullptr); });
            expectLength(doc, 0.125 * scale);
        }
        // The reopened document has the last scale, 1 to 100. The undo then takes back only that
        // change, so the plan is at 1 to 50 again.
        expectLength(*reopen(), 12.5);
        ASSERT_TRUE(doc.getTransactions().undo());
        expectLength(doc, 6.25);
    }
}

}  // namespace
