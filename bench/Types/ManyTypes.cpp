// With ten times as many types in a family, every operation takes about ten times as long. The family is saved for undo
// at each change, and this must not copy all rows.
#include "Checks/FamilyValidationRulesMgr.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Views/StyleSettings.h"
#include "bench/Change.h"
#include "bench/Ratio.h"
#include "tests/support/BareFamily.h"

#include <cstdlib>

namespace {

// A board with a type for each length.
struct Catalogue {
    ADocument doc;
    FamilyBase* family = nullptr;
    ElementId length, price;
    int numTypes;

    // Takes three changes: the family can be fetched only after the first, and the parameters must
    // be there before types give them values.
    explicit Catalogue(int count) : numTypes(count) {
        change(&doc, [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            startBareFamily(&doc);
        });
        family = doc.getOwnerFamilyBase();
        change(&doc, [&] {
            Drawing drawing(&doc);
            length = drawing.addParameter("Length", 2);
            price = drawing.addParameter("Price", 1);
            const RefPlane *left = drawing.addPlane(0, 0), *right = drawing.addPlane(0, 2);
            drawing.addDimension(left, right, {1, 0, 0})->setSegParamId(drawing.evaluator, 0, length);
            ExtrusionElem::create(&doc,
                                  drawing.addSketch(drawing.addSketchPlane(drawing.addLevel(0)),
                                                    {{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}}),
                                  0, 1);
        });
        change(&doc, [&] { addTypes(); });
    }
    // Type i is 2 + 0.01 * i long and named after 100 + i, so a thousand types end at "1099 mm"
    // and 11.99. Names don't repeat within a call.
    void addTypes() {
        for (int i = 0; i < numTypes; ++i)
            if (Drawing(&doc).addType(AString::format("%d mm", 100 + i), {{length, 2 + 0.01 * i}}))
                std::abort();
    }
    // Takes away the first row each time and keeps the last one, so the family isn't left without
    // a type.
    void removeTypes() {
        while (family->getFamilyTypeTable()->size() > 1)
            if (family->removeType(0))
                std::abort();
    }
    // setValue() writes to the current type, so each type is made current first. Prices start at
    // 3, so each differs from the initial 1 and is a real change.
    void setPrices() {
        for (int i = 0; i < numTypes; ++i)
            if (family->setCurrentType(i) || family->setValue(price, 3.0 + i))
                std::abort();
    }
    template <class Work>
    void tryOut(Work&& work) {
        // Rolling back leaves the catalogue as full as before, and its cost is part of the
        // measured time.
        Transaction transaction({}, &doc, AString("Try"));
        work();
        transaction.rollBack();
    }
};

template <class Work>
void compare(benchmark::State& state, Work&& work) {
    // Both sides handle a thousand types in all, so linear work gives a ratio near 1. Quadratic
    // work would cost 1000 * 1000 against 10 * 100 * 100, a ratio of 10.
    Catalogue many(1000);
    const Ten<Catalogue> few(100);
    reportRatio(
        state, kLimitAgainstTen, [&] { work(many); }, [&] { few.each(work); }, 1);
}

void AddTypes(benchmark::State& state) {
    compare(state, [](Catalogue& catalogue) {
        catalogue.tryOut([&] {
            // The constructor has already added types with these names, so they must go before
            // addTypes() can add them again.
            catalogue.family->getFamilyTypeTableForWrite()->clear();
            catalogue.addTypes();
        });
    });
}
BENCHMARK(AddTypes)->Iterations(1);

void RemoveTypes(benchmark::State& state) {
    compare(state, [](Catalogue& catalogue) { catalogue.tryOut([&] { catalogue.removeTypes(); }); });
}
BENCHMARK(RemoveTypes)->Iterations(1);

void SetValueOfEachType(benchmark::State& state) {
    compare(state, [](Catalogue& catalogue) { catalogue.tryOut([&] { catalogue.setPrices(); }); });
}
BENCHMARK(SetValueOfEachType)->Iterations(1);

void CheckTypes(benchmark::State& state) {
    compare(state, [](Catalogue& catalogue) { getFamilyValidationRulesMgr().validate(&catalogue.doc, false); });
}
BENCHMARK(CheckTypes)->Iterations(1);

}  // namespace
