// The family module's interface for moving the content of loaded families into separate documents.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;

class DLLAccess_SeparateAllLoadedFamilies {
public:
    DLLAccess_SeparateAllLoadedFamilies() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_SeparateAllLoadedFamilies();
    DLLAccess_SeparateAllLoadedFamilies(const DLLAccess_SeparateAllLoadedFamilies&) = delete;
    static DLLAccess_SeparateAllLoadedFamilies* getInstance() { return s_pInstance; }

    // Moves elements that belong to a family but are outside it into the family, and reports the families that are
    // still incomplete.
    virtual void fixMemberRefs(ADocument* doc) = 0;
    virtual Err sortFamiliesByDependency(ADocument* doc) = 0;
    virtual Err separateAllLoadedFamilies(ADocument* doc, bool rebarShapesOnly) = 0;
    virtual void dumpFamilyStructure(ADocument* doc) = 0;
    virtual bool updateFamilyMgrAfterSeparation(ADocument* doc) = 0;
    virtual bool postCorruptFamilyFailure(ADocument* doc, const kvo::Set<ElementId>& familyIds,
                                          const AString& text) = 0;

private:
    static DLLAccess_SeparateAllLoadedFamilies* s_pInstance;
    DLLAccess_SeparateAllLoadedFamilies* m_previous;  // restored by the destructor
};
