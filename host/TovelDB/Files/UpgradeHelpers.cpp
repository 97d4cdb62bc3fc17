// Upgrades number formats and formulas, which are stored in many element classes, through the helpers of these classes.
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Files/FormatOptionsUpgradeHelper.h"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "TovelDB/Search/ElemIter.h"

namespace {

// Finds the factory through the runtime class of each element; classes without one are skipped.
// The helper is a temporary that is gone when `work` returns, so `work` must not keep a reference
// to it. What `work` changes goes through the helper to the element it was created for.
template <class Helper, class Work>
void forAllHelpers(ADocument* doc, const Work& work) {
    for (ElemIter it(*doc); !it.isDone(); it.increment()) {
        Element* element = it.getElement();
        if (const auto* factory = DetachedVirtualSlot::find<typename Helper::FactorySlot>(element->getRuntimeClass()))
            work(*factory->create(element, nullptr));
    }
}

}  // namespace

// Hands the same upgrader to the expression helper of each element whose class provides one.
void upgradeAllExpressions(ADocument* doc, const ExpressionUpgrader& upgrader) {
    forAllHelpers<ExpressionUpgradeHelper>(
        doc, [&](ExpressionUpgradeHelper& helper) { helper.upgradeExpressions(doc, upgrader); });
}

void upgradeAllFormatOptions(ADocument* doc, const FormatOptionsUpgradeHelper::Upgrader& upgrader) {
    forAllHelpers<FormatOptionsUpgradeHelper>(
        doc, [&](FormatOptionsUpgradeHelper& helper) { helper.upgradeFormatOptions(doc, upgrader); });
}
