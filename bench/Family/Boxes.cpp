// Speed targets of a family full of boxes: a change costs what follows it, not what else is there.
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

struct FamilySheet {
    ADocument doc;
    Drawing drawing{&doc};
    ElementId width;

    FamilySheet() {
        doc.getTransactions().setMaxHistoryMemory(0);  // new memory for each round would be what is measured
        change([&] {
            DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, AString(), OST_Furniture);
            width = drawing.addParameter("Width", 1);
        });
    }
    template <class Work>
    void change(const Work& work) {
        ::change(&doc, work);
    }
    void setWidth(double value) {
        change([&] {
            if (doc.getOwnerFamilyBase()->setValue(width, value))
                std::abort();
        });
    }
};

// Some boxes end at a plane that the width moves, the others at one that stands still.
struct Boxes : FamilySheet {
    SketchPlane* ground = nullptr;
    RefPlane* left = nullptr;
    RefPlane* ends[2] = {};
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
        const double y = 2 * numBoxes++;
        VarSketch* outline = drawing.addSketch(ground, {{0, y, 0}, {1, y, 0}, {1, y + 1, 0}, {0, y + 1, 0}});
        drawing.addDimension(left, outline->getCurveElem(3), {1, 0, 0}, outline, true);
        drawing.addDimension(ends[end], outline->getCurveElem(1), {1, 0, 0}, outline, true);
        return ExtrusionElem::create(&doc, outline, 0, 1);
    }
    void drawOne() {
        change([&] { addBox(1); });
    }
    void stretch() {
        m_isLong = !m_isLong;
        setWidth(m_isLong ? 2 : 1);
        if (std::abs(Drawing::volumeOf(lastDriven) - (m_isLong ? 2 : 1)) > 1e-9)
            std::abort();
    }

private:
    bool m_isLong = false;
};

// The family looks at each of its members: 0.65 ms in all among 500 boxes, 0.14 among 50, when it also asked each
// dimension whether it holds a plane.
void DrawOneMoreBoxAmongMany(benchmark::State& state) {
    Boxes many(0, 500), few(0, 50);
    reportRatio(
        state, 6, [&] { many.drawOne(); }, [&] { few.drawOne(); }, 1);
}
BENCHMARK(DrawOneMoreBoxAmongMany)->Iterations(1);

// Here too, which was up to 1.81 then.
void DriveSomeOfManyBoxes(benchmark::State& state) {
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

// What a family takes on disk, in MB: 10 for 500 boxes when it was text, and 0.97 when it was packed against samples
// that had more fields than its rows.
void StoreManyBoxes(benchmark::State& state) {
    Boxes boxes(0, 500);
    const std::filesystem::path path = std::filesystem::temp_directory_path() / ("boxes-" + std::to_string(getpid()));
    for (auto _ : state)
        if (DocumentFile::saveAs(&boxes.doc, path.c_str()))
            std::abort();
    reportMeasured(state, 0.65, std::filesystem::file_size(path) / 1e6);
    std::filesystem::remove(path);
}
BENCHMARK(StoreManyBoxes)->Iterations(1);

// Planes at equal distances between two that the width holds.
struct EqualGaps : FamilySheet {
    const RefPlane* second = nullptr;
    int numGaps;

    explicit EqualGaps(int count) : numGaps(count) {
        change([&] {
            std::vector<const RefPlane*> planes;
            Arr<GeomRef> refs;
            for (int i = 0; i <= numGaps; ++i) {
                planes.push_back(drawing.addPlane(0, i));
                refs.append(Drawing::refTo(planes.back()));
            }
            second = planes[1];
            LinearConstraint::create(&doc, refs, {1, 0, 0}, {0, 0, 1})->setSegsEqual(true);
            drawing.addDimension(planes.front(), planes.back(), {1, 0, 0})->setSegParamId(drawing.evaluator, 0, width);
        });
    }
    void stretch() {
        m_isLong = !m_isLong;
        const double gap = m_isLong ? 2 : 1;
        setWidth(gap * numGaps);
        if (std::abs(second->getOrigin().x - gap) > 1e-6)
            std::abort();
    }

private:
    bool m_isLong = false;
};

void SpaceManyPlanesEqually(benchmark::State& state) {
    EqualGaps many(1000), few(100);
    reportRatio(
        state, 15, [&] { many.stretch(); }, [&] { few.stretch(); }, 1);
}
BENCHMARK(SpaceManyPlanesEqually)->Iterations(1);

}  // namespace
