// Materials in views, on visible faces and on cut faces.
#include "Inkwell/PaintOrder.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Sketches/Sketch.h"
#include "Pictal/GArc.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/PatternElem.h"
#include "Wallix/CompoundStructure.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/SketchedHost.h"
#include "tests/Graphics/DrawingOffice.h"

#include <cmath>
#include <set>

namespace {

// Checks which fills, edges and see-through areas the views show for walls, columns, roofs and
// ceilings. The constructor gives the first layer of the wall type `layers` a brick material, with
// `courses` on visible faces and `hatching` on cut ones, and most expectations follow from that
// pair. Tests place elements, then read the shapes of a view through Seen or look(), and
// everywhere() runs the same checks for the documents it passes in. Changes to types and views go
// through change(), which some tests undo again.
struct MaterialsInViewsTest : DrawingOffice {
    ElementId courses, hatching, brick;

    MaterialsInViewsTest() {
        change([&] {
            courses = draw(new FillPatternElement(&doc, "Courses", false, true))->getId();
            hatching = draw(new FillPatternElement(&doc, "Hatching", false))->getId();
            auto* material = draw(new MaterialElem(&doc, "Brick"));
            material->setSurfacePatternId(courses);
            material->setCutPatternId(hatching);
            brick = material->getId();
            auto* type = doc.getElementAs<BasicWallType>(layers);
            // This is a copy, so changing its layers has no effect on the type until
            // setCompoundStructure() stores it again.
            CompoundStructure structure = type->getCompoundStructure();
            structure.getLayersForWrite()[0].m_materialId = brick;
            EXPECT_EQ(type->setCompoundStructure(structure), Err_Success);
        });
    }
    // Flush with the wall, or projecting from it by `out`.
    FamilySymbol* loadPilaster(double out = 0) {
        // The block is 400 wide and, without `out`, 300 deep like the wall, from -150 to 150. With
        // an `out` of 200 it starts at -350. The name depends only on whether `out` is zero, so
        // different projections would share the name Buttress.
        return load(out ? "Buttress" : "Pilaster", OST_Columns, [&](FamilyAuthor& author) {
            author.family->setCuttable(true);
            author.addBlock({-200, -150 - out, 0}, {200, 150, 3000});
        });
    }
    // The view stands 5000 in front of the walls at y = 0, so it shows their faces and does not
    // cut them.
    DBViewSection* addFront() {
        DBViewSection* front = nullptr;
        change([&] { front = addSection(at(0, -5000), {1, 0, 0}, DBViewSection::SectionOrElevation::Elevation); });
        return front;
    }
    // The patterns of all areas of the element in the view.
    static std::set<ElementId> getPatterns(const DBView* view, const Element* element) {
        // Duplicates collapse in the set. Comparing it with a set of one pattern thus proves that
        // there is at least one area and that no area has another pattern.
        std::set<ElementId> patterns;
        for (const ViewPicture::Shape& area : Seen(view, element).areas)
            patterns.insert(area.fill.patternId);
        return patterns;
    }
    // Adds up the separately listed edges in millimetres. A line with fewer than two points adds
    // nothing, and an area that is outlined as a whole has no such edges, so it counts as 0.
    static double getLengthOfEdges(const DBView* view, const Element* element) {
        double length = 0;
        for (const ViewPicture::Shape& area : Seen(view, element).areas)
            for (const std::vector<UV>& line : area.edges)
                for (size_t i = 1; i < line.size(); ++i)
                    length += std::hypot(line[i].u - line[i - 1].u, line[i].v - line[i - 1].v) / kMm;
        return length;
    }
};

// Brick courses are horizontal and have their actual height.
TEST_F(MaterialsInViewsTest, ElevationShowsSurfacePatternsOfWallsAndFlushColumns) {
    const VWall* wall = addWall(at(0, 0), at(6000, 0));
    const FamilyInstance* pilaster = place(loadPilaster(), {3000, 0, 0});
    const DBViewSection* front = addFront();
    everywhere([&](const ADocument& in) {
        // The casts give both pointers one type, which the list in the loop needs.
        for (const Element* element : {static_cast<const Element*>(wall), static_cast<const Element*>(pilaster)}) {
            const Seen seen = look(in, front, element);
            ASSERT_FALSE(seen.areas.empty());
            for (const ViewPicture::Shape& area : seen.areas) {
                EXPECT_EQ(area.fill.patternId, courses);
                // The pattern's direction has no vertical part in the view, so the courses lie
                // level.
                EXPECT_NEAR(area.fill.along.v, 0, 1e-9);
            }
        }
    });
    // The plan cuts the same wall, so there the cut pattern replaces the courses.
    EXPECT_EQ(getPatterns(plans[0], wall), std::set<ElementId>{hatching});
}

// This also applies to patterns whose size is fixed on paper.
TEST_F(MaterialsInViewsTest, CeilingPlanUsesTheGridSpacingOfTheType) {
    DBViewPlan* plan = nullptr;
    const Ceiling* ceiling = nullptr;
    change([&] {
        auto* type = draw(new CeilingType(&doc));
        type->setCompoundStructure(doc.getElementAs<HostObjAttr>(layers)->getCompoundStructure());
        SurfacePattern grid;
        // Hatching was created without the flag that Courses has. The expected fill still grows
        // with the model, because the type gives the spacing in real units.
        grid.m_patternId = hatching;
        grid.m_origin = at(250, 0);
        grid.m_spacings[0] = 1200 * kMm;
        grid.m_spacings[1] = 600 * kMm;
        EXPECT_EQ(type->setSurfacePattern(grid), Err_Success);
        ceiling =
            Ceiling::create(&doc, type->getId(),
                            addSketch(addSketchPlane(addPlane(2, 2500 * kMm)),
                                      {at(0, 0, 2500), at(6000, 0, 2500), at(6000, 4000, 2500), at(0, 4000, 2500)}));
        plan = draw(new DBViewPlan(&doc, ElementId(), levels[0]->getId(), true));
    });
    everywhere([&](const ADocument& in) {
        const Seen seen = look(in, plan, ceiling);
        ASSERT_EQ(seen.areas.size(), 1u);
        const ViewPicture::Fill& fill = seen.areas[0].fill;
        EXPECT_TRUE(fill.growsWithModel);
        EXPECT_NEAR(fill.cell.u, 1200 * kMm, 1e-9);
        EXPECT_NEAR(fill.cell.v, 600 * kMm, 1e-9);
        // Only the size is compared, so the check holds whichever way the u axis of the view
        // points. The same goes for the direction below.
        EXPECT_NEAR(std::fabs(fill.origin.u), 250 * kMm, 1e-9);
        EXPECT_NEAR(std::fabs(fill.along.u), 1, 1e-9);
    });
}

TEST_F(MaterialsInViewsTest, JoinedWallsOfOneTypeHaveNoDividingLine) {
    const VWall *along = addWall(at(0, 0), at(6000, 0)), *across = addWall(at(0, 0), at(0, 4000));
    // The outline of a single wall, 6000 long and 300 thick, is 12600. Joined, the wall has 6150 +
    // 5850 + 300 = 12300, because the end at the corner is no longer drawn.
    const double apart = 2 * (6000 + 300);
    EXPECT_EQ(getLengthOfEdges(plans[0], along), 0) << "it has its whole outline";
    change([&] { autoJoin(&doc, false, {along->getId(), across->getId()}); });
    // The outer side, the inner side, and the far end.
    EXPECT_NEAR(getLengthOfEdges(plans[0], along), 6150 + 5850 + 300, 0.1);
    EXPECT_LT(getLengthOfEdges(plans[0], along), apart);
    // The corner lengthens the outer side by half the thickness and shortens the inner side by as
    // much: 4000 becomes 4150 and 3850.
    EXPECT_NEAR(getLengthOfEdges(plans[0], across), 4150 + 3850 + 300, 0.1);
}

TEST_F(MaterialsInViewsTest, PartyWallsOfOneTypeHaveALineBetweenThem) {
    // The centre lines are 300 apart, which is the thickness of the walls, so their faces touch at
    // y = 150 from x = 1000 to 6000. The walls are not joined, and each keeps its outline.
    const VWall *ours = addWall(at(0, 0), at(6000, 0)), *theirs = addWall(at(1000, 300), at(7000, 300));
    DBViewSection* section = nullptr;
    // The plane at x = 3000 crosses the stretch where the walls lie side by side, so it cuts both.
    change([&] { section = addSection(at(3000, 0), {0, 1, 0}, DBViewSection::SectionOrElevation::Section); });
    for (const DBView* view : {static_cast<const DBView*>(plans[0]), static_cast<const DBView*>(section)})
        for (const VWall* wall : {ours, theirs}) {
            const Seen seen(view, wall);
            ASSERT_EQ(seen.countCuts(), 1);
            for (const ViewPicture::Shape& area : seen.areas)
                EXPECT_TRUE(area.isOutlined);
        }
}

TEST_F(MaterialsInViewsTest, ElementsInsideACutMassAreVisible) {
    const FamilySymbol* chairs = load("Chair", OST_Furniture, [](FamilyAuthor& author) {
        author.addBlock({0, 0, 0}, {500, 500, 450});
    });
    const FamilySymbol* masses = load("Mass", OST_Mass, [](FamilyAuthor& author) {
        author.family->setCuttable(true);
        author.addBlock({0, 0, 0}, {4000, 4000, 3000});
    });
    // The chair covers 1000 to 1500 both ways, well inside the mass of 4000 by 4000. If the cut
    // mass were filled, it would hide the chair.
    const FamilyInstance *mass = place(masses, {0, 0, 0}), *chair = place(chairs, {1000, 1000, 0});
    EXPECT_FALSE(Seen(plans[0], chair).isEmpty());
    const Seen seen(plans[0], mass);
    ASSERT_EQ(seen.countCuts(), 1);
    for (const ViewPicture::Shape& area : seen.areas)
        EXPECT_TRUE(area.isSeeThrough);
}

// A view may also leave them white, whatever its other settings.
TEST_F(MaterialsInViewsTest, ViewOverridesFillsOfWallsAndTheirColumns) {
    const VWall* wall = addWall(at(0, 0), at(6000, 0));
    const FamilyInstance* buttress = place(loadPilaster(200), {3000, 0, 0});
    ElementId black, dots, render;
    change([&] {
        black = draw(new FillPatternElement(&doc, "Black", true))->getId();
        dots = draw(new FillPatternElement(&doc, "Dots", false))->getId();
        auto* material = draw(new MaterialElem(&doc, "Render"));
        material->setCutPatternId(dots);
        material->setColor(0x0000FF);
        render = material->getId();
    });
    GraphicOverrides overrides;
    // Every call stores the whole set of overrides as one step, so settings made earlier in
    // `overrides` stay in force, and one undo returns to the previous set.
    const auto apply = [&] { change([&] { plans[0]->setGraphicOverrides(overrides); }); };
    // Areas that are see-through are passed over, as they show what lies behind them instead of a
    // fill of their own.
    const auto expect = [&](ElementId ofWall, ElementId ofButtress, unsigned color) {
        everywhere([&](const ADocument& in) {
            for (const auto& [element, pattern] : {std::pair<const Element*, ElementId>(wall, ofWall),
                                                   std::pair<const Element*, ElementId>(buttress, ofButtress)})
                for (const ViewPicture::Shape& area : look(in, plans[0], element).areas)
                    if (!area.isSeeThrough) {
                        EXPECT_EQ(area.fill.patternId, pattern);
                        EXPECT_EQ(area.fill.color, color);
                    }
        });
    };
    expect(hatching, hatching, 0);
    // Only walls are overridden, but the buttress stands in the wall and takes its fill.
    overrides.setCutFill(OST_Walls, {black, 0x00FF00});
    apply();
    expect(black, black, 0x00FF00);
    // An override for columns comes before the one taken from the wall, and leaves the wall black.
    overrides.setCutFill(OST_Columns, {dots, 0x00FF00});
    apply();
    expect(black, dots, 0x00FF00);
    // Hiding the fill of walls also reaches the buttress, even though columns have a fill of their
    // own. Both become white, without a pattern.
    overrides.setFillHidden(OST_Walls, GStyleType::Cut, true);
    apply();
    expect(ElementId(), ElementId(), 0xFFFFFF);
    ASSERT_TRUE(doc.getTransactions().undo());
    expect(black, dots, 0x00FF00);

    // The undo restored the view but not this variable, in which the walls' fill is still hidden.
    // Starting afresh clears that and the fill for columns.
    overrides = GraphicOverrides();
    // With a material and no pattern, the fill comes from the material: its cut pattern Dots and
    // its colour, not the 0 given here.
    overrides.setCutFill(OST_Walls, {ElementId(), 0, render});
    apply();
    expect(dots, dots, 0x0000FF);
    // Once the overriding material is gone, the fill is again that of the brick in the wall type.
    change([&] { doc.deleteElementAndChildren(render); });
    expect(hatching, hatching, 0);
}

// The column is only an outline, in which the wall is visible.
TEST_F(MaterialsInViewsTest, WallShowsThroughAFlushColumn) {
    ASSERT_TRUE(addWall(at(0, 0), at(6000, 0)));
    FamilySymbol* type = loadPilaster();
    // The first column is centred in the wall, and the second stands 2000 away from it, with
    // nothing to show through.
    const FamilyInstance *within = place(type, {3000, 0, 0}), *apart = place(type, {3000, 2000, 0});
    DBView* alongTheWall = nullptr;
    // The plane at y = 50 lies within the wall, which reaches from -150 to 150, so it cuts the
    // wall lengthwise together with the column.
    change([&] { alongTheWall = addSection(at(0, 50)); });
    const auto countSeeThrough = [&](const DBView* view, const Element* column) {
        const Seen seen(view, column);
        return std::count_if(seen.areas.begin(), seen.areas.end(), [](const auto& area) { return area.isSeeThrough; });
    };
    EXPECT_EQ(countSeeThrough(plans[0], within), 1);
    EXPECT_EQ(countSeeThrough(alongTheWall, within), 1);
    EXPECT_EQ(countSeeThrough(plans[0], apart), 0);
}

TEST_F(MaterialsInViewsTest, CoarsePlansUseTheWallTypesFill) {
    const VWall* wall = addWall(at(0, 0), at(6000, 0));
    const FamilyInstance* buttress = place(loadPilaster(200), {3000, 0, 0});
    ElementId black;
    change([&] {
        black = draw(new FillPatternElement(&doc, "Black", true))->getId();
        auto* type = doc.getElementAs<BasicWallType>(layers);
        CompoundStructure structure = type->getCompoundStructure();
        structure.setCoarseScaleFill(black, 0);
        EXPECT_EQ(type->setCompoundStructure(structure), Err_Success);
    });
    const auto expect = [&](ElementId pattern) {
        for (const Element* element : {static_cast<const Element*>(wall), static_cast<const Element*>(buttress)})
            EXPECT_EQ(getPatterns(plans[0], element), std::set<ElementId>{pattern});
    };
    // At the initial level of detail, the coarse fill is stored in the type but not used.
    EXPECT_EQ(getPatterns(plans[0], wall), std::set<ElementId>{hatching});
    change([&] { plans[0]->setViewDetailLevel(ViewDetailLevel::Coarse); });
    expect(black);
    // The type's coarse fill no longer has its pattern, so even the coarse plan goes back to the
    // brick's hatching.
    change([&] { doc.deleteElementAndChildren(black); });
    expect(hatching);
}

// This also applies to straight and horizontal hosts: each layer has its share of the cut.
TEST_F(MaterialsInViewsTest, CutRoundWallsAndSlopingRoofsShowTheirLayers) {
    constexpr double kWidths[] = {50, 200, 100};
    const HostObj *wall = nullptr, *pitched = nullptr, *shed = nullptr;
    DBViewSection *across = nullptr, *along = nullptr;
    change([&] {
        auto* type = doc.getElementAs<BasicWallType>(layers);
        // Starting from an empty structure replaces the layers of the type instead of adding to
        // them. The new ones are 350 thick together, and share one material so that only their
        // widths differ.
        CompoundStructure structure;
        for (const double width : kWidths) {
            CompoundLayer layer;
            layer.m_width = width * kMm;
            layer.m_materialId = brick;
            structure.getLayersForWrite().append(layer);
        }
        EXPECT_EQ(type->setCompoundStructure(structure), Err_Success);
        // The arc runs from 0.5 to 2.5 radians at a radius of 20000, so its y stays above 9500.
        // The section at y = 4000 misses it, which is why the wall is checked in the plan and in
        // the other section.
        wall = makeNewWall(WallClass::Basic, &doc, GArc(XYZ(), {1, 0, 0}, {0, 1, 0}, 20000 * kMm, 0.5, 2.5), layers,
                           levels[0]->getId(), 3000 * kMm);
        auto* profile = draw(new Sketch(&doc, addSketchPlane(addPlane(1, 0))->getId()));
        const XYZ eaves = at(-5000, 0, 3000), ridge = at(0, 0, 6000), others = at(5000, 0, 3000);
        profile->addCurve(Owner<GCurve>(new GLine(eaves, ridge)));
        profile->addCurve(Owner<GCurve>(new GLine(ridge, others)));
        pitched = ProfileRoof::create(&doc, layers, profile, -8000 * kMm, 8000 * kMm);
        // The slope rises 0.2 per unit, that is 1000 over 5000. This matches the corners of the
        // sketch, which go from 8000 up to 9000 and so lie in the plane of the frame.
        const XYZ slope = XYZ(1, 0, 0.2).unit(), side(0, 1, 0);
        const Trf frame(slope, side, vecCross(slope, side), at(0, 0, 8000));
        auto* plane = draw(new SketchPlane(&doc, Owner<PlaneRef>(new DummyPlaneRef(frame)), ElementId()));
        shed = Roof::create(
            &doc, layers,
            addSketch(plane, {at(0, 0, 8000), at(5000, 0, 9000), at(5000, 8000, 9000), at(0, 8000, 8000)}));
        across = addSection(at(0, 4000));
        // The plane x = 1000 meets both roofs, and also the wall, close to the top of its arc.
        along = addSection(at(1000, 0), {0, 1, 0});
    });
    // Compares shares of the cut, not areas, so that neither the length of the cut nor the slope
    // matters. Widths of 50, 100 and 200 out of 350 give about 0.14, 0.29 and 0.57.
    const auto expectLayers = [&](const DBView* view, const HostObj* host, double tolerance) {
        SCOPED_TRACE(host == wall ? "wall" : host == pitched ? "pitched roof" : "sloping roof");
        std::vector<double> areas;
        double sum = 0;
        for (const ViewPicture::Shape& area : Seen(view, host).areas)
            if (area.isLayer) {
                areas.push_back(getArea(area.outlines));
                sum += areas.back();
            }
        // Sorting makes the check independent of the order in which the areas are drawn, so the
        // widths below are listed from thin to thick and not as in kWidths.
        std::sort(areas.begin(), areas.end());
        // This stops the lambda before the loop reads areas that do not exist.
        ASSERT_EQ(areas.size(), 3u);
        for (const auto& [i, width] : {std::pair(0, 50), {1, 100}, {2, 200}})
            EXPECT_NEAR(areas[i] / sum, width / 350.0, tolerance) << width;
    };
    for (const DBView* view : {static_cast<const DBView*>(plans[0]), static_cast<const DBView*>(along)}) {
        SCOPED_TRACE(view->getViewType());
        expectLayers(view, wall, 0.01);
    }
    for (const DBView* view : {across, along}) {
        SCOPED_TRACE(view == across ? "across" : "along");
        // Even this wider tolerance keeps the layers apart: the thinnest may reach 0.17, and the
        // next one starts at 0.26.
        expectLayers(view, pitched, 0.03);
        expectLayers(view, shed, 1e-3);
    }
}

// The plane is exactly between the walls, where they continue into each other. A wall that only ends at another one is
// not cut.
TEST_F(MaterialsInViewsTest, SectionBetweenTwoCollinearWallsCutsThem) {
    ASSERT_TRUE(addWall(at(0, 0), at(4000, 3000)));
    const VWall* behind = addWall(at(4000, 3000), at(8000, 6000));
    DBView *between = nullptr, *besideTheWall = nullptr;
    change([&] {
        // The walls run along (0.8, 0.6), and this direction is at right angles to it, so the
        // plane passes exactly through their common end.
        between = addSection(at(4000, 3000), {0.6, -0.8, 0});
        // This plane is the face of the wall at y = -2000, which is 300 thick. Another wall ends
        // on the same face, but does not continue the first one, so there is nothing to cut.
        besideTheWall = addSection(at(0, -2150));
    });
    ASSERT_TRUE(addWall(at(1000, -2150), at(1000, -5000)));
    const VWall* along = addWall(at(0, -2000), at(6000, -2000));
    everywhere([&](const ADocument& in) {
        EXPECT_EQ(look(in, between, behind).countCuts(), 1);
        EXPECT_EQ(look(in, besideTheWall, along).countCuts(), 0);
    });
}

TEST_F(MaterialsInViewsTest, FillPatternsAreDistinctAndKeepTheirLines) {
    std::vector<FillPatternElement*> patterns;
    const auto getLooks = [&] {
        std::set<std::tuple<double, double, bool>> looks;
        for (const FillPatternElement* pattern : patterns) {
            // Two patterns count as alike only if angle, distance and crossing are all equal.
            const FillPatternElement::Lines lines = pattern->getLines();
            looks.insert({lines.angle, lines.apart, lines.areCrossed});
        }
        return looks;
    };
    change([&] {
        for (int i = 0; i < 20; ++i)
            patterns.push_back(draw(new FillPatternElement(&doc, AString::format("%d", i), false)));
    });
    auto looks = getLooks();
    // A set as large as the list means that no two of the 20 patterns look the same.
    EXPECT_EQ(looks.size(), patterns.size());
    // The lines are copied before the deletion, because they are needed afterwards to take this
    // look out of the expected set.
    const FillPatternElement::Lines first = patterns[0]->getLines();
    change([&] { doc.deleteElementAndChildren(patterns[0]->getId()); });
    // The deleted element has to leave the list before getLooks() goes through it again. The
    // others must look as before, although their number and places in the list have changed.
    patterns.erase(patterns.begin());
    looks.erase({first.angle, first.apart, first.areCrossed});
    EXPECT_EQ(getLooks(), looks);
}

TEST_F(MaterialsInViewsTest, PastedWallKeepsItsMaterialsAndPatterns) {
    change([&] {
        auto* type = doc.getElementAs<BasicWallType>(layers);
        CompoundStructure structure = type->getCompoundStructure();
        // The type now refers to a pattern directly, besides those it reaches through its
        // material, and both kinds of reference have to survive the paste.
        structure.setCoarseScaleFill(hatching, 0);
        EXPECT_EQ(type->setCompoundStructure(structure), Err_Success);
    });
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {addWall(at(0, 0), at(6000, 0))->getId()}), Err_Success);
    ADocument other;
    World::changeIn(&other, [&] {
        initStyleSettings(&other, UnitSystem::Metric);
        Drawing(&other).addLevel(0);
        EXPECT_EQ(pasteFromClipboard(&other, nullptr), Err_Success);
    });
    clearClipboards();
    const std::vector<ElementId> types = other.getElementTable().getIds(BasicWallType::s_GetARunTimeClass());
    ASSERT_EQ(types.size(), 1u);
    // A reference, because the last expectation has to see what the deletion does to the structure
    // held by the type.
    const CompoundStructure& structure = other.getElementAs<BasicWallType>(types[0])->getCompoundStructure();
    const ElementId material = structure.getLayers()[0].m_materialId;
    EXPECT_TRUE(other.getElementAs<MaterialElem>(material));
    EXPECT_TRUE(other.getElementAs<FillPatternElement>(structure.getCoarseScaleFillPatternId_()));
    // Deleting the material clears its id in the layer, and the wall type remains.
    World::changeIn(&other, [&] { other.deleteElementAndChildren(material); });
    EXPECT_FALSE(structure.getLayers()[0].m_materialId.isValid());
}

}  // namespace
