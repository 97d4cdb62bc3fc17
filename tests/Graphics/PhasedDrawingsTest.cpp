// Views of a converted building display the elements of their phase and their design option.
#include "Ductory/MEPCurve.h"
#include "Inkwell/PaintOrder.h"
#include "Mullara/CurtaSystem.h"
#include "Mullara/CurtainGridLine.h"
#include "Mullara/CurtainHostAttr.h"
#include "Mullara/CurtainIds.h"
#include "Pictal/GArc.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Views/MaterialElem.h"
#include "Wallix/CompoundStructure.h"
#include "Wallix/HostInfill.h"
#include "Wallix/SketchedHost.h"
#include "tests/Graphics/DrawingOffice.h"
#include "tests/support/Phases.h"

#include <fstream>
#include <numbers>
#include <set>
#include <sstream>

namespace {

using PhasedDrawingsTest = DrawingOffice;

// Elements of several kinds must follow the phase of one view: two grid lines on a curtain wall, a
// curtain system on a face of a slab, a pipe, and a dimension that measures between the grid
// lines. The section is switched between the phases, and at the end the wall is moved into a
// design option.
TEST_F(PhasedDrawingsTest, NewElementsAreHiddenInEarlierPhases) {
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
    // The wall and the slab are made in the change before this one, because the grid lines need
    // the finished wall and the curtain system is created on a face that the slab must already
    // have.
    change([&] {
        line = CurtainGridLine::create(front, GridDirection::Level, 500 * kMm);
        higher = CurtainGridLine::create(front, GridDirection::Level, 1500 * kMm);
        Arr<int> faces;
        ASSERT_EQ(slab->getTopOrBottomFaces(false, &faces), Err_Success);
        grid = CurtaSystem::create(&doc, GeomRef(slab->getId(), faces[0]),
                                   draw(new CurtainHostAttr(&doc, OST_CurtaSystem))->getId());
        pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, at(0, 0, 500), at(4000, 0, 500)));
    });
    // A failed ASSERT inside the lambda above leaves only the lambda, not the test, and then the
    // grid would still be null. This check stops the test before the pointers are used.
    ASSERT_TRUE(line && higher && grid);
    LinearConstraint* dimension = nullptr;
    change([&] {
        dimension = LinearConstraint::create(
            &doc,
            {GeomRef(line->getId(), line->getFullGCurveTag()), GeomRef(higher->getId(), higher->getFullGCurveTag())},
            {0, 0, 1}, {0, 1, 0});
        dimension->setOwnerDBViewId(section->getId());
    });
    // The later phase comes first and is repeated after the earlier one, so that the loop also
    // finds elements that stay hidden once they have been hidden. The dimension has to disappear
    // together with the grid lines it refers to.
    for (const ElementId phase : {now, before, now}) {
        change([&] { section->setViewPhaseId(phase); });
        for (const Element* element : std::initializer_list<const Element*>{line, grid, pipe})
            EXPECT_EQ(section->isElementVisible(element), phase == now) << element->debugGetClassName();
        EXPECT_EQ(Seen(section, dimension).isEmpty(), phase != now);
    }
    // The loop leaves the section in the later phase, in which the line was visible. So only the
    // move of its wall into the second option of the set can hide it now. The option is set on the
    // wall, not on the line.
    change([&] {
        auto* entrance = draw(new DesignOptionSet(&doc, "Entrance"));
        entrance->addOption("Porch");
        front->setDesignOptionId(entrance->addOption("Glass")->getId());
    });
    EXPECT_FALSE(section->isElementVisible(line));
}

