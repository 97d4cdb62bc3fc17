// Helpers with which the host upgrades formulas of types and components, and formats in tag types.
#include "Annora/TextNoteData.h"
#include "Instances/FamilyInstance.h"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySymbol.h"

namespace {

// Each helper here passes the host's upgrader on to the parameters or labels of a single element.
// The factories at the end of the namespace tie every helper to an element class and to the slot
// it is looked up in.
class FamilySymbolExpressionUpgradeHelper : public ExpressionUpgradeHelper {
public:
    using ExpressionUpgradeHelper::ExpressionUpgradeHelper;
    void upgradeExpressions(ADocument* doc, const ExpressionUpgrader& upgrader) override {
        // The cast is unchecked. It relies on kOfTypes registering this helper for FamilySymbol.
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

class FamilySymbolFormatOptionsUpgradeHelper : public FormatOptionsUpgradeHelper {
public:
    using FormatOptionsUpgradeHelper::FormatOptionsUpgradeHelper;
    void upgradeFormatOptions(ADocument* doc, const Upgrader& upgrader) override {
        auto* type = static_cast<FamilySymbol*>(getElement());
        for (TagNoteData* label : type->getTagNotes()) {
            // The formats are changed in a local copy, so a label stays as it is unless
            // upgradeFormats returns true. A null entry gives an empty array.
            Arr<ParamFormatting> formatting = label ? label->getParamFormattingArr() : Arr<ParamFormatting>();
            if (!upgradeFormats(doc, upgrader, &formatting))
                continue;
            // The label is reached through the type, so the type is touched before its label
            // changes.
            type->preTouch();
            label->setParamFormattingArr(formatting);
        }
    }
};

using Slot = ExpressionUpgradeHelper::FactorySlot;
const HelperImpl::HelperFactory<FamilySymbolExpressionUpgradeHelper, Slot> kOfTypes(FamilySymbol::s_GetARunTimeClass());
const HelperImpl::HelperFactory<FamilyInstanceExpressionUpgradeHelper, Slot> kOfInstances(
    FamilyInstance::s_GetARunTimeClass());
// FamilySymbol is registered twice, but in different slots, so formulas and formats each find
// their own helper.
const HelperImpl::HelperFactory<FamilySymbolFormatOptionsUpgradeHelper, FormatOptionsUpgradeHelper::FactorySlot>
    kOfTagTypes(FamilySymbol::s_GetARunTimeClass());

}  // namespace
