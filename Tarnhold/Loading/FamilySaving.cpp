// The object through which the host loads and saves families.
#define A_SOURCE "Elem\\FamilyUI"
#include "Loading/FamilySaving.h"

#include "Family/Family.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Journal.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/SeparatedFamilies.h"

namespace DebugModes {
DebugMode FamSepTimersOn("FamSepTimersOn", 5, "Turn on family separation timers.");
}

namespace {
DLLAccess_FamilySaveUtilImpl s_familySaveUtil;
}

Err DLLAccess_FamilySaveUtilImpl::loadFamilyIntoDocument(ADocument*, ADocument*, const AString*, const AString*,
                                                         ElementId*, LoadFamAuxData*, bool) {
    reportNotBuilt("DLLAccess_FamilySaveUtilImpl::loadFamilyIntoDocument");
    return Err_NotImplemented;
}

Err DLLAccess_FamilySaveUtilImpl::saveFamilyToNewDoc(const ADocument* source, ADocument* target, ElementId familyId,
                                                     ElementId previewViewId, ElementId dumpTypeId,
                                                     kvo::Map<ElementId, ElementId>* idMap, bool fullDocument) {
    const BlockTimerToJournal timer("saveFamilyToNewDoc( " + getFamDbgStr(source, familyId, false) + " ) ",
                                    DebugModes::FamSepTimersOn);
    return ::saveFamilyToNewDoc(source, target, familyId, previewViewId, dumpTypeId, idMap, fullDocument);
}

Err DLLAccess_FamilySaveUtilImpl::copyFamilyIntoDocument(ADocument* source, FamilyBase* family, ADocument* target,
                                                         const kvo::Map<ElementId, ElementId>& idMap) {
    return ::copyFamilyIntoDocument(source, asKindOf<Family>(family), target, &idMap);
}