// The old window is replaced with a wider one. Its sill must be a single area, without a line at the end of the old
// one.
TEST_F(PhasedDrawingsTest, ReplacedWindowLeavesNoLines) {
    VWall* wall = addWall(at(0, 0), at(6000, 0));
    ADocument family;
    World::changeIn(&family, [&] {
        InsertFamily window(&family, OST_Windows, 1500 * kMm, 1300 * kMm, 900 * kMm, 50 * kMm);
        // One family gets both types, which differ only in width: 1500 is below the limit of 1600
        // and becomes "Old", 1800 becomes "New".
        for (const double width : {1500.0, 1800.0})
            window.addType(width < 1600 ? "Old" : "New", {{window.width, ParamStorage(width * kMm)}});
    });
    ASSERT_EQ(DocumentFile::saveAs(&family, getPath("Window")), Err_Success);
    loadFamily(&doc, getPath("Window"));
    Instance* old = nullptr;
    change([&] {
        addPhase(&doc, "Now");
        old = Drawing::place(findType("Window", "Old"), at(3000, 0), wall);
    });
    // The new phase must exist before the old window can be demolished in it. Both windows have
    // the same centre, so the opening of the new one extends 150 mm further at either end.
    change([&] {
        const ElementId later = addPhase(&doc, "Later");
        plans[0]->setViewPhaseId(later);
        old->setPhaseDemolished_(later);
        Drawing::place(findType("Window", "New"), at(3000, 0), wall);
    });
    int sills = 0;
    for (const ViewPicture::Shape& area : Seen(plans[0], wall).areas) {
        if (area.kind != ViewPicture::Kind::Face)
            continue;
        ++sills;
        // The wall runs along u, so a segment with constant v is harmless. Any other segment must
        // be 900 mm from the centre at 3000, at an end of the new window: u = 2100 or 3900. An end
        // of the old window, at 2250 or 3750, is only 750 mm away and fails.
        for (const std::vector<UV>& edge : area.isOutlined ? area.outlines : area.edges)
            for (size_t i = 1; i < edge.size(); ++i)
                EXPECT_TRUE(std::fabs(edge[i].v - edge[i - 1].v) < 1e-6 ||
                            std::fabs(std::fabs(edge[i].u / kMm - 3000) - 900) < 0.01)
                    << "across the wall at " << edge[i].u / kMm;
    }
    // Without this check the test would pass if the picture had no faces of the wall, because the
    // loop would compare nothing.
    EXPECT_GT(sills, 0);
}

// A tank was placed inside a wall. Doors added in a later phase make the wall smaller than the tank.
TEST_F(PhasedDrawingsTest, OverlappingElementsAreCoveredTheSameInAllPhases) {
    const FamilySymbol* type = loadInsert("Door", OST_Doors);
    const VWall* wall = addWall(at(0, 0), at(4000, 0));
    ElementId before, now;
    change([&] {
        section = addSection(at(0, 0));
        // The tank is modelled as a floor with a type 2200 mm thick. Its outline reaches 900 mm to
        // both sides of the wall's line, and the section plane runs along that line, through both
        // elements.
        const ElementId thick = draw(new BasicWallType(&doc, 2200 * kMm, WallFunction::Interior))->getId();
        Floor::create(&doc, thick,
                      addSketch(addSketchPlane(levels[0]), {at(0, -900), at(4000, -900), at(4000, 900), at(0, 900)}))
            ->setHeightAboveLevel(2500 * kMm);
        before = addPhase(&doc, "Before");
    });
    change([&] {
        now = addPhase(&doc, "Now");
        for (const double x : {1000.0, 3000.0})
            Drawing::place(type, at(x, 0), wall);
    });
    for (const ElementId phase : {before, now}) {
        change([&] { section->setViewPhaseId(phase); });
        const ViewPicture picture(section);
        // This takes the first cut shape in the picture's list, which must belong to the wall in
        // both phases. If the order depended on the size of the cut, the doors could change it.
        const auto cut = std::ranges::find(picture.getShapes(), ViewPicture::Kind::Cut, &ViewPicture::Shape::kind);
        ASSERT_NE(cut, picture.getShapes().end());
        EXPECT_EQ(cut->elementId, wall->getId()) << "after the doors: " << (phase == now);
    }
}

