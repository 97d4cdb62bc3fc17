// Formulas of older documents stood beside the parameters, or were lists of words. They become trees, as far as they
// can be read; else the parameter keeps the value that it has, and the user is told.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstDataDicts"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "Types/FamilySymbol.h"

namespace {

// Calls the work for each parameter set of a family, a type or an instance that needs it.
template <class Test, class Work>
void forNeededParams(Element& element, const Test& needsWork, const Work& work) {
    if (auto* family = asKindOf<FamilyBase>(&element)) {
        if (needsWork(*family->getDefaultParams()))
            work(family->getDefaultParamsForWrite());
        for (int row = 0; row < family->getFamilyTypeTable()->size(); ++row)
            if (needsWork((*family->getFamilyTypeTable())[row].m_params))
                work(&(*family->getFamilyTypeTableForWrite())[row].m_params);
    } else if (auto* type = asKindOf<FamilySymbol>(&element)) {
        if (needsWork(type->getParams()))
            work(type->getParamsForWrite());
    } else if (auto* instance = asKindOf<FamilyInstance>(&element)) {
        if (needsWork(instance->getInstanceParams()))
            work(instance->getInstanceParamsForWrite());
    }
}

const FormulaUpgradeHackExpression* getOldFormula(const FamilyParams& params, ElementId id) {
    return asKindOf<const FormulaUpgradeHackExpression>(params.getExpression(id));
}

bool hasOldFormula(const FamilyParams& params) {
    for (int i = 0; i < params.getNumNamedParams(); ++i)
        if (getOldFormula(params, params.getNamedParam(i)))
            return true;
    return false;
}

void convertFormula(const ADocument* doc, FamilyParams* params, ElementId id, const FormulaUpgradeHackExpression& old) {
    const AString text = old.getFormula() ? old.getFormula()->getString(FormulaHelperFamily(doc)) : old.getText();
    if (text.isEmpty()) {  // there was none
        if (old.getFormula())
            A_WARN("Formula could not be converted to string in upgrade");
        params->setExpression(id, nullptr);
        return;
    }
    const ParamDef* definition = getParamDef(doc, id);
    FormulaUnits units;
    Owner<Expression> formula;
    if (!definition)
        A_WARN("Missing ParamDef in formula upgrade");
    else if (!definition->getFormulaUnits(&units))
        A_WARN("ParamDef not acceptable in formulas in formula upgrade");
    else if (!parseExpression(FamilyFormulaParseHelper(doc, *params), getAUnitsForFormula(doc), text, units, &formula))
        A_WARN_SEVERITY(5, AString::format("Error parsing formula in upgrade: %s", text.c_str()));
    else if (params->setExpression(id, upgradeExpInExpression(*formula), doc) == Err_Success)
        return;
    else
        A_WARN("Error setting family expression in upgrade");
    params->setExpression(id, nullptr);
    getUpgradeNotes<UpgradeRemarks>(doc).texts.insert("The formula of " +
                                                      (definition ? definition->getName() : AString("a parameter")) +
                                                      " can't be read any more, and its value stays as it is: " + text);
}

}  // namespace

static const Upgrade kTakeTexts("ReplaceFormulasInFamilies", 495, [](Element& element) {
    ADocument* doc = element.getDocument();
    const FamilyFormulaUpgrade& old = getUpgradeNotes<FamilyFormulaUpgrade>(doc);
    forNeededParams(
        element, [&](const FamilyParams&) { return old.hasFormulas(element.getId()); },
        [&](FamilyParams* params) { old.updateFamilyParams(element.getId(), doc, params); });
});

static const Upgrade kConvert("upgradeFormulasToExpressions", 1007, [](Element& element) {
    const ADocument* doc = element.getDocument();
    forNeededParams(element, hasOldFormula, [doc](FamilyParams* params) {
        for (ElementId id : params->listFamParams(true, true))
            if (const FormulaUpgradeHackExpression* old = getOldFormula(*params, id))
                convertFormula(doc, params, id, *old);
    });
});
