// Placed components are seen in plans and sections: whole, cut or not at all.
#include "Formex/Face.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Pictal/GInstance.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FamilyWorld.h"
#include "tests/support/Block.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace {

struct Shown {
    bool isVisible = false;
    double volume = 0.0, cutArea = 0.0;
    int numCutFaces = 0;
};

// A cupboard of 2 x 1 x 3 with walls 0.1 thick, or a chair of the same size and make.
struct ViewTest : testing::Test, FamilyWorld {
    FamilySymbol* type = nullptr;
    Level* floor = nullptr;
    DBViewPlan* plan = nullptr;

    void draw(ElementId category, bool isCuttable) {
        change([&] {
            family->setFamilyCategoryId(category);
            family->setCuttable(isCuttable);
            type = add(family->createSymbol());
            type->setName("2 x 1");
            type->setActive(true, &doc);
            floor = Level::create(&doc, ElementId(), ElementId(), {0, 1, 0}, {0, 0, 0}, {1, 0, 0}, "Level", 1.0, false);
            plan = add(new DBViewPlan(&doc, ElementId(), floor->getId()));
        });
        change([&] {  // the family is empty: its type gets its solid from here, after it was made
            Owner<Geometry> solid = makeBlock(nullptr, {-1, -0.5, 0}, {1, 0.5, 3});
            const Owner<Geometry> inside = makeBlock(nullptr, {-0.9, -0.4, 0.1}, {0.9, 0.4, 2.9});
            ASSERT_EQ(booleanSolidsCopySecondOperand(solid.get(), *inside, BooleanOperation::Difference), Err_Success);
            Owner<GRep> graphics(new GRep);
            graphics->attachSubNode(std::move(solid));
            type->addGRep(std::move(graphics));
        });
    }
    FamilyInstance* place(XYZ at, XYZ direction = {1, 0, 0}) {
        FamilyInstance* instance = nullptr;
        change([&] {
            instance = FamilyInstance::create(&doc, at.data(), type->getId(), direction.data(), ElementId(), floor->getId());
            doc.addElement(instance);
        });
        return instance;
    }
    static void look(const GNode* node, Shown* shown) {
        if (const auto* solid = asKindOf<Geometry>(node)) {
            shown->volume += solid->computeVolume();
            for (int i = 0; i < solid->getNumFaces(); ++i)
                if (solid->getFace(i)->getTag() <= -9999) {
                    ++shown->numCutFaces;
                    shown->cutArea += solid->getFace(i)->getArea();
                }
        }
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
    static constexpr double kWhole = 2 * 1 * 3 - 1.8 * 0.8 * 2.8;
};

TEST_F(ViewTest, ACupboardIsCutWhereThePlanOrTheSectionCutsIt) {
    draw(OST_Casework, true);
    const double angle = std::numbers::pi / 6;
    const XYZ along(std::cos(angle), std::sin(angle), 0);
    const FamilyInstance* cupboard = place({5, 2, 0}, along);
    const Shown cut = lookInPlan(cupboard, 1.5);
    EXPECT_EQ(cut.numCutFaces, 1);
    EXPECT_NEAR(cut.cutArea, 0.56, 1e-9);
    EXPECT_NEAR(cut.volume, 0.984, 1e-9);
    const Shown whole = lookInPlan(cupboard, 4);
    EXPECT_EQ(whole.numCutFaces, 0);
    EXPECT_NEAR(whole.volume, kWhole, 1e-9);

    DBViewSection* section = nullptr;
    change([&] {
        section = add(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
        const XYZ origin(5, 2, 0), up(0, 0, 1);
        section->setViewFrameInfo(0.01, &origin, &along, &up, nullptr);
    });
    EXPECT_NEAR(look(section, cupboard).cutArea, 0.96, 1e-9);
}

TEST_F(ViewTest, OnlySomeComponentsShowAboveTheCutPlane) {
    struct Row {
        ElementId category;
        bool isCuttable, showsAbove;
        double volumeAcross;
    };
    for (const Row& row : {Row{OST_Casework, true, true, 0.984}, Row{OST_Furniture, false, false, kWhole}}) {
        SCOPED_TRACE(row.category.getInt());
        draw(row.category, row.isCuttable);
        EXPECT_EQ(lookInPlan(place({0, 0, 5}), 4).isVisible, row.showsAbove);
        EXPECT_FALSE(lookInPlan(place({0, 0, 9}), 4).isVisible);
        EXPECT_NEAR(lookInPlan(place({0, 0, 0}), 1.5).volume, row.volumeAcross, 1e-9);
    }
}

}  // namespace
