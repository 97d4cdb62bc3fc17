// Speed targets for the content of families: the time grows no faster than the size of a sketch or the number of
// solids.
#include "bench/Ratio.h"

#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"

#include <vector>

namespace {

// Builds documents of two sizes, runs the same operation in both and reports the ratio of the
// times. Sheet prepares a document that is owned by a new family, and the structs derived from it
// add content in their constructors. Edits go through change(), which wraps them in one committed
// transaction. The two moving edits reverse their direction each time, so a document is back in
// its starting state after every second call and the repeats stay comparable.
struct Sheet {
    ADocument doc;
    Drawing drawing{&doc};
    Sheet() {
        doc.getTransactions().setMaxHistoryMemory(0);  // otherwise each round would mainly measure memory allocation
        change([&] {
            auto* family = new FamilyBase(&doc);
            doc.addElement(family);
            doc.setOwnerFamilyId(family->getId());
        });
    }
    template <class Work>
    void change(Work work) {
        Transaction transaction({}, &doc, AString("Change"));
        work();
        transaction.commit();
    }
};

// A comb of axis-parallel lines. One tooth moves up and down.
struct Comb : Sheet {
    VarSketch* sketch = nullptr;
    double way = 0.1;
    explicit Comb(int numLines) {
        std::vector<XYZ> points;
        // Each round adds one horizontal edge at height 1 or 2, and the two points after the loop
        // complete the outline below. For 100 lines, 49 rounds give 98 points, and with the last 2
        // there are 100 points and thus 100 edges.
        for (int i = 0; i < numLines / 2 - 1; ++i)
            for (int side = 0; side < 2; ++side)
                points.push_back({double(i + side), i % 2 ? 2.0 : 1.0, 0});
        points.push_back({double(numLines / 2 - 1), -1, 0});
        points.push_back({0, -1, 0});
        change([&] { sketch = drawing.addSketch(drawing.addSketchPlane(drawing.addLevel(0)), points); });
    }
    void moveTooth() {
        change([&] { Drawing::move(sketch->getCurveElem(0), {0, way, 0}); });
        way = -way;
    }
};

void SolveALargeSketch(benchmark::State& state) {
    Comb large(1000), small(100);
    // Ten times as many lines may take 15 times as long. That leaves some room above linear
    // growth, but none for quadratic growth, which would give 100.
    reportRatio(
        state, 15, [&] { large.moveTooth(); }, [&] { small.moveTooth(); }, 3);
}
BENCHMARK(SolveALargeSketch)->Iterations(1);

struct Blocks : Sheet {
    Level* level = nullptr;
    double way = 1;
    explicit Blocks(int count) {
        change([&] {
            level = drawing.addLevel(0);
            SketchPlane* plane = drawing.addSketchPlane(level);
            for (int i = 0; i < count; ++i) {
                const double x = 2 * i;
                ExtrusionElem::create(
                    &doc, drawing.addSketch(plane, {{x, 0, 0}, {x + 1, 0, 0}, {x + 1, 1, 0}, {x, 1, 0}}), 0, 1);
            }
        });
    }
    void moveLevel() {
        // All solids have their sketches on the one plane of this level, so a single move affects
        // every one.
        change([&] { Drawing::move(level, {0, 0, way}); });
        way = -way;
    }
};

void RegenerateManySolids(benchmark::State& state) {
    Blocks large(200);
    const Ten<Blocks> small(20);
    reportRatio(
        state, kLimitAgainstTen, [&] { large.moveLevel(); }, [&] { small.each(&Blocks::moveLevel); }, 3);
}
BENCHMARK(RegenerateManySolids)->Iterations(1);

// A sketch plane is looked up by the element that it is on.
struct Planes : Sheet {
    ElementId levelId;
    std::vector<Trf> frames;
    explicit Planes(int count) {
        change([&] {
            const Level* level = drawing.addLevel(0);
            levelId = level->getId();
            for (int i = 0; i < count; ++i)
                frames.push_back(level->getFrame() * Trf::translation({double(i), 0, 0}));
            // This is a second loop because push_back could move the frames while pointers to them
            // are in use.
            for (const Trf& frame : frames)
                drawing.draw(new SketchPlane(&doc, newOnDatumPlaneRef(level), ElementId(), &frame));
        });
    }
    void choose() {
        const auto* level = doc.getElementAs<Level>(levelId);
        // Has the same frame as a plane in the middle of those already drawn, index 5000 of 10000.
        // A search from either end would pass about half of them.
        Owner<SketchPlane> candidate(
            new SketchPlane(&doc, newOnDatumPlaneRef(level), ElementId(), &frames[frames.size() / 2]));
        benchmark::DoNotOptimize(chooseSketchPlane(&doc, 1, ElementId(), candidate));
    }
};

void ChooseASketchPlaneAmongMany(benchmark::State& state) {
    Planes many(10000), few(10);
    reportRatio(
        state, 1.5, [&] { many.choose(); }, [&] { few.choose(); }, 500);
}
BENCHMARK(ChooseASketchPlaneAmongMany)->Iterations(1);

}  // namespace
