// Speed targets for values of placed components: changing one value takes the same time however many components there
// are, and for changes to many components the time is proportional to their number.
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "bench/Change.h"
#include "bench/Ratio.h"

#include <cmath>
#include <cstdlib>
#include <vector>

namespace {

// A floor with boxes on it, each with individual values.
struct Boxes {
    ADocument doc;
    Drawing drawing{&doc};
    Floor* floor = nullptr;
    std::vector<ElementId> params;
    // writeOne and turn use box 7, so they need a count of at least 8. readAll uses box 0 and
    // works with a single one.
    std::vector<FamilyInstance*> boxes;

    Boxes(int count, int numParams) {
        const FamilySymbol* type = nullptr;
        change([&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            auto* family = drawing.draw(new Family(&doc));
            family->setFamilyCategoryId(OST_Furniture);
            for (int i = 0; i < numParams; ++i) {
                Owner<ParamDef> definition(new ParamDefValue);
                definition->setName_(AString::format("Length %d", i));
                // Default values differ by parameter: "Length 0" is 1.0 and "Length 3" is 4.0.
                // Marking them as instance parameters lets each box hold its own.
                params.push_back(family->createParam(std::move(definition), 1.0 + i));
                family->getDefaultParamsForWrite()->setInstanceParam(params.back(), true);
            }
            {
                const FamIdSetter content(&doc, family->getId());
                ExtrusionElem::create(&doc, drawSquare(drawing.addLevel(0), 0.5), 0, 1);
            }
            type = drawing.draw(family->createSymbol());
            const ElementId layers = drawing.draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior))->getId();
            const Level* level = drawing.addLevel(0);
            // The floor has sides of 100, so 10000 boxes just fill it: the last one stands at (99,
            // 99). Boxes with sides of 0.5 at a spacing of 1 don't overlap.
            floor = Floor::create(&doc, layers, drawSquare(level, 100));
            floor->setAssocLevelId_Internal(level->getId());
        });
        // A second change, because the instances need the type and the floor from the first.
        change([&] {
            for (int i = 0; i < count; ++i) {
                XYZ at(i % 100, i / 100, 0);
                boxes.push_back(drawing.draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr,
                                                                    floor->getId(), floor->getAssocLevelId())));
            }
        });
    }
    VarSketch* drawSquare(const Level* level, double size) {
        return drawing.addSketch(drawing.addSketchPlane(level),
                                 {{0, 0, 0}, {size, 0, 0}, {size, size, 0}, {0, size, 0}});
    }
    // Hides the function of the same name inside this class. The leading :: is needed to reach
    // that function from here.
    template <class Work>
    void change(const Work& work) {
        ::change(&doc, work);
    }

    // Switches between 2 and 3, so that each run really changes the value: from the default of 1
    // it goes to 2, then 3, then 2. Reading it back makes sure that the time isn't that of a
    // refused write.
    void writeOne() {
        const double length = boxes[7]->getParameterValue(params[0])->asDouble() == 2 ? 3 : 2;
        const DoubleParameterValue value(length);
        change([&] { boxes[7]->setParameterValue(params[0], &value); });
        if (boxes[7]->getParameterValue(params[0])->asDouble() != length)
            std::abort();
    }
    // Turns the floor and its boxes by 90 degrees about the vertical axis through the floor's
    // middle, so the floor covers the same square after each run.
    void turn() {
        kvo::Set<ElementId> ids{floor->getId()};
        for (const FamilyInstance* box : boxes)
            ids.insert(box->getId());
        const XYZ before = boxes[7]->getTrf().getX();
        change([&] { rotateElements(&doc, ids, GLine({50, 50, 0}, {50, 50, 1}), M_PI / 2); });
        // After a quarter turn the old and new directions are perpendicular and their product is
        // 0, apart from rounding. A box left behind would give 1.
        if (std::abs(vecDot(boxes[7]->getTrf().getX(), before)) > 1e-9)
            std::abort();
    }
    void readAll() const {
        Arr<ElementId> ids;
        boxes[0]->publicListParams(&ids);
        // A list that is too short would make the reading look fast, so it ends the program.
        if (ids.size() < static_cast<int>(params.size()))
            std::abort();
        for (const ElementId id : ids)
            benchmark::DoNotOptimize(boxes[0]->getParameterValue(id));
    }
};

void WriteOneValue(benchmark::State& state) {
    Boxes many(10000, 1), few(100, 1);
    reportRatio(
        state, 1.2, [&] { many.writeOne(); }, [&] { few.writeOne(); }, 20);
}
BENCHMARK(WriteOneValue)->Iterations(1);

void TurnWithTheirFloor(benchmark::State& state) {
    // Both sides turn 1000 boxes in total, so time proportional to the number gives a ratio near
    // 1. Time growing with its square would give about 10.
    Boxes many(1000, 1);
    const Ten<Boxes> few(100, 1);
    reportRatio(
        state, kLimitAgainstTen, [&] { many.turn(); }, [&] { few.each(&Boxes::turn); }, 1);
}
BENCHMARK(TurnWithTheirFloor)->Iterations(1);

void ReadAllValues(benchmark::State& state) {
    // Here the number of values varies and not that of boxes. Ten times the values may take 11
    // times as long, which leaves a tenth above proportional.
    const Boxes many(1, 400), few(1, 40);
    reportRatio(
        state, 11, [&] { many.readAll(); }, [&] { few.readAll(); }, 20);
}
BENCHMARK(ReadAllValues)->Iterations(1);

}  // namespace
