// The family module's interface for loading families into documents and saving them to their own. The module registers
// its only implementation when it is loaded; without it, nothing can be loaded or saved.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class FamilyBase;
class LoadFamAuxData;

class DLLAccess_FamilySaveUtil {
public:
    DLLAccess_FamilySaveUtil() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_FamilySaveUtil();
    DLLAccess_FamilySaveUtil(const DLLAccess_FamilySaveUtil&) = delete;
    static DLLAccess_FamilySaveUtil* getInstance() { return s_pInstance; }

    virtual Err loadFamilyIntoDocument(ADocument* host, ADocument* familyDoc, const AString* name, const AString* path,
                                       ElementId* newFamilyId, LoadFamAuxData* data, bool import) = 0;
    // The target is a new, empty document. The saved family becomes its owner family.
    virtual Err saveFamilyToNewDoc(const ADocument* source, ADocument* target, ElementId familyId,
                                   ElementId previewViewId, ElementId dumpTypeId, kvo::Map<ElementId, ElementId>* idMap,
                                   bool fullDocument) = 0;
    // Called after the elements have been copied; adds everything else that a family document needs.
    virtual Err copyFamilyIntoDocument(ADocument* source, FamilyBase* family, ADocument* target,
                                       const kvo::Map<ElementId, ElementId>& idMap) = 0;

private:
    static DLLAccess_FamilySaveUtil* s_pInstance;
    DLLAccess_FamilySaveUtil* m_previous;  // restored by the destructor
};
