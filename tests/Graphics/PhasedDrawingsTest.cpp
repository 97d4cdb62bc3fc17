// Drawings of a building that is rebuilt show what stands in their phase, and in their design option.
#include "Ductory/MEPCurve.h"
#include "Mullara/CurtaSystem.h"
#include "Mullara/CurtainGridLine.h"
#include "Mullara/CurtainHostAttr.h"
#include "Mullara/CurtainIds.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "Wallix/SketchedHost.h"
#include "tests/Graphics/DrawingOffice.h"
#include "tests/support/Phases.h"

namespace {

using PhasedDrawingsTest = DrawingOffice;

TEST_F(PhasedDrawingsTest, WhatIsNewIsNotSeenInTheOldHouse) {
    ElementId before, now;
    VWall* front = nullptr;
    const Floor* slab = nullptr;
    const CurtainGridLine *line = nullptr, *higher = nullptr;
    const Element *grid = nullptr, *pipe = nullptr;
    change([&] {
        before = addPhase(&doc, "Before");
        now = addPhase(&doc, "Now");
        const ElementId glass = draw(new CurtainHostAttr(&doc, OST_Walls))->getId();
        front =
            makeNewWall(WallClass::Basic, &doc, GLine(at(0, 0), at(4000, 0)), glass, levels[0]->getId(), 3000 * kMm);
        slab = Floor::create(
            &doc, layers, addSketch(addSketchPlane(levels[0]), {at(0, 0), at(4000, 0), at(4000, 3000), at(0, 3000)}));
    });
    change([&] {
        line = CurtainGridLine::create(front, GridDirection::Level, 500 * kMm);
        higher = CurtainGridLine::create(front, GridDirection::Level, 1500 * kMm);
        Arr<int> faces;
        ASSERT_EQ(slab->getTopOrBottomFaces(false, &faces), Err_Success);
        grid = CurtaSystem::create(&doc, GeomRef(slab->getId(), faces[0]),
                                   draw(new CurtainHostAttr(&doc, OST_CurtaSystem))->getId());
        pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, at(0, 0, 500), at(4000, 0, 500)));
    });
    ASSERT_TRUE(line && higher && grid);
    LinearConstraint* dimension = nullptr;
    change([&] {
        dimension = LinearConstraint::create(
            &doc,
            {GeomRef(line->getId(), line->getFullGCurveTag()), GeomRef(higher->getId(), higher->getFullGCurveTag())},
            {0, 0, 1}, {0, 1, 0});
        dimension->setOwnerDBViewId(section->getId());
    });
    for (const ElementId phase : {now, before, now}) {
        change([&] { section->setViewPhaseId(phase); });
        for (const Element* element : std::initializer_list<const Element*>{line, grid, pipe})
            EXPECT_EQ(section->isElementVisible(element), phase == now) << element->debugGetClassName();
        EXPECT_EQ(Seen(section, dimension).isEmpty(), phase != now);
    }
    change([&] {
        auto* entrance = draw(new DesignOptionSet(&doc, "Entrance"));
        entrance->addOption("Porch");
        front->setDesignOptionId(entrance->addOption("Glass")->getId());
    });
    EXPECT_FALSE(section->isElementVisible(line));
}

// The house was drawn before anybody thought of phases.
TEST_F(PhasedDrawingsTest, AWindowIsNotSeenBeforeItsWallIsBuilt) {
    VWall* wall = addWall(at(0, 0), at(4000, 0));
    const FamilySymbol* type = loadInsert("Window", OST_Windows, 900);
    const Instance* window = nullptr;
    ElementId first, second;
    change([&] { window = Drawing::place(type, at(2000, 0), wall); });
    change([&] {
        first = addPhase(&doc, "First");
        second = addPhase(&doc, "Second");
        wall->setPhaseCreated_(second);
    });
    for (const ElementId phase : {first, second}) {
        change([&] { section->setViewPhaseId(phase); });
        EXPECT_EQ(section->isElementVisible(wall), phase == second);
        EXPECT_EQ(section->isElementVisible(window), phase == second);
    }
}

TEST_F(PhasedDrawingsTest, ADimensionGoesWithTheWallThatItMeasures) {
    ElementId before, now;
    change([&] { before = addPhase(&doc, "Before"); });
    VWall *left = addWall(at(0, 0), at(0, 4000)), *right = addWall(at(3000, 0), at(3000, 4000));
    LinearConstraint* dimension = nullptr;
    change([&] {
        now = addPhase(&doc, "Now");
        right->setPhaseDemolished_(now);
        dimension = LinearConstraint::create(&doc,
                                             {GeomRef(left->getId(), left->getSideFaceId(1, true)),
                                              GeomRef(right->getId(), right->getSideFaceId(0, true))},
                                             {1, 0, 0}, {0, 0, 1});
        dimension->setOwnerDBViewId(plans[0]->getId());
    });
    for (const ElementId phase : {before, now, before}) {
        change([&] { plans[0]->setViewPhaseId(phase); });
        EXPECT_EQ(Seen(plans[0], dimension).isEmpty(), phase == now);
    }
}

}  // namespace
