// The areas enclosed by walls 0.5 thick, in plan.
#include "Formex/CurveLoop.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Zonara/WallFaces.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Checks that walls given by centre lines and widths enclose the right areas between their inner
// faces. The tests turn lines and an arc into WallLine objects. findAreas then has the faces
// found, freed of dead ends and outlined at half a wall's width from the centre lines. It returns
// the areas in ascending order, so the order in which the faces are found doesn't matter.
struct Line {
    XYZ start, end;
    double width = 0.5;
};

// A face without an outline adds no area. Areas are measured against +z, so an outline that runs
// the other way round would come out negative and fail the comparison.
std::vector<double> findAreas(std::vector<WallLine> walls) {
    std::vector<double> areas;
    for (const WallFace& face : findWallFaces(walls))
        if (const Owner<CurveLoop> outline = makeFaceOutline(withoutDeadEnds(face, [](int) { return false; }), walls,
                                                             [&](int wall, bool) { return walls[wall].width / 2; }))
            areas.push_back(outline->getSignedArea({0, 0, 1}));
    std::ranges::sort(areas);
    return areas;
}

}  // namespace

TEST(WallFacesTest, EnclosedAreasAreFoundBetweenWalls) {
    const std::vector<Line> house{
        {{0, 0, 0}, {12, 0, 0}}, {{12, 0, 0}, {12, 9, 0}}, {{12, 9, 0}, {0, 9, 0}}, {{0, 9, 0}, {0, 0, 0}}};
    // A wall at x = 5 leaves 4.75 - 0.25 = 4.5 on its left and 11.75 - 5.25 = 6.5 on its right.
    // Where its width grows to 1 at y = 4, the left room narrows to 4.25 over the remaining 8.75 -
    // 4 = 4.75. The cabin is not subtracted from the room around it.
    const struct {
        const char* what;
        std::vector<Line> more;
        std::vector<double> areas;
    } rows[] = {
        {"nothing in it", {}, {11.5 * 8.5}},
        {"divided", {{{5, 0, 0}, {5, 9, 0}}}, {4.5 * 8.5, 6.5 * 8.5}},
        {"from face to face", {{{5, 0.25, 0}, {5, 8.75, 0}}}, {4.5 * 8.5, 6.5 * 8.5}},
        {"too short", {{{5, 0, 0}, {5, 8, 0}}}, {11.5 * 8.5}},
        {"crossing walls", {{{5, -2, 0}, {5, 11, 0}}, {{5, 4, 0}, {14, 4, 0}}}, {6.5 * 3.5, 6.5 * 4.5, 4.5 * 8.5}},
        {"a step at a thicker part",
         {{{5, 0, 0}, {5, 4, 0}}, {{5, 4, 0}, {5, 9, 0}, 1}},
         {4.5 * 3.75 + 4.25 * 4.75, 6.5 * 3.75 + 6.25 * 4.75}},
        {"a cabin",
         {{{5, 3, 0}, {7, 3, 0}}, {{7, 3, 0}, {7, 6, 0}}, {{7, 6, 0}, {5, 6, 0}}, {{5, 6, 0}, {5, 3, 0}}},
         {1.5 * 2.5, 11.5 * 8.5}},
        {"a partition against another one",
         {{{5, 0, 0}, {5, 9, 0}}, {{5.1, 4, 0}, {12, 4, 0}}},
         {6.5 * 3.5, 4.5 * 8.5, 6.5 * 4.5}},
        {"a partition that goes on in the thick wall behind it",
         {{{5, 0, 0}, {5, 6, 0}}, {{5, 4, 0}, {5, 9, 0}, 1}},
         {4.5 * 3.75 + 4.25 * 4.75, 6.5 * 3.75 + 6.25 * 4.75}},
    };
    for (const auto& [what, more, areas] : rows) {
        SCOPED_TRACE(what);
        std::vector<WallLine> walls;
        for (const std::vector<Line>& lines : {house, more})
            for (const Line& line : lines)
                walls.push_back({Owner<GCurve>(new GLine(line.start, line.end)), line.width});
        std::vector<double> found = findAreas(std::move(walls)), expected = areas;
        std::ranges::sort(expected);
        // A wrong count ends the test here, before the loop uses the size of found to index
        // expected.
        ASSERT_EQ(found.size(), expected.size());
        for (size_t i = 0; i < found.size(); ++i)
            EXPECT_NEAR(found[i], expected[i], 1e-6);
    }
}

TEST(WallFacesTest, EnclosedAreasAreFoundAtRoundWalls) {
    std::vector<WallLine> walls;
    // The inner face has the radius 5.25 - 0.25 = 5, and the upper face of the straight wall lies
    // at y = 0. They enclose half a disc, 25 * pi / 2.
    walls.push_back({Owner<GCurve>(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 5.25, 0, std::numbers::pi)), 0.5});
    walls.push_back({Owner<GCurve>(new GLine({-5.25, -0.25, 0}, {5.25, -0.25, 0})), 0.5});
    const std::vector<double> areas = findAreas(std::move(walls));
    ASSERT_EQ(areas.size(), 1u);
    EXPECT_NEAR(areas[0], 12.5 * std::numbers::pi, 1e-6);
}
