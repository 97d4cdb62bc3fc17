// Speed targets for solids: openings and prisms compared with the solid kernel, and how the time grows with the number
// of faces.
#include "bench/Ratio.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Pictal/GArc.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GInstance.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GPoint.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>

#include <chrono>

namespace {
// Joins the points by lines and closes the loop from the last to the first. The edges get
// consecutive tags: four points with firstTag 50 give 50 to 53.
Owner<CurveLoop> polygon(const std::vector<XYZ>& points, int firstTag) {
    Owner<CurveLoop> loop(new CurveLoop);
    for (std::size_t i = 0; i < points.size(); ++i) {
        Owner<GCurve> line(new GLine(points[i], points[(i + 1) % points.size()]));
        line->setTag(firstTag + int(i));
        loop->append(std::move(line));
    }
    return loop;
}

// A wall 400 long and 0.5 thick. It is built once and shared with prismAgainstKernel(), so that
// both sides there extrude the same outline.
const OwnerArr<CurveLoop>& wallProfile() {
    static const OwnerArr<CurveLoop> profile = [] {
        OwnerArr<CurveLoop> loops;
        loops.append(polygon({{0, 0, 0}, {400, 0, 0}, {400, 0.5, 0}, {0, 0.5, 0}}, 1));
        return loops;
    }();
    return profile;
}

Geometry makeWall(GeomGenerator* generator) {
    Geometry wall;
    wall.setGenerator(generator);
    extrudeLoops(&wall, wallProfile(), {0, 0, 1}, 0, 10);
    return wall;
}

// Opening n starts at 2 + 3.5 n, is 2 wide and leaves 1.5 to the next one. Number 113 is the last
// that fits: it ends at 399.5 of 400.
void cutOpening(Geometry* wall, int number, bool forceKernel = false) {
    const double x = 2 + 3.5 * number;
    BooleanOptions options;
    options.index = number;
    options.forceKernel = forceKernel;
    cutThrough(wall, *polygon({{x, 0, 3}, {x + 2, 0, 3}, {x + 2, 0, 7}, {x, 0, 7}}, 50), {0, 1, 0}, options);
}

void openingAgainstKernel(benchmark::State& state) {
    LocalGeomGenerator generator;
    const Geometry wall = makeWall(&generator);
    auto cut = [&](bool forceKernel) {
        // A cut changes the solid, so each run works on its own copy. The copying counts on both
        // sides, and the copy is given the generator again before the cut.
        Geometry copy(wall);
        copy.setGenerator(&generator);
        cutOpening(&copy, 1, forceKernel);
    };
    reportRatio(
        state, 0.01, [&] { cut(false); }, [&] { cut(true); }, 20);
}
BENCHMARK(openingAgainstKernel)->Iterations(3);

// A desk beside a long wall that isn't parallel to the axes, so that the desk is inside its bounding box.
void separateSolidsAgainstKernel(benchmark::State& state) {
    LocalGeomGenerator generator;
    Geometry wall = makeWall(&generator), desk;
    // The wall now runs from the origin towards (320, 240). The nearest corner of the desk, (200,
    // 102), is 0.6 * 200 - 0.8 * 102 = 38.4 away from it, so the solids have nothing in common.
    wall.transform(Trf({0.8, 0.6, 0}, {-0.6, 0.8, 0}, {0, 0, 1}, {}));
    OwnerArr<CurveLoop> loops;
    loops.append(polygon({{200, 100, 0}, {204, 100, 0}, {204, 102, 0}, {200, 102, 0}}, 1));
    extrudeLoops(&desk, loops, {0, 0, 1}, 0, 2.5);
    const auto intersect = [&](bool forceKernel) {
        Geometry common(desk);
        BooleanOptions options;
        options.forceKernel = forceKernel;
        booleanSolidsCopySecondOperand(&common, wall, BooleanOperation::Intersection, options);
    };
    reportRatio(
        state, 0.05, [&] { intersect(false); }, [&] { intersect(true); }, 20);
}
BENCHMARK(separateSolidsAgainstKernel)->Iterations(3);

void openingsTogether(benchmark::State& state) {
    LocalGeomGenerator generator;
    const Geometry wall = makeWall(&generator);
    std::vector<SecondOperand> openings;
    OwnerArr<CurveLoop> outlines;
    for (int i = 0; i < 8; ++i) {
        const double x = 2 + 3.5 * i;
        outlines.append(polygon({{x, 0, 3}, {x + 2, 0, 3}, {x + 2, 0, 7}, {x, 0, 7}}, 50));
        // The outlines stay owned by their array, which must therefore live until the cuts are
        // done. Positions and indices repeat those of cutOpening(), so that both sides make the
        // same openings.
        openings.push_back({.outline = outlines[i], .direction = {0, 1, 0}, .index = i});
    }
    // The kernel is forced on both sides. Otherwise the single cuts could take the faster way that
    // openingAgainstKernel() measures, and the ratio would no longer show what cutting together
    // saves.
    BooleanOptions options;
    options.forceKernel = true;
    auto cut = [&](auto&& change) {
        Geometry copy(wall);
        copy.setGenerator(&generator);
        change(&copy);
    };
    reportRatio(
        state, 0.7,
        [&] {
            cut([&](Geometry* copy) {
                booleanSolidsCopySecondOperands(copy, &openings, BooleanOperation::Difference, options);
            });
        },
        [&] {
            cut([&](Geometry* copy) {
                for (int i = 0; i < 8; ++i)
                    cutOpening(copy, i, true);
            });
        },
        1);
}
BENCHMARK(openingsTogether)->Iterations(1);

// Cuts a row of round holes. Every second one can be square, which alone wouldn't need the kernel.
void perforate(int count, bool isMixed) {
    LocalGeomGenerator generator, generatorOfHoles;
    Geometry wall = makeWall(&generator);
    OwnerArr<Geometry> solids;
    std::vector<SecondOperand> holes;
    for (int i = 0; i < count; ++i) {
        const double x = 1 + i;
        OwnerArr<CurveLoop> outline;
        if (isMixed && i % 2) {
            // Fills the same 0.6 x 0.6 as a round hole would. The corners run so that the normal
            // points along +y, like the axis of the circle and the direction of the extrusion.
            outline.append(polygon({{x, 0, 5}, {x, 0, 5.6}, {x + 0.6, 0, 5.6}, {x + 0.6, 0, 5}}, 50));
        } else {
            outline.append(Owner<CurveLoop>(new CurveLoop));
            outline[0]->append(GArc::circle({x + 0.3, 0, 5.3}, {0, 1, 0}, 0.3).copy());
        }
        solids.append(Owner<Geometry>(new Geometry));
        solids[i]->setGenerator(&generatorOfHoles);
        // From -1 to 2, past both sides of the wall at 0 and 0.5, so that no end face of a hole
        // lies in a face of the wall.
        extrudeLoops(solids[i], outline, {0, 1, 0}, -1, 2);
        holes.push_back({.solid = solids[i], .index = i});
    }
    booleanSolidsCopySecondOperands(&wall, &holes, BooleanOperation::Difference);
    benchmark::DoNotOptimize(wall.getNumFaces());
}

// Four times the holes may take eight times as long: more than in proportion, but half of the 16
// that quadratic growth would give.
void manyRoundHoles(benchmark::State& state) {
    reportRatio(
        state, 8, [] { perforate(200, false); }, [] { perforate(50, false); }, 1);
}
BENCHMARK(manyRoundHoles)->Iterations(1);

void roundAndSquareHoles(benchmark::State& state) {
    reportRatio(
        state, 4, [] { perforate(60, true); }, [] { perforate(60, false); }, 1);
}
BENCHMARK(roundAndSquareHoles)->Iterations(1);

void prismAgainstKernel(benchmark::State& state) {
    LocalGeomGenerator generator;
    reportRatio(
        state, 0.2, [&] { benchmark::DoNotOptimize(makeWall(&generator)); },
        [] {
            BRepBuilderAPI_MakePolygon wire;
            // The start points are enough because the profile consists of lines; an arc would
            // become a chord here.
            for (const GCurve* curve : *wallProfile()[0]) {
                const XYZ start = curve->getEnd(0);
                wire.Add(gp_Pnt(start.x, start.y, start.z));
            }
            // Adds the edge from the last point to the first, without which the wire wouldn't
            // bound a face.
            wire.Close();
            benchmark::DoNotOptimize(
                BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(wire.Wire(), true).Face(), gp_Vec(0, 0, 10)).Shape());
        });
}
BENCHMARK(prismAgainstKernel)->Iterations(3);

