// What the host needs from the family module about giving loaded families documents of their own.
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

    // Brings into each family what belongs to it and is outside, and names the families for which that is not
    // enough.
    virtual void fixMemberRefs(ADocument* doc) = 0;
    virtual Err sortFamiliesByDependency(ADocument* doc) = 0;
    virtual Err separateAllLoadedFamilies(ADocument* doc, bool rebarShapesOnly) = 0;
    virtual void dumpFamilyStructure(ADocument* doc) = 0;
    virtual bool updateFamilyMgrAfterSeparation(ADocument* doc) = 0;
    virtual bool postCorruptFamilyFailure(ADocument* doc, const kvo::Set<ElementId>& familyIds,
                                          const AString& text) = 0;

private:
    static DLLAccess_SeparateAllLoadedFamilies* s_pInstance;
    DLLAccess_SeparateAllLoadedFamilies* m_previous;  // comes back when this one goes
};
