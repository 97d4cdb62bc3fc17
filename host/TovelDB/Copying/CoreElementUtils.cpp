/*
 * Gives the answers that hold while there are no core elements: returned maps and sets are empty,
 * maps passed in are left as they are, and the checks return true for any argument, even null. The
 * one function with state hands out a single document, which it creates on the first call.
 */
#include "TovelDB/Copying/CoreElementUtils.h"

#include "TovelDB/Document/ADocument.h"

kvo::Map<ElementId, ElementId> CoreElementUtils::mergeUnifyCoreElements(ADocument*, ADocument*, bool,
                                                                        const kvo::Map<ElementId, ElementId>*,
                                                                        const kvo::Set<ElementId>*,
                                                                        kvo::Map<ElementId, ElementId>*) {
    // Empty means that no id has to be translated. The output map isn't cleared, so entries the
    // caller put there remain.
    return {};
}

kvo::Set<ElementId> CoreElementUtils::collectParentCoreIds(const ADocument*, const ADocument*) { return {}; }

void CoreElementUtils::copyOverCoreElems(const ADocument*, ADocument*, ElementId, kvo::Map<ElementId, ElementId>*,
                                         const kvo::Set<ElementId>&) {}

void CoreElementUtils::replicateReferencedFamilyOwnedCores(ADocument*, ADocument*, kvo::Map<ElementId, ElementId>*,
                                                           kvo::Map<ElementId, ElementId>*) {}

bool CoreElementUtils::checkCoreConsistency(const ADocument*) { return true; }
bool CoreElementUtils::checkCoreElemClosureAllDocs(const ADocument*, bool) { return true; }
bool CoreElementUtils::validateCommonIdSpace(const ADocument*) { return true; }

ADocument* CoreElementUtils::getNeutralDocumentPointer_() {
    static auto* doc = new ADocument;  // never deleted, because parked elements may outlive everything else
    return doc;
}
