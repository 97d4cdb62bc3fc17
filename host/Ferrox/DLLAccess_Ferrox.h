// The interface to reinforcement for other modules. The most recently created object is active; when it is destroyed,
// the previous one takes over.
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
    // Whether the shape has the name of its family and belongs to it, which is true for all shapes.
    virtual bool belongsToItsFamily(const Element* shape) const;
    // Creates the shape of a new rebar shape family. The shape follows the content of the family.
    virtual void prepareRebarShapeFamily(ADocument*, FamilyBase*);
    // Called when a family was loaded with its shape; the shape takes the values of the family's types.
    virtual void onRebarShapeFamilyLoaded(ADocument*, ElementId family);
    virtual ElementId getFamilyOfShape(const Element* type) const;
    // The values of a loaded family's types, which are stored in its shape. Null for other families, and in the
    // family's own document.
    virtual FamilyTypeTable* getTypeTable(FamilyBase*);
    // Adds the elements that must be copied with a rebar shape family, which is its shape.
    virtual void getElementsToCopy(const FamilyBase*, kvo::Set<ElementId>*) const;
    virtual bool hasValidCouplerParams(const ADocument*, ElementId /*type*/, bool) const { return true; }
    // The element among the given ones that contains the bar; -1 if there is none.
    virtual ElementId findMemberAround(const Element& bar, const kvo::Set<ElementId>& ids) const;

private:
    static DLLAccess_Ferrox* s_pInstance;
    DLLAccess_Ferrox* m_previous;
};
