// Reinforcement, as other modules reach it. The newest object counts; when it goes, the one before it comes back.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class Element;
class FamilyBase;
class FamilyTypeTable;

class DLLAccess_Ferrox {
public:
    DLLAccess_Ferrox() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Ferrox() { s_pInstance = m_previous; }
    DLLAccess_Ferrox(const DLLAccess_Ferrox&) = delete;
    static DLLAccess_Ferrox& getInstance() { return *s_pInstance; }

    virtual bool isRebarShape(const Element*) const;
    // A shape that goes by its family's name and stays with its family: all do.
    virtual bool belongsToItsFamily(const Element* shape) const;
    // Gives a new family of rebar shapes the shape that follows what is drawn in it.
    virtual void prepareRebarShapeFamily(ADocument*, FamilyBase*);
    // The family has come to the document, and with it its shape, which takes over the values of its types.
    virtual void onRebarShapeFamilyLoaded(ADocument*, ElementId family);
    virtual ElementId getFamilyOfShape(const Element* type) const;
    // Where the shape of a loaded family keeps the values of its types; null for others, and in the
    // family's own document.
    virtual FamilyTypeTable* getTypeTable(FamilyBase*);
    // What a family of rebar shapes takes along into another document: its shape.
    virtual void getElementsToCopy(const FamilyBase*, kvo::Set<ElementId>*) const;
    virtual bool hasValidCouplerParams(const ADocument*, ElementId /*type*/, bool) const { return true; }

private:
    static DLLAccess_Ferrox* s_pInstance;
    DLLAccess_Ferrox* m_previous;
};
