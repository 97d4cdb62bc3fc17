// Speed targets for family types: a type takes as long as its family requires, and much less if it can be stretched.
// The time per type doesn't depend on how many there are.
#include "CurveDrivers/FamilyCurveRef.h"
#include "Family/Family.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Loading/FamilyLoad.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "bench/Change.h"
#include "bench/Memory.h"
#include "bench/Ratio.h"
#include "tests/support/BareFamily.h"

#include <cstdlib>

namespace {

// A fence of 20 bars along a line, loaded into a project.
struct Fence {
    ADocument familyDoc, project;
    Family* family = nullptr;  // in the family's own document
    FamilySymbol* master = nullptr;

    Fence() {
        for (ADocument* doc : {&familyDoc, &project})
            change(doc, [&] { initStyleSettings(doc, UnitSystem::Metric); });
        change(&familyDoc, [&] { family = startBareFamily(&familyDoc); });
        change(&familyDoc, [&] { draw(); });
        change(&project, [&] {
            const AString name("Fence");
            loadFamilyIntoDocument(&project, &familyDoc, &name, nullptr, nullptr, nullptr, false);
        });
        // The project had no types before the load, so the first one found belongs to the fence.
        master =
            project.getElementAs<FamilySymbol>(project.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass())[0]);
        change(&project, [&] { master->activateForAPI(); });
    }
    void draw() {
        constexpr double length = 10;
        Drawing author(&familyDoc);
        family->setCurveBased(true);
        family->addUserParam(FAMILY_LINE_LENGTH_PARAM, length);
        family->getDefaultParamsForWrite()->setInstanceParam(FAMILY_LINE_LENGTH_PARAM, true);
        const SketchPlane* plane = author.addSketchPlane(author.addLevel(0));
        const CurveElem* axis = CurveElem::create(&familyDoc, Owner<GCurve>(new GLine({0, 0, 0}, {length, 0, 0})),
                                                  plane->getId(), CurveElem::Type::Reference);
        family->updateDummyRefId(axis->getId());
        family->setDummyRef(0, new FamilyCurveRef(axis->getId()));
        const RefPlane* ends[] = {author.addPlane(0, 0), author.addPlane(0, length)};
        for (double y = 0; y < 20; ++y) {
            VarSketch* bar =
                author.addSketch(plane, {{0, y, 0}, {length, y, 0}, {length, y + 0.5, 0}, {0, y + 0.5, 0}});
            // Curve i runs from point i to the next one, so curve 3 is the closing edge at x = 0
            // and curve 1 is the edge at x = length. Each is dimensioned to the plane at its own
            // end.
            author.addDimension(ends[0], bar->getCurveElem(3), {1, 0, 0}, bar, true);
            author.addDimension(ends[1], bar->getCurveElem(1), {1, 0, 0}, bar, true);
            ExtrusionElem::create(&familyDoc, bar, 0, 1);
        }
        // The parameter sets the distance between the planes, and the dimensions above carry it on
        // to both ends of each bar. This is how a type with another length gets bars of that
        // length.
        author.addDimension(ends[0], ends[1], {1, 0, 0})->setSegParamId(author.evaluator, 0, FAMILY_LINE_LENGTH_PARAM);
    }
    FamilySymbol* add(double length) {
        const GLine line({0, 0, 0}, {length, 0, 0});
        OwnerArr<FamilyRef> refs;
        refs.append(FamilySymCurveRef::create(&line, 0, 0));
        FamilyParams params;
        params.addParam(&project, FAMILY_LINE_LENGTH_PARAM, ParamStorage(length));
        return project.getElementAs<FamilySymbol>(
            master->getAppropriateSymbolId(refs, params, false, false, &project, nullptr));
    }
    // The last type is stretched, unless stretching is switched off.
    FamilySymbol* addThree() {
        FamilySymbol* last = nullptr;
        change(&project, [&] {
            for (const double length : {11, 12, 13})
                last = add(length);
        });
        // If the last type had not been stretched, StretchAType would compare two full
        // regenerations and its result would mean nothing.
        if (last->getStretchCount() != 1)
            std::abort();
        return last;
    }
    void remake(FamilySymbol* type) {
        // No parameter gets a new value here, so the type keeps its length and each round repeats
        // the same work.
        change(&project, [&] { type->markTouchedAfterParamChange(); });
    }
};

void RegenerateAType(benchmark::State& state) {
    Fence fence;
    FamilySymbol* type = fence.addThree();
    // Comes after addThree, which aborts if its last type was not stretched. It lasts to the end
    // of the function, so stretching is off for all timed remakes.
    const DebugModes::ScopedDebugMode off("FamSymStretchingOff");
    double length = 13;
    const auto changeFamily = [&] {
        // Alternates between 10 and 13: 23 - 13 = 10, then 23 - 10 = 13. The first call sets the
        // length of 10 that was drawn, but it is only a warm-up. Each later call changes the
        // value.
        length = 23 - length;
        FamilyParams params(*fence.family->getDefaultParams());
        params.setParam(FAMILY_LINE_LENGTH_PARAM, length);
        change(&fence.familyDoc,
               [&] { Family::applyParams(&fence.familyDoc, fence.family->getId(), params, nullptr, nullptr); });
    };
    reportRatio(
        state, 1.5, [&] { fence.remake(type); }, changeFamily, 3);
}
BENCHMARK(RegenerateAType)->Iterations(1);

void StretchAType(benchmark::State& state) {
    Fence fence;
    FamilySymbol* type = fence.addThree();
    const auto regenerate = [&] {
        // Ends with this function, so that the other side, which runs in turn with it, can stretch
        // again.
        const DebugModes::ScopedDebugMode off("FamSymStretchingOff");
        fence.remake(type);
    };
    reportRatio(
        state, 0.3, [&] { fence.remake(type); }, regenerate, 3);
}
BENCHMARK(StretchAType)->Iterations(1);

void MakeManyTypes(benchmark::State& state) {
    Fence many;
    const Ten<Fence> few;
    many.addThree();
    few.each(&Fence::addThree);
    const auto make = [](Fence& fence, int count) {
        change(&fence.project, [&] {
            // 1000 lengths run from 14 to 23.99 and 100 lengths from 14 to 14.99, so they differ
            // from each other and from the 11, 12 and 13 of addThree.
            for (int i = 0; i < count; ++i)
                fence.add(14 + 0.01 * i);
        });
        // Takes the new types away, so that the next round starts with the same few types again.
        // The undo is part of the measured time.
        fence.project.getTransactions().undo();
    };
    reportRatio(
        state, kLimitAgainstTen, [&] { make(many, 1000); }, [&] { few.each([&](Fence& fence) { make(fence, 100); }); },
        1);
}
BENCHMARK(MakeManyTypes)->Iterations(1);

// The memory per type with many types, compared with a few.
void MemoryOfTypes(benchmark::State& state) {
    const auto getBytesOfEach = [](int count) {
        Fence fence;
        fence.addThree();
        // Read after the first three types are made, so that what is set up just once for them
        // doesn't count.
        const size_t before = getAllocatedBytes();
        change(&fence.project, [&] {
            for (int i = 0; i < count; ++i)
                fence.add(14 + 0.01 * i);
        });
        return double(getAllocatedBytes() - before) / count;
    };
    for (auto _ : state) {
        const double few = getBytesOfEach(100);
        // Memory in use doesn't depend on how busy the machine is, so one measurement of each
        // number is enough and the limit can be tighter than for times.
        reportMeasured(state, 1.05, getBytesOfEach(1000) / few);
    }
}
BENCHMARK(MemoryOfTypes)->Iterations(1);

}  // namespace