// A door was filled with masonry. It must not be visible in the elevation, and the wall must be continuous in plan.
TEST_F(PhasedDrawingsTest, InfilledOpeningLooksLikePartOfItsWall) {
    const FamilySymbol* type = loadInsert("Door", OST_Doors);
    // Both rounds use the same document, so the second one adds its phases after those of the
    // first. The arc has its centre at y = 9000 and a radius of 3000, so halfway along, at x =
    // 3000, it reaches y = 12000, where the door is placed.
    for (const bool isRound : {false, true}) {
        SCOPED_TRACE(isRound ? "round" : "straight");
        VWall* wall = isRound ? nullptr : addWall(at(0, 0), at(6000, 0));
        const DBView* front = nullptr;
        Instance* door = nullptr;
        change([&] {
            addPhase(&doc, "Now");
            if (isRound)
                wall = makeNewWall(WallClass::Basic, &doc,
                                   GArc(at(3000, 9000), {1, 0, 0}, {0, 1, 0}, 3000 * kMm, 0, std::numbers::pi), layers,
                                   levels[0]->getId(), 3000 * kMm);
            door = Drawing::place(type, at(3000, isRound ? 12000 : 0), wall);
        });
        change([&] {
            const ElementId later = addPhase(&doc, "Later");
            door->setPhaseDemolished_(later);
            DBViewSection* view =
                addSection(at(0, isRound ? 5000 : -5000), {1, 0, 0}, DBViewSection::SectionOrElevation::Elevation);
            view->setViewPhaseId(later);
            front = view;
        });
        // The test creates no infill itself. It must exist once the door is demolished, and it is
        // found by the wall and the door that it belongs to.
        const HostInfill* masonry = HostInfill::find(&doc, wall->getId(), door->getId());
        ASSERT_TRUE(masonry);
        for (const ViewPicture::Shape& area : Seen(front, masonry).areas) {
            EXPECT_FALSE(area.isOutlined);
            for (const std::vector<UV>& edge : area.edges)
                for (const UV& point : edge)
                    EXPECT_NEAR(point.v, 0, 1e-6) << "but for its foot";
        }
        const AString path = getPath("front.svg");
        ASSERT_EQ(ViewPicture(front).writeSvg(path.c_str()), Err_Success);
        std::ostringstream written;
        written << std::ifstream(path.c_str()).rdbuf();
        EXPECT_EQ(written.str().find("stroke:none"), std::string::npos) << "a gap around the masonry";
    }
}

TEST_F(PhasedDrawingsTest, InfillShowsTheLayersOfItsWall) {
    change([&] {
        CompoundStructure structure;
        // The two layers get different widths and a material each, so they can be told apart by
        // their width in the plan. The structure belongs to the type and is set before the wall is
        // drawn.
        for (const double width : {120.0, 180.0}) {
            CompoundLayer layer;
            layer.m_width = width * kMm;
            layer.m_materialId = draw(new MaterialElem(&doc, AString::format("%d", int(width))))->getId();
            structure.getLayersForWrite().append(layer);
        }
        EXPECT_EQ(doc.getElementAs<BasicWallType>(layers)->setCompoundStructure(structure), Err_Success);
    });
    VWall* wall = addWall(at(0, 0), at(6000, 0));
    const FamilySymbol* type = loadInsert("Door", OST_Doors);
    Instance* door = nullptr;
    change([&] {
        addPhase(&doc, "Now");
        door = Drawing::place(type, at(3000, 0), wall);
    });
    change([&] {
        const ElementId later = addPhase(&doc, "Later");
        door->setPhaseDemolished_(later);
        plans[0]->setViewPhaseId(later);
    });
    std::multiset<double> widths;
    // A layer's area divided by the 900 mm of the opening gives its width: 900 x 120 becomes 120.
    // The set keeps duplicates, so a layer drawn twice would fail rather than go unnoticed.
    for (const ViewPicture::Shape& area : Seen(plans[0], HostInfill::find(&doc, wall->getId(), door->getId())).areas)
        if (area.isLayer)
            widths.insert(std::round(getArea(area.outlines) / (900 * kMm) / kMm));
    EXPECT_EQ(widths, (std::multiset<double>{120, 180}));
}

// The house was drawn before any phases were assigned.
TEST_F(PhasedDrawingsTest, WindowIsHiddenUntilItsWallIsBuilt) {
    VWall* wall = addWall(at(0, 0), at(4000, 0));
    const FamilySymbol* type = loadInsert("Window", OST_Windows, 900);
    const Instance* window = nullptr;
    ElementId first, second;
    change([&] { window = Drawing::place(type, at(2000, 0), wall); });
    // Only the wall is moved to the second phase. The window keeps the phase it has, so it can
    // only be hidden in the first one because its host is not there yet.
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

TEST_F(PhasedDrawingsTest, DimensionIsHiddenWhenItsWallIsDemolished) {
    ElementId before, now;
    change([&] { before = addPhase(&doc, "Before"); });
    // The walls are drawn while "Before" is the only phase added by the test. They are 3000 mm
    // apart, and the dimension runs between one side face of each.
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
    // The dimension is created in the change that adds the later phase, yet it must be seen in the
    // earlier one: what counts is whether the walls it refers to are there. Going back to the
    // first phase shows that it returns.
    for (const ElementId phase : {before, now, before}) {
        change([&] { plans[0]->setViewPhaseId(phase); });
        EXPECT_EQ(Seen(plans[0], dimension).isEmpty(), phase == now);
    }
}

}  // namespace
