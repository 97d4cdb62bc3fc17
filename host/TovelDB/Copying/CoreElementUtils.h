// Operations on all core elements of a document. While coreElemsON is off, there are none: maps stay empty and checks
// succeed.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"

class ADocument;

struct CoreElementUtils {
    // Maps ids of the family document to ids of the host. `ownedCores` maps host elements to the family that owns them.
    static kvo::Map<ElementId, ElementId> mergeUnifyCoreElements(ADocument* host, ADocument* familyDoc, bool,
                                                                 const kvo::Map<ElementId, ElementId>* map,
                                                                 const kvo::Set<ElementId>* ids,
                                                                 kvo::Map<ElementId, ElementId>* ownedCores);
    static kvo::Set<ElementId> collectParentCoreIds(const ADocument* coreDoc, const ADocument* contentDoc);
    static void copyOverCoreElems(const ADocument* source, ADocument* destination, ElementId familyId,
                                  kvo::Map<ElementId, ElementId>* map, const kvo::Set<ElementId>& ids);
    static void replicateReferencedFamilyOwnedCores(ADocument* project, ADocument* contentDoc,
                                                    kvo::Map<ElementId, ElementId>* coreMap,
                                                    kvo::Map<ElementId, ElementId>* map);
    static bool checkCoreConsistency(const ADocument* doc);
    static bool checkCoreElemClosureAllDocs(const ADocument* doc, bool);
    static bool validateCommonIdSpace(const ADocument* doc);

    // An empty document, one per process, that parked elements refer to.
    static ADocument* getNeutralDocumentPointer_();
};
