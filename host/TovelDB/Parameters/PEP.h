// Parametrised element properties: an element's own parameter, or its type, follows a parameter of the family that it
// belongs to. In a project the other side may be a global parameter. The bindings are kept with the element.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/CellInterface.h"

class ADocument;
class Element;
class FamilyBase;
class ParamStorage;
class UpdateForDeletionArgs;

struct PEP {
    static bool isBoundAny(const Element* element);
    // -1 as property asks whether any is bound. The output may be null.
    static bool isBoundProp(const Element* element, ElementId propId, ElementId* paramId = nullptr);
    static bool isBoundSymbol(const Element* element, ElementId* paramId = nullptr);
    // -1 unbinds; only it sets the value. Refuses with Err_NotInstanceParameter what a component shares with its type.
    static Err bindProp(Element* element, ElementId propId, ElementId paramId);
    static Err bindSymbol(Element* element, ElementId paramId);
    static void clearBindings(Element* element);
    static Arr<ElementId> listParametrizedPropIds(const Element* element);  // ascending, without the type
    static kvo::Map<ElementId, ElementId> listPropId2FamParmIdBindings(const Element* element);
    static kvo::Set<ElementId> getBoundParams(const Element* element);  // that of the type too

    static void replaceFamilyParam(Element* element, ElementId oldParamId, ElementId newParamId);
    static void replacePropId(Element* element, ElementId oldPropId, ElementId newPropId);
    // Drops bindings to or of deleted parameters. The arguments may be null.
    static void updateForDeletion(UpdateForDeletionArgs* args, Element* element,
                                  const kvo::Closure1<ElementId, bool>& isDeleted);

    // How many properties of the family's contents follow the parameter; with a property id, only that property.
    static int countFamParamUses(const FamilyBase* family, ElementId paramId, ElementId propId,
                                 Arr<ElementId>* elements);
    // Writes the defaults' values to the bound elements, where they differ. `refused` (may be null) gets the parameter
    // whose value an element was the first to refuse.
    static Err applyToFamElems(ADocument* doc, FamilyBase* family, ElementId* refused = nullptr);
    // In all of the family's contents; -1 as the new parameter unbinds.
    static void replaceInFamElems(FamilyBase* family, ElementId oldParamId, ElementId newParamId);
    // The same for everything in the project that follows a global parameter.
    static Err applyGlobalParam(ADocument* doc, ElementId paramId, const ParamStorage& value);
};

// Keeps the bindings of one element.
class ParametrizedPropsCell : public Cell {
    A_CLASS(ParametrizedPropsCell)
public:
    const ARuntimeClass* getUniqueCellClassVirtual() const override;
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

    bool isEmpty() const { return m_bindings.empty() && !m_symbolParam.isValid(); }

    kvo::Map<ElementId, ElementId> m_bindings;  // property to family parameter
    ElementId m_symbolParam;                    // the parameter that chooses the element's type
};
