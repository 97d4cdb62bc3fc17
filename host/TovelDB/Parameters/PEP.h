// Parametrised element properties: binds a parameter or the type of an element to a parameter of its family, or in a
// project to a global parameter. The bindings are stored with the element.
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
    // Pass -1 to check for any binding. The output argument may be null.
    static bool isBoundProp(const Element* element, ElementId propId, ElementId* paramId = nullptr);
    static bool isBoundSymbol(const Element* element, ElementId* paramId = nullptr);
    // -1 removes the binding; otherwise, only the binding changes the value. Err_NotInstanceParameter for properties
    // that belong to the type.
    static Err bindProp(Element* element, ElementId propId, ElementId paramId);
    static Err bindSymbol(Element* element, ElementId paramId);
    static void clearBindings(Element* element);
    static Arr<ElementId> listParametrizedPropIds(const Element* element);  // in ascending order, without the type
    static kvo::Map<ElementId, ElementId> listPropId2FamParmIdBindings(const Element* element);
    static kvo::Set<ElementId> getBoundParams(const Element* element);  // including that of the type

    static void replaceFamilyParam(Element* element, ElementId oldParamId, ElementId newParamId);
    static void replacePropId(Element* element, ElementId oldPropId, ElementId newPropId);
    // Removes bindings of deleted properties or to deleted parameters. `args` may be null.
    static void updateForDeletion(UpdateForDeletionArgs* args, Element* element,
                                  const kvo::Closure1<ElementId, bool>& isDeleted);

    // The number of properties in the family that are bound to the parameter; with `propId`, only counts that property.
    static int countFamParamUses(const FamilyBase* family, ElementId paramId, ElementId propId,
                                 Arr<ElementId>* elements);
    // Applies the default values to the bound elements where they differ. `refused` (may be null) receives the
    // parameter of the first value that an element refuses.
    static Err applyToFamElems(ADocument* doc, FamilyBase* family, ElementId* refused = nullptr);
    // Replaces a parameter in all bindings of the family; -1 removes them.
    static void replaceInFamElems(FamilyBase* family, ElementId oldParamId, ElementId newParamId);
    // Applies a value to everything in the project that is bound to a global parameter.
    static Err applyGlobalParam(ADocument* doc, ElementId paramId, const ParamStorage& value);
};

// The bindings of an element.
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
    ElementId m_symbolParam;                    // the parameter that determines the element's type
};