void openingAfterAHundred(benchmark::State& state) {
    LocalGeomGenerator generator;
    const Geometry empty = makeWall(&generator);
    Geometry full(empty);
    full.setGenerator(&generator);
    for (int i = 0; i < 100; ++i)
        cutOpening(&full, i);
    auto time = [&](const Geometry& wall) {  // only the cut, without copying
        double least = 1e30;
        for (int i = 0; i < 30; ++i) {
            Geometry copy(wall);
            copy.setGenerator(&generator);
            const auto start = std::chrono::steady_clock::now();
            // Number 105 starts at 369.5, beyond the hundred openings, which end at 350.5, so the
            // place is free in both walls.
            cutOpening(&copy, 105);
            // Interruptions only add time, so the least of the 30 runs is the closest to the cut
            // itself.
            least = std::min(
                least, std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count());
        }
        return least;
    };
    double ratio = 1e30;
    for (auto _ : state)
        ratio = std::min(ratio, time(full) / time(empty));
    reportMeasured(state, 5, ratio);
}
BENCHMARK(openingAfterAHundred)->Iterations(3);

// From a history to the id, back to the history, and from there to the node.
struct ManyNodes {
    LocalGeomGenerator generator;
    GGroup nodes;
    explicit ManyNodes(int count) : count(count) {
        for (int i = 0; i < count; ++i) {
            Owner<GNode> node(new GPoint);
            generator.updateForFace(node.get(), FaceHist(5, i, 0));
            nodes.attachSubNode(std::move(node));
        }
        // Comes after the last node is attached and before findOne() asks the table for one.
        generator.getGeomTable().findNodes({&nodes});
    }
    void findOne() {
        // Jumps around instead of going through neighbours. 7919 shares no factor with 1000 or
        // 100000, so all nodes get their turn before one repeats: with 1000 nodes, 919, 838, 757
        // and so on.
        next = (next + 7919) % count;
        FaceHist history;
        const int id = generator.getFaceId(FaceHist(5, next, 0));
        benchmark::DoNotOptimize(generator.getFaceHistForId(id, &history));
        benchmark::DoNotOptimize(generator.getGeomTable().getNode(id));
    }
    int count, next = 0;
};

