// Structure, as other modules reach it. The last object made answers; its end brings the one before it back.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"

class ADocument;
class Element;
class TrimExtendAdapter;

class DLLAccess_Trussel {
public:
    DLLAccess_Trussel() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Trussel() { s_pInstance = m_previous; }
    DLLAccess_Trussel(const DLLAccess_Trussel&) = delete;
    static DLLAccess_Trussel* getInstance() { return s_pInstance; }

    // Told of every new column and framing type.
    virtual void onTypeCreated(Element* /*type*/) {}

    // The cross-section of a type. It is kept with the type; the answer is a copy, or null. Null takes it away.
    virtual Owner<AObject> getStructuralSection(const ADocument* doc, ElementId typeId) const;
    virtual void setStructuralSection(ADocument* doc, ElementId typeId, const AObject* section);

    // Gives a new slanted column what cuts off its ends; non-zero when it cannot.
    virtual int addColumnEndCell(Element* /*column*/) { return 0; }
    virtual bool isJoistSystemBeam(const Element*, bool* /*flag*/) const { return false; }
    // For structural members; the caller owns the adapter.
    virtual TrimExtendAdapter* createTrimExtendAdapter(const Element* member) const;
    virtual TrimExtendAdapter* createTrimExtendAdapterFw(Element* member) const;

private:
    static DLLAccess_Trussel* s_pInstance;
    DLLAccess_Trussel* m_previous;
};
