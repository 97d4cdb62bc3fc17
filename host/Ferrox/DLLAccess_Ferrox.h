// Reinforcement, as other modules reach it. The last object made answers; its end brings the one before it back.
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

    virtual bool isRebarShape(const Element*) const { return false; }
    // A shape that goes by its family's name and stays with its family.
    virtual bool belongsToItsFamily(const Element* /*shape*/) const { return false; }
    // Gives a new family of rebar shapes what its shapes are made of.
    virtual void prepareRebarShapeFamily(ADocument*, FamilyBase*) {}
    virtual void onRebarShapeFamilyLoaded(ADocument*, ElementId /*family*/) {}
    virtual ElementId getFamilyOfShape(const Element* /*type*/) const { return ElementId(); }
    // Where the shapes of a family keep the values of their types; null for all other families.
    virtual FamilyTypeTable* getTypeTable(FamilyBase*) { return nullptr; }
    // The elements that a family of rebar shapes takes along into another document.
    virtual void getElementsToCopy(const ADocument*, kvo::Set<ElementId>*) const {}
    virtual bool hasValidCouplerParams(const ADocument*, ElementId /*type*/, bool) const { return true; }

private:
    static DLLAccess_Ferrox* s_pInstance;
    DLLAccess_Ferrox* m_previous;
};
