#define A_SOURCE "Elem\\FamilyUI"
#include "Loading/FamilyReload.h"

#include "Family/Family.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Loading/FamilySaving.h"
#include "Module/FamilySwitches.h"
#include "Module/UserInterfaceHooks.h"
#include "Ostrel/APICallDepthManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Helpers/PartitionTableInterface.h"
#include "TovelDB/Views/CategoryTableInterface.h"

thread_local bool s_bOverwriteValuesOfLoadedFamily = false;
thread_local bool s_bOverwriteValuesOfNestedFamilies = false;
thread_local bool s_bKeepExistingNestedFamilies = false;

namespace {

bool isTag(const ADocument* doc, const Family* family) {
    const ElementId categoryId = family->getFamilyCategoryId();
    return isTagCategory(categoryId) && getCategoryInfo(doc, getCategoryForTag(categoryId));
}

// The placeholders of what instances attach to; the host counts apart.
int countDummyRefs(const Family* family) {
    return family->getNumDummyRefTypeIds() - (family->hasGenericHost() ? 1 : 0);
}

bool haveCompatibleDummyRefCounts(const Family* a, const Family* b) {
    const int numA = countDummyRefs(a), numB = countDummyRefs(b);
    const auto isPaired = [](int num) { return num >= 2 && num % 2 == 0; };
    if (numA == numB || (a->isCrvDriven() && b->isCrvDriven() && isPaired(numA) && isPaired(numB)))
        return true;
    return !DebugModes::DisableReloadWithChangedNumberOfPointRefs &&
           isOwnerFamilyAdaptiveComponent(a, nullptr, nullptr) && isOwnerFamilyAdaptiveComponent(b, nullptr, nullptr);
}

using Report = void (*)(const AString&);

// What is wrong with the new version, whatever uses the old one. Null when nothing is.
Report findChangeOfKind(const ADocument* doc, const Family* existing, bool isInUse, const Family* incoming,
                        bool silent) {
    const ElementId from = existing->getFamilyCategoryId(), to = incoming->getFamilyCategoryId();
    if (from == OST_ElevationMarks && to == OST_ElevationMarks &&
        existing->isElevationMarkBody() != incoming->isElevationMarkBody())
        return getUIIFunInst_reportNoSwitchingElevMarkBody2Pointer(silent);
    if (existing->isShared() && !incoming->isShared() && !mustBeShared(incoming, doc))
        return getUIIFunInst_reportCannotStopSharingFamily(silent);
    if (from == to)
        return nullptr;
    if (isTag(doc, existing) || isTag(doc, incoming))
        return getUIIFunInst_reportFamilyExistsIncompatible(silent);
    if (isInUse && to == OST_Mass)
        return getUIIFunInst_reportNoSwitchingToMass(silent);
    if (isInUse && from == OST_Mass)
        return getUIIFunInst_reportNoSwitchingFromMass(silent);
    return nullptr;
}

// What instances of the old version could not follow.
Report findChangeOfShape(const Family* existing, const Family* incoming, bool silent) {
    if (existing->isStandAlone() != incoming->isStandAlone())
        return existing->isStandAlone() ? getUIIFunInst_reportFamilyIncompatibleHosted1(silent)
                                        : getUIIFunInst_reportFamilyIncompatibleHosted2(silent);
    if (!haveCompatibleDummyRefCounts(existing, incoming))
        return getUIIFunInst_reportFamilyExistsIncompatible(silent);
    if (existing->is2d() != incoming->is2d())
        return existing->is2d() ? getUIIFunInst_reportFamilyIncompatible2D1(silent)
                                : getUIIFunInst_reportFamilyIncompatible2D2(silent);
    if (existing->isModel() != incoming->isModel())
        return existing->isModel() ? getUIIFunInst_reportFamilyIncompatibleModel1(silent)
                                   : getUIIFunInst_reportFamilyIncompatibleModel2(silent);
    if (existing->isCrvDriven() != incoming->isCrvDriven())
        return existing->isCrvDriven() ? getUIIFunInst_reportFamilyIncompatibleCrvDriven1(silent)
                                       : getUIIFunInst_reportFamilyIncompatibleCrvDriven2(silent);
    return nullptr;
}

bool makeEditable(ADocument* doc, const Family* family, bool silent) {
    if (!family->isLockedByPartition())
        return true;
    return getUIIFunInst_confirmMakeFamilyEditable(silent)(family->getName()) &&
           WorksharingUtils::doCheckoutWorksets(doc, {PartitionTableAccess(doc)->getPartitionIdOf(family->getId())}, 3,
                                                CheckoutOptions());
}

}  // namespace

bool canReloadFamily(ADocument* doc, Family* existing, bool isInUse, const Family* incoming, LoadFamAuxData* options,
                     const Family* outerFamily) {
    const bool silent = APICallDepthManager::isTovelInAPIMode();
    Report report = findChangeOfKind(doc, existing, isInUse, incoming, silent);
    if (!report && isInUse && !isTag(doc, incoming))
        report = findChangeOfShape(existing, incoming, silent);
    if (report) {
        report(existing->getName());
        return false;
    }

    if (options) {
        options->reloadAnswer = s_bKeepExistingNestedFamilies;
        options->existingFamilyInUse = isInUse ? existing->getId() : ElementId();
    }
    bool* overwrites = outerFamily ? &s_bOverwriteValuesOfNestedFamilies : &s_bOverwriteValuesOfLoadedFamily;
    if (!confirmFamilyReloadAndHandleResponse(overwrites, options, existing->getName(),
                                              outerFamily ? &outerFamily->getName() : nullptr))
        return false;
    if (options)
        s_bKeepExistingNestedFamilies = options->reloadAnswer;
    return (outerFamily && s_bKeepExistingNestedFamilies) || makeEditable(doc, existing, silent);
}
