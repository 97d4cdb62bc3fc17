// The object that the host uses to load and save families.
#include "Loading/FamilySaving.h"

#include "Family/Family.h"
#include "Loading/FamilyLoad.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ExtensibleStorage.h"
#include "TovelDB/Families/SeparatedFamilies.h"

namespace {
// Forwards the host's calls for loading, saving and copying families to the free functions of the
// same names. Each method first carries over the blocks flags of the extensible storage schemas,
// from the document that supplies the data to the one that receives it. The object has no fields
// of its own, so the calls share no state through it.
DLLAccess_FamilySaveUtilImpl s_familySaveUtil;
}

Err DLLAccess_FamilySaveUtilImpl::loadFamilyIntoDocument(ADocument* host, ADocument* familyDoc, const AString* name,
                                                         const AString* path, ElementId* newFamilyId,
                                                         LoadFamAuxData* data, bool import) {
    // The family document supplies the data here, so it comes first, although the host leads the
    // parameter list.
    ESSchemaStorage::propagateBlocksFlags(familyDoc, host);
    // The leading :: is needed, because the plain name would find this method again and recurse
    // without end.
    return ::loadFamilyIntoDocument(host, familyDoc, name, path, newFamilyId, data, import);
}

Err DLLAccess_FamilySaveUtilImpl::saveFamilyToNewDoc(const ADocument* source, ADocument* target, ElementId familyId,
                                                     ElementId previewViewId, ElementId dumpTypeId,
                                                     kvo::Map<ElementId, ElementId>* idMap, bool fullDocument) {
    const BlockTimerToJournal timer("saveFamilyToNewDoc( " + getFamDbgStr(source, familyId, false) + " ) ",
                                    DebugModes::FamSepTimersOn);
    ESSchemaStorage::propagateBlocksFlags(source, target);
    return ::saveFamilyToNewDoc(source, target, familyId, previewViewId, dumpTypeId, idMap, fullDocument);
}

Err DLLAccess_FamilySaveUtilImpl::copyFamilyIntoDocument(ADocument* source, FamilyBase* family, ADocument* target,
                                                         const kvo::Map<ElementId, ElementId>& idMap) {
    ESSchemaStorage::propagateBlocksFlags(source, target);
    // If the family isn't a Family, asKindOf gives null, and the function answers with
    // Err_Failure.
    return ::copyFamilyIntoDocument(source, asKindOf<Family>(family), target, &idMap);
}
