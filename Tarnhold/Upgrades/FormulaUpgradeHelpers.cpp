// Types and components keep formulas, which the host brings up to date by these helpers.
#include "Instances/FamilyInstance.h"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySymbol.h"

namespace {

class FamilySymbolExpressionUpgradeHelper : public ExpressionUpgradeHelper {
public:
    using ExpressionUpgradeHelper::ExpressionUpgradeHelper;
    void upgradeExpressions(ADocument* doc, const ExpressionUpgrader& upgrader) override {
        static_cast<FamilySymbol*>(getElement())->getParamsForWrite()->upgradeExpressions(doc, upgrader);
    }
};

class FamilyInstanceExpressionUpgradeHelper : public ExpressionUpgradeHelper {
public:
    using ExpressionUpgradeHelper::ExpressionUpgradeHelper;
    void upgradeExpressions(ADocument* doc, const ExpressionUpgrader& upgrader) override {
        static_cast<FamilyInstance*>(getElement())->getInstanceParamsForWrite()->upgradeExpressions(doc, upgrader);
    }
};

using Slot = ExpressionUpgradeHelper::FactorySlot;
const HelperImpl::HelperFactory<FamilySymbolExpressionUpgradeHelper, Slot> kOfTypes(FamilySymbol::s_GetARunTimeClass());
const HelperImpl::HelperFactory<FamilyInstanceExpressionUpgradeHelper, Slot> kOfInstances(
    FamilyInstance::s_GetARunTimeClass());

}  // namespace
