// Speed targets for in-place families: opening one must not search the whole building, and copying one must not visit
// its members repeatedly.
#include "Authoring/InPlaceEditing.h"
#include "Copying/InPlaceMembers.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/StyleSettings.h"
#include "bench/Ratio.h"

namespace {

template <class Work>
void change(ADocument* doc, Work work) {
    Transaction transaction({}, doc, "bench");
    work();
    transaction.commit();
}

// A project with an in-place family of 20 members.
struct Building {
    ADocument doc;
    ElementId counter;

    explicit Building(int numOthers) {
        change(&doc, [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            for (int i = 0; i < numOthers; ++i)
                doc.addElement(new MaterialElem(&doc, AString::format("Stone %d", i)));
        });
        auto* module = DLLAccess_Tarnhold::getInstance();
        change(&doc, [&] {
            module->beginNewInPlaceFamily(&doc, OST_Casework, "Counter");
            Drawing drawing(&doc);
            const SketchPlane* ground = drawing.addSketchPlane(drawing.addLevel(0));
            for (int i = 0; i < 3; ++i) {
                const double x = 2.0 * i;
                ExtrusionElem::create(
                    &doc, drawing.addSketch(ground, {{x, 0, 0}, {x + 1, 0, 0}, {x + 1, 1, 0}, {x, 1, 0}}), 0, 1);
            }
        });
        module->finishInPlaceFamily(&doc, &counter);
    }
    void openAndFinish() {
        change(&doc, [&] { beginEditingFamilyInPlace(&doc, doc.getElementAs<FamilyInstance>(counter)); });
        DLLAccess_Tarnhold::getInstance()->finishInPlaceFamily(&doc, nullptr);
    }
};

void OpenAndFinishInPlace(benchmark::State& state) {
    Building small(1000), large(100000);
    reportRatio(
        state, 1.2, [&] { large.openAndFinish(); }, [&] { small.openAndFinish(); }, 1);
}
BENCHMARK(OpenAndFinishInPlace)->Iterations(1);

// Each member depends on the next one, and the last on an element outside the family.
struct Chain {
    ADocument doc;
    Family* family = nullptr;

    explicit Chain(int numMembers) {
        change(&doc, [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            DLLAccess_Tarnhold::getInstance()->beginNewInPlaceFamily(&doc, OST_Casework, "Chain");
            family = getOwnerFamily(&doc);
            const ElementId first = doc.reserveSequentialIds(numMembers + 1);
            for (int i = numMembers - 1; i >= 0; --i) {
                auto* link = new MaterialElem(&doc, AString::format("Link %d", i));
                link->setUnplacedOwnerId_(ElementId(first.getInt() + i + 1));
                doc.addElement_impl(link, ElementId(first.getInt() + i));
                addNewElementToFamily(&doc, family, link->getId());
            }
        });
    }
    void ask() const {
        kvo::Set<ElementId> ids;
        addInplaceFamilyMembersToCopy(*family, &ids, {}, true, true);
    }
};

// The data of the small chain fits into the L1 cache, which is why the limit is above 10.
void WhatTravelsWithAnInPlaceFamily(benchmark::State& state) {
    Chain small(100), large(1000);
    reportRatio(
        state, 15, [&] { large.ask(); }, [&] { small.ask(); }, 10);
}
BENCHMARK(WhatTravelsWithAnInPlaceFamily)->Iterations(1);

}  // namespace
