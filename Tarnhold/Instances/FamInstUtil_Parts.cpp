// Changes an instance together with all its parts.
#define A_SOURCE "Elem\\FamInstUtil"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElementTracking.h"

namespace {

// Starts with the last part, so that containers are processed after their content. Skips the instance itself.
template <class Work>
void forEachPart(const FamilyInstance& instance, const ADocument* doc, Work work) {
    Arr<ElementId> ids;
    // Without a valid id no parts are collected, and just the instance itself is changed by the
    // caller.
    if (instance.getId().isValid())
        instance.addAllInstances(&ids, nullptr);
    for (int i = ids.size() - 1; i >= 0; --i) {
        // A part that can't be found is reported and skipped; the remaining parts are still
        // processed.
        auto* part = doc->getElementAs<FamilyInstance>(ids[i]);
        if (!part)
            A_WARN("Sub-instance is gone");
        else if (part != &instance)
            work(part);
    }
}

void makePermanent(ADocument* doc, FamilyInstance* instance) {
    instance->makePermanent(doc);
    if (AnalyticalModel* model = instance->getAnalyticalModelForWrite())
        model->makePermanent(doc);
}

void setFamInstDummyFlag(ADocument* doc, FamilyInstance* instance, bool dummy) {
    // Ends before the tracking is told, so setting the same flag again isn't reported as a change.
    if (instance->isDummy() == dummy)
        return;
    instance->setDummy(dummy);
    // The tracking knows elements by id, so a transient instance without a valid id isn't
    // reported. A transient one that has an id is.
    if (doc && (!instance->isTransient() || instance->getId().isValid()))
        ElementTracking::getOrCreate(doc)->onElementChangeCategory(instance->getId());
}

}  // namespace

void FamInstUtil::makeFamInstPermanent(ADocument* doc, FamilyInstance* instance) {
    if (!instance || !doc) {
        A_WARN("Invalid arguments to makeFamInstPermanent()");
        return;
    }
    // The instance comes first, then its parts from last to first.
    makePermanent(doc, instance);
    forEachPart(*instance, doc, [doc](FamilyInstance* part) { makePermanent(doc, part); });
}

void FamInstUtil::makeFamInstDummy(ADocument* doc, FamilyInstance* instance, bool dummy) {
    if (!instance) {
        A_WARN("Invalid arguments to makeFamInstDummy()");
        return;
    }
    setFamInstDummyFlag(doc, instance, dummy);
    // `doc` may be null here, unlike in makeFamInstPermanent(), so the parts are looked up in the
    // instance's own document. `doc` itself merely decides whether the tracking is told.
    forEachPart(*instance, instance->getDocument(),
                [&](FamilyInstance* part) { setFamInstDummyFlag(doc, part, dummy); });
}
