// Speed targets for a family with many boxes: the time for a change depends on what follows it, not on the rest of the
// family.
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "bench/Change.h"
#include "bench/FixedWork.h"

#include <unistd.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

namespace {

// Measures changes to a family document whose geometry partly follows a width parameter. The base
// creates the document and the parameter with the value 1, and the derived types draw boxes or
// planes in their constructors. Their stretch methods switch between two widths and abort if the
// geometry hasn't followed, so a change without effect can't pass as a fast one. Most benchmarks
// compare a large with a small family, while the others check one family against a fixed limit for
// time or file size.
struct FamilySheet {
    ADocument doc;
    Drawing drawing{&doc};
    ElementId width;

    FamilySheet() {
        doc.getTransactions().setMaxHistoryMemory(0);  // otherwise each round would mainly measure memory allocation
        change([&] {
            DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, AString(), OST_Furniture);
            width = drawing.addParameter("Width", 1);
        });
    }
    // Hides the function of the same name from bench/Change.h, so the call inside needs the
    // leading colons to reach it.
    template <class Work>
    void change(const Work& work) {
        ::change(&doc, work);
    }
    void setWidth(double value) {
        change([&] {
            // A result other than zero means that the value was refused. The check is inside the
            // change, before the commit.
            if (doc.getOwnerFamilyBase()->setValue(width, value))
                std::abort();
        });
    }
};

// Some boxes end at a plane driven by the width, the others at a fixed plane.
struct Boxes : FamilySheet {
    SketchPlane* ground = nullptr;
    RefPlane* left = nullptr;
    // Both planes start at x = 1. The first is driven by the width, the second stays where it is.
    RefPlane* ends[2] = {};
    // Null if no box is driven. In that case stretch must not be called, because it measures the
    // volume of this one.
    const ExtrusionElem* lastDriven = nullptr;
    int numBoxes = 0;

    Boxes(int numDriven, int numOthers) {
        change([&] {
            ground = drawing.addSketchPlane(drawing.addLevel(0));
            left = drawing.addPlane(0, 0);
            for (RefPlane*& end : ends)
                end = drawing.addPlane(0, 1);
            drawing.addDimension(left, ends[0], {1, 0, 0})->setSegParamId(drawing.evaluator, 0, width);
            for (int i = 0; i < numDriven; ++i)
                lastDriven = addBox(0);
            for (int i = 0; i < numOthers; ++i)
                addBox(1);
        });
    }
    const ExtrusionElem* addBox(int end) {
        // Uses the count before it is raised, so each box gets a strip of its own: the first lies
        // between y = 0 and 1, the fourth between 6 and 7.
        const double y = 2 * numBoxes++;
        VarSketch* outline = drawing.addSketch(ground, {{0, y, 0}, {1, y, 0}, {1, y + 1, 0}, {0, y + 1, 0}});
        // Curve 3 closes the outline along x = 0, and curve 1 is the opposite side at x = 1.
        // Locking them to the two planes makes the box as wide as the planes are apart.
        drawing.addDimension(left, outline->getCurveElem(3), {1, 0, 0}, outline, true);
        drawing.addDimension(ends[end], outline->getCurveElem(1), {1, 0, 0}, outline, true);
        return ExtrusionElem::create(&doc, outline, 0, 1);
    }
    // The box stays in the document, so the family grows by one with each call.
    void drawOne() {
        change([&] { addBox(1); });
    }
    void stretch() {
        m_isLong = !m_isLong;
        setWidth(m_isLong ? 2 : 1);
        // The box is 1 deep and 1 high, so its volume equals the width. It is read after the
        // commit, when the box must have followed.
        if (std::abs(Drawing::volumeOf(lastDriven) - (m_isLong ? 2 : 1)) > 1e-9)
            std::abort();
    }

private:
    // Matches the initial width of 1. Otherwise the first call of stretch would set the value that
    // is already there.
    bool m_isLong = false;
};

// The limit allows for the family visiting each of its members.
void DrawOneMoreBoxAmongMany(benchmark::State& state) {
    // Ten times the boxes may take up to six times as long.
    Boxes many(0, 500), few(0, 50);
    reportRatio(
        state, 6, [&] { many.drawOne(); }, [&] { few.drawOne(); }, 1);
}
BENCHMARK(DrawOneMoreBoxAmongMany)->Iterations(1);

// Here too, the family visits each of its members.
void DriveSomeOfManyBoxes(benchmark::State& state) {
    // In both families 50 boxes follow the width. The 450 others should hardly matter, although
    // they make the family ten times as large.
    Boxes many(50, 450), few(50, 0);
    reportRatio(
        state, 1.8, [&] { many.stretch(); }, [&] { few.stretch(); }, 1);
}
BENCHMARK(DriveSomeOfManyBoxes)->Iterations(1);

void DriveFiftyBoxes(benchmark::State& state) {
    Boxes boxes(50, 450);
    reportStep(state, 12, [&] { boxes.stretch(); });
}
BENCHMARK(DriveFiftyBoxes)->Iterations(1);

// The size of a family file in MB.
void StoreManyBoxes(benchmark::State& state) {
    Boxes boxes(0, 500);
    // The process id keeps runs at the same time from writing to the same file.
    const std::filesystem::path path = std::filesystem::temp_directory_path() / ("boxes-" + std::to_string(getpid()));
    for (auto _ : state)
        if (DocumentFile::saveAs(&boxes.doc, path.c_str()))
            std::abort();
    // Must come before the file is removed. The limit corresponds to 650000 bytes.
    reportMeasured(state, 0.65, std::filesystem::file_size(path) / 1e6);
    std::filesystem::remove(path);
}
BENCHMARK(StoreManyBoxes)->Iterations(1);

// Equally spaced planes between two that are driven by the width.
struct EqualGaps : FamilySheet {
    const RefPlane* second = nullptr;
    int numGaps;

    // The planes stand at x = 0 to count, one more than there are gaps. The count must be at least
    // 1, because the second plane is kept for the check.
    explicit EqualGaps(int count) : numGaps(count) {
        change([&] {
            std::vector<const RefPlane*> planes;
            Arr<GeomRef> refs;
            for (int i = 0; i <= numGaps; ++i) {
                planes.push_back(drawing.addPlane(0, i));
                refs.append(Drawing::refTo(planes.back()));
            }
            second = planes[1];
            // One constraint over all the planes keeps the gaps equal, and the dimension below
            // ties the distance between the outer two to the width. The planes between them can
            // then only follow.
            LinearConstraint::create(&doc, refs, {1, 0, 0}, {0, 0, 1})->setSegsEqual(true);
            drawing.addDimension(planes.front(), planes.back(), {1, 0, 0})->setSegParamId(drawing.evaluator, 0, width);
        });
    }
    void stretch() {
        m_isLong = !m_isLong;
        const double gap = m_isLong ? 2 : 1;
        // With 100 gaps of 2, the width becomes 200 and the second plane must be at x = 2.
        setWidth(gap * numGaps);
        if (std::abs(second->getOrigin().x - gap) > 1e-6)
            std::abort();
    }

private:
    bool m_isLong = false;
};

void SpaceManyPlanesEqually(benchmark::State& state) {
    // Ten times the gaps with a limit of 15 allows one and a half times the cost per gap.
    EqualGaps many(1000), few(100);
    reportRatio(
        state, 15, [&] { many.stretch(); }, [&] { few.stretch(); }, 1);
}
BENCHMARK(SpaceManyPlanesEqually)->Iterations(1);

}  // namespace
