// Old families used built-in ids for their own parameters, and labelled dimensions and arrays with them. Replaces each
// of them with a family parameter.
#include "Family/Family.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Ostrel/ADDTable.h"
#include "Parameters/ParamReplacement.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"

#include <algorithm>

namespace {

// Gives families their own copies of the built-in parameters that label their dimensions or
// arrays. findLabels collects the labels, upgradeFamilyUserParams keeps those in the requested id
// range that the family has among its parameters, and addFamilyParam creates the replacement. Each
// pair of old and new id goes into the ReplacedParams that changeFamilyParams passes in. The two
// upgrades differ only in range and category.
kvo::Set<ElementId> findLabels(const FamilyBase& family) {
    kvo::Set<ElementId> labels;
    const ADocument* doc = family.getDocument();
    for (const auto& [id, index] : family.getContents()) {
        const Element* element = doc->getElement(id);
        if (const auto* dimension = asKindOf<const Dimension>(element)) {
            ElementEvaluator evaluator;
            for (int i = 0; i < dimension->getDimInfo(evaluator).size(); ++i)
                labels.insert(dimension->getSegParamId(evaluator, i));
        } else if (element && DLLAccess_Replico::getInstance().isArray(element)) {
            labels.insert(DLLAccess_Replico::getInstance().getCountParam(element));
        }
    }
    return labels;
}

// Copies the definition and name of the built-in parameter.
ElementId addFamilyParam(FamilyBase& family, ElementId builtIn) {
    ADocument* doc = family.getDocument();
    Owner<ParamDef> definition = copyObject(getParamDef(doc, builtIn));
    auto* element = new ParamElemFamily(doc, family.getId(), family.getDefaultParams()->isInstanceParam(builtIn));
    const ElementId id = doc->addElement(element);
    addNewElementToFamily(doc, &family, id);
    // The copied definition still carries the built-in id. The new id exists only after
    // addElement, and it has to be set before the move below hands the definition to the element.
    definition->setId_(id);
    element->acquireParamDef(std::move(definition));
    return id;
}

// If `category` is null, upgrades all families.
void upgradeFamilyUserParams(ADocument* doc, ElementId lowest, ElementId highest, ElementId category) {
    changeFamilyParams(doc, [&](FamilyBase& family, ReplacedParams* replaced) {
        if (category.getInt() != -1 && family.getFamilyCategoryId() != category)
            return;
        // The labels are collected in a set before anything is replaced, so a parameter that
        // labels five dimensions is copied once.
        for (const ElementId label : findLabels(family)) {
            if (label < lowest || highest < label || !family.getDefaultParams()->lookup(label) ||
                !getParamDef(doc, label))
                continue;
            const ElementId own = addFamilyParam(family, label);
            // The pair is recorded only if the family itself accepted the replacement.
            if (family.replaceParam(label, own) == Err_Success)
                replaced->newIds[label] = own;
        }
    });
}

const Upgrade kUserParams("upgradeFamilyUserParams", {61, 1}, [](ADocument& doc) {
    upgradeFamilyUserParams(&doc, FAMILY_PARAM_END, FAMILY_PARAM_START, ElementId());
});

const Upgrade kFurniture("upgradeFurnitureAndWindowParams", {61, 2}, [](ADocument& doc) {
    // Both bounds are inclusive, so passing the same id twice selects exactly that parameter.
    for (const ElementId id : {FURNITURE_HEIGHT, FURNITURE_WIDTH, FURNITURE_THICKNESS})
        upgradeFamilyUserParams(&doc, id, id, OST_Furniture);
    for (const ElementId id : {WINDOW_THICKNESS, WINDOW_INSET})
        upgradeFamilyUserParams(&doc, id, id, OST_Windows);
});

}  // namespace
