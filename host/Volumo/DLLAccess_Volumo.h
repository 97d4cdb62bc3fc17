// The interface to massing for other modules. The most recently created object is active; when it is destroyed, the
// previous one takes over.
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

    // Additional data of a mass instance; the caller owns it. May be null.
    virtual FamInstUserData* createMassUserData(Element* /*instance*/) { return nullptr; }
    virtual bool isMassUserData(const FamInstUserData*) const { return false; }
    virtual void updateForMassCategoryChange(ADocument*, Element* /*instance*/) {}

private:
    static DLLAccess_Volumo* s_pInstance;
    DLLAccess_Volumo* m_previous;
};
