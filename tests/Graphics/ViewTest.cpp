// Placed components in plans and sections: whole, cut or hidden.
#include "FamilyProject.h"
#include "Formex/Face.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Pictal/GInstance.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewGraphics.h"

#include <cmath>
#include <numbers>

namespace {

// Sums up what a view draws for one element. The values start at zero because the look methods of
// ViewTest add to them for every solid they find, and an element without graphics keeps these
// defaults.
struct Shown {
    bool isVisible = false;
    double volume = 0.0, cutArea = 0.0;
    int numCutFaces = 0;
};

// Measures hollow boxes in plans and sections. The constructor draws a plan, addHollow makes the
// family, and lookInPlan sets the cut height before it collects the graphics of one element. Each
// call of lookInPlan is a change of its own, so it can be undone and also affects later looks at
// the plan.
struct ViewTest : FamilyProject {
    DBViewPlan* plan = nullptr;

    ViewTest() {
        change([&] { plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId())); });
    }
    // A 2 x 1 x 3 cupboard with walls 0.1 thick, or a chair with the same geometry.
    const FamilySymbol* addHollow(const char* name, ElementId category, bool isCuttable) {
        return addFamily(name, category, [&](Family* family) {
            family->setCuttable(isCuttable);
            ExtrusionElem *solid = addBlock({-1, -0.5, 0}, {1, 0.5, 3}),
                          *inside = addBlock({-0.9, -0.4, 0.1}, {0.9, 0.4, 2.9}, true);
            EXPECT_TRUE(GeomCombinationUtils::onTwoPrimitives(solid, inside));
        });
    }
    static void look(const GNode* node, Shown* shown) {
        if (const auto* solid = asKindOf<Geometry>(node)) {
            shown->volume += solid->computeVolume();
            // Faces made by cutting are recognized by their tags, which are -9999 or lower.
            for (int i = 0; i < solid->getNumFaces(); ++i)
                if (solid->getFace(i)->getTag() <= -9999) {
                    ++shown->numCutFaces;
                    shown->cutArea += solid->getFace(i)->getArea();
                }
        }
        // The graphics of a symbol are not among the subnodes of its instance, so they are visited
        // separately. The placement is not applied, as turning and shifting change neither areas
        // nor volumes.
        if (const auto* instance = asKindOf<GInstance>(node))
            look(instance->getSymbolGRep(), shown);
        for (int i = 0; i < node->numSubNodes(); ++i)
            look(node->getSubNode(i), shown);
    }
    static Shown look(const DBView* view, const Element* element) {
        Shown shown;
        for (const ViewGraphics& drawn : collectViewGraphics(view))
            if (drawn.m_elementId == element->getId()) {
                shown.isVisible = true;
                look(drawn.m_grep.get(), &shown);
            }
        return shown;
    }
    Shown lookInPlan(const Element* element, double cutHeight) {
        change([&] { plan->setCutPlaneOffset(cutHeight); });
        return look(plan, element);
    }
    // The outer box has a volume of 6 and the hollow 4.032, which leaves 1.968.
    static constexpr double kWhole = 2 * 1 * 3 - 1.8 * 0.8 * 2.8;
};

TEST_F(ViewTest, CupboardIsCutByPlansAndSections) {
    const double angle = std::numbers::pi / 6;
    const XYZ along(std::cos(angle), std::sin(angle), 0);
    const FamilyInstance* cupboard = place(addHollow("Cupboard", OST_Casework, true), {5, 2, 0}, along);
    DBViewSection* section = nullptr;
    change([&] {
        // The section runs through the middle of the cupboard along its turned length, so its cut
        // area is 2 * 3 - 1.8 * 2.8 = 0.96.
        section = draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
        const XYZ origin(5, 2, 0), up(0, 0, 1);
        section->setViewFrameInfo(0.01, &origin, &along, &up, nullptr);
    });
    const auto expectCut = [&](const ADocument& in) {
        const Element* shown = in.getElement(cupboard->getId());
        const Shown cut = look(in.getElementAs<DBView>(plan->getId()), shown);
        EXPECT_EQ(cut.numCutFaces, 1);
        // At a height of 1.5 the cut is a ring of 2 * 1 - 1.8 * 0.8 = 0.56. Below it are the
        // bottom, 2 * 1 * 0.1, and 1.4 of wall height, 0.56 * 1.4, together 0.984.
        EXPECT_NEAR(cut.cutArea, 0.56, 1e-9);
        EXPECT_NEAR(cut.volume, 0.984, 1e-9);
        EXPECT_NEAR(look(in.getElementAs<DBView>(section->getId()), shown).cutArea, 0.96, 1e-9);
    };
    change([&] { plan->setCutPlaneOffset(1.5); });
    expectCut(doc);
    const Shown whole = lookInPlan(cupboard, 4);
    EXPECT_EQ(whole.numCutFaces, 0);
    EXPECT_NEAR(whole.volume, kWhole, 1e-9);
    // The last change was the cut height of 4 set by lookInPlan, so this brings back 1.5.
    ASSERT_TRUE(doc.getTransactions().undo());
    expectCut(doc);
    expectCut(*reopen());
}

TEST_F(ViewTest, CaseworkButNotFurnitureShowsAboveTheCutPlane) {
    struct Row {
        const char* name;
        ElementId category;
        bool isCuttable, showsAbove;
        double volumeAcross;
    };
    for (const Row& row :
         {Row{"Cupboard", OST_Casework, true, true, 0.984}, Row{"Chair", OST_Furniture, false, false, kWhole}}) {
        SCOPED_TRACE(row.name);
        const FamilySymbol* type = addHollow(row.name, row.category, row.isCuttable);
        // The component stands at 5, above the cut at 4. At 9, neither kind is shown any more.
        // Earlier components stay in the document, but look filters by element.
        EXPECT_EQ(lookInPlan(place(type, {0, 0, 5}), 4).isVisible, row.showsAbove);
        EXPECT_FALSE(lookInPlan(place(type, {0, 0, 9}), 4).isVisible);
        EXPECT_NEAR(lookInPlan(place(type, {0, 0, 0}), 1.5).volume, row.volumeAcross, 1e-9);
    }
}

}  // namespace
