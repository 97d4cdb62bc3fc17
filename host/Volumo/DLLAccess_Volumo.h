// Massing, as other modules reach it. The newest object counts; when it goes, the one before it comes back.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;
class DBView;
class Element;
class FamInstUserData;

class DLLAccess_Volumo {
public:
    DLLAccess_Volumo() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Volumo() { s_pInstance = m_previous; }
    DLLAccess_Volumo(const DLLAccess_Volumo&) = delete;
    static DLLAccess_Volumo& getInstance() { return *s_pInstance; }

    virtual bool isMassInstance(const Element*) const { return false; }
    virtual bool isEnergyAnalysisElement(const Element*) const { return false; }
    virtual bool ownsElement(const ADocument*, ElementId) const { return false; }
    virtual bool doesViewShowMasses(const DBView*) const { return false; }

    // What masses add to their instances; the caller's, may be null.
    virtual FamInstUserData* createMassUserData(Element* /*instance*/) { return nullptr; }
    virtual bool isMassUserData(const FamInstUserData*) const { return false; }
    virtual void updateForMassCategoryChange(ADocument*, Element* /*instance*/) {}

private:
    static DLLAccess_Volumo* s_pInstance;
    DLLAccess_Volumo* m_previous;
};