void findIdsAmongManyFaces(benchmark::State& state) {
    ManyNodes few(1000), many(100000);
    reportRatio(
        state, 3, [&] { many.findOne(); }, [&] { few.findOne(); }, 20000);
}
BENCHMARK(findIdsAmongManyFaces)->Iterations(3);

void placeALargeType(benchmark::State& state) {
    static GRep s_large, s_small;
    // Static, so that the function given to setFindGRep() can use it without a capture. It is set
    // anew before each instance is drawn.
    static const GRep* kDrawn = nullptr;
    for (auto [grep, count] : {std::pair<GRep*, int>{&s_small, 2}, {&s_large, 1700}}) {
        // The statics outlast a call of the benchmark, so a second call would otherwise add its
        // walls to the first ones.
        grep->clear();
        Owner<Geometry> solid(new Geometry);
        for (int i = 0; i < count; ++i)
            solid->acquireGeometry(Owner<Geometry>(new Geometry(makeWall(nullptr))));
        grep->attachSubNode(std::move(solid));
        grep->keepBBox();  // as at the end of a regeneration
    }
    const GInstance::FindGRep former =
        GInstance::setFindGRep([](const ADocument*, ElementId, const DBView*) { return kDrawn; });
    auto place = [](const GRep* type) {
        return [type] {
            kDrawn = type;
            GRep grep;
            grep.attachSubNode(Owner<GNode>(new GInstance(InstanceInfo(nullptr, ElementId(1)))));
            Arr<const Geometry*> solids;
            parseForGeometry(&grep, GFilterTestData(), &solids);
            Outline extent;
            benchmark::DoNotOptimize(grep.getBBox(&extent));
            benchmark::DoNotOptimize(solids.size());
        };
    };
    // The large type has 850 times as many walls but may take at most half as long again, so the
    // time can't be in proportion to them.
    reportRatio(state, 1.5, place(&s_large), place(&s_small));
    GInstance::setFindGRep(former);
}
BENCHMARK(placeALargeType)->Iterations(3);
}  // namespace
