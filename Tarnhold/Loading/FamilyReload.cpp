/*
 * Decides whether a loaded family may replace the existing one of the same document.
 * canReloadFamily looks for a change that rules this out, asks for confirmation, and finally makes
 * the existing family editable if it is locked. The checks return a Refusal, which tell reports
 * through a user interface hook or as a failure in the document. Answers to the confirmation are
 * kept per thread, so they carry over from one family to the next.
 */
#include "Loading/FamilyReload.h"

#include "Family/Family.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Loading/FamilyLoadFailures.h"
#include "Loading/FamilySaving.h"
#include "Module/FamilySwitches.h"
#include "Module/UserInterfaceHooks.h"
#include "Ostrel/APICallDepthManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Helpers/PartitionTableInterface.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/CategoryTableInterface.h"

// Loaded and nested families have separate answers, so a choice for one kind doesn't affect the
// other.
thread_local bool s_bOverwriteValuesOfLoadedFamily = false;
thread_local bool s_bOverwriteValuesOfNestedFamilies = false;
// Given to the confirmation through the options and read back afterwards.
thread_local bool s_bKeepExistingNestedFamilies = false;

namespace {

bool isTag(const ADocument* doc, const Family* family) {
    const ElementId categoryId = family->getFamilyCategoryId();
    // A tag category counts only if the document also knows the category that is tagged.
    return isTagCategory(categoryId) && getCategoryInfo(doc, getCategoryForTag(categoryId));
}

// Counts the placeholders for what instances attach to, except the host.
int countDummyRefs(const Family* family) {
    // With a generic host and three placeholders, the result is 2.
    return family->getNumDummyRefTypeIds() - (family->hasGenericHost() ? 1 : 0);
}

bool haveCompatibleDummyRefCounts(const Family* a, const Family* b) {
    const int numA = countDummyRefs(a), numB = countDummyRefs(b);
    const auto isPaired = [](int num) { return num >= 2 && num % 2 == 0; };
    // Curve-driven families may differ in number as long as both have pairs: 2 and 4 fit, 2 and 3
    // don't, and neither do 0 and 2.
    if (numA == numB || (a->isCrvDriven() && b->isCrvDriven() && isPaired(numA) && isPaired(numB)))
        return true;
    // Other differences are accepted only between two adaptive components, and not if the debug
    // mode disables it.
    return !DebugModes::DisableReloadWithChangedNumberOfPointRefs &&
           isOwnerFamilyAdaptiveComponent(a, nullptr, nullptr) && isOwnerFamilyAdaptiveComponent(b, nullptr, nullptr);
}

// How the refusal is reported to the user. Without a user interface, the reason is posted to the document's failures.
struct Refusal {
    using Report = void (*)(const AString&);
    // Returns the function that shows the message, or with true the default one. tell compares the
    // two to find out whether a user interface has taken over.
    Report (*getHook)(bool useDefault);
    ResourceId reason;
};

// The checks return pointers to these constants, or null for no objection. In findChangeOfShape,
// the names describe the incoming version: kNotFlat means that the existing family is 2D and the
// new one isn't.
const Refusal kBodyIsNoPointer{getUIIFunInst_reportNoSwitchingElevMarkBody2Pointer, "IDS_RELOAD_MARK_BODY"},
    kStaysShared{getUIIFunInst_reportCannotStopSharingFamily, "IDS_RELOAD_SHARED"},
    kTagOfOthers{getUIIFunInst_reportFamilyExistsIncompatible, "IDS_RELOAD_TAG"},
    kNoMass{getUIIFunInst_reportNoSwitchingToMass, "IDS_RELOAD_TO_MASS"},
    kOnlyMass{getUIIFunInst_reportNoSwitchingFromMass, "IDS_RELOAD_FROM_MASS"},
    kNeedsHost{getUIIFunInst_reportFamilyIncompatibleHosted1, "IDS_RELOAD_NEEDS_HOST"},
    kStandsAlone{getUIIFunInst_reportFamilyIncompatibleHosted2, "IDS_RELOAD_STANDS_ALONE"},
    kOtherPoints{getUIIFunInst_reportFamilyExistsIncompatible, "IDS_RELOAD_OTHER_POINTS"},
    kNotFlat{getUIIFunInst_reportFamilyIncompatible2D1, "IDS_RELOAD_NOT_FLAT"},
    kFlat{getUIIFunInst_reportFamilyIncompatible2D2, "IDS_RELOAD_FLAT"},
    kNoModel{getUIIFunInst_reportFamilyIncompatibleModel1, "IDS_RELOAD_ANNOTATION"},
    kModel{getUIIFunInst_reportFamilyIncompatibleModel2, "IDS_RELOAD_MODEL"},
    kNoLine{getUIIFunInst_reportFamilyIncompatibleCrvDriven1, "IDS_RELOAD_AT_POINT"},
    kLine{getUIIFunInst_reportFamilyIncompatibleCrvDriven2, "IDS_RELOAD_ALONG_LINE"};

// Finds changes that are never allowed, regardless of how the old version is used. Null if there are none.
const Refusal* findChangeOfKind(const ADocument* doc, const Family* existing, bool isInUse, const Family* incoming) {
    const ElementId from = existing->getFamilyCategoryId(), to = incoming->getFamilyCategoryId();
    if (from == OST_ElevationMarks && to == OST_ElevationMarks &&
        existing->isElevationMarkBody() != incoming->isElevationMarkBody())
        return &kBodyIsNoPointer;
    // Comes before the comparison of categories, because it also applies if the category stays the
    // same. A family that must be shared anyway is no obstacle.
    if (existing->isShared() && !incoming->isShared() && !mustBeShared(incoming, doc))
        return &kStaysShared;
    if (from == to)
        return nullptr;
    // Tags may not change category at all, whereas a change to or from mass is refused only if the
    // family is in use.
    if (isTag(doc, existing) || isTag(doc, incoming))
        return &kTagOfOthers;
    if (isInUse && to == OST_Mass)
        return &kNoMass;
    if (isInUse && from == OST_Mass)
        return &kOnlyMass;
    return nullptr;
}

// Finds changes that instances of the old version could not follow.
const Refusal* findChangeOfShape(const Family* existing, const Family* incoming) {
    // Only the first difference is reported. If the existing family stands alone and the incoming
    // one doesn't, the answer is kNeedsHost; the reverse gives kStandsAlone.
    if (existing->isStandAlone() != incoming->isStandAlone())
        return existing->isStandAlone() ? &kNeedsHost : &kStandsAlone;
    if (!haveCompatibleDummyRefCounts(existing, incoming))
        return &kOtherPoints;
    if (existing->is2d() != incoming->is2d())
        return existing->is2d() ? &kNotFlat : &kFlat;
    if (existing->isModel() != incoming->isModel())
        return existing->isModel() ? &kNoModel : &kModel;
    if (existing->isCrvDriven() != incoming->isCrvDriven())
        return existing->isCrvDriven() ? &kNoLine : &kLine;
    return nullptr;
}

void tell(ADocument* doc, const Refusal& refusal, const AString& family, bool silent) {
    const Refusal::Report report = refusal.getHook(silent);
    report(family);
    // A hook other than the default has informed the user already. The failure is posted in silent
    // mode, and also if no other hook is installed.
    if (report != refusal.getHook(true))
        return;
    Owner<FailureMessage> failure(new FailureMessage(FamilyLoadFailures::DoesNotFit));
    failure->setMessageStrings(family, AString::loadStr(refusal.reason));
    doc->postFailure(std::move(failure));
}

bool makeEditable(ADocument* doc, const Family* family, bool silent) {
    if (!family->isLockedByPartition())
        return true;
    // The checkout is attempted only after the user has agreed, and the result is true only if it
    // succeeds too.
    return getUIIFunInst_confirmMakeFamilyEditable(silent)(family->getName()) &&
           WorksharingUtils::doCheckoutWorksets(doc, {PartitionTableAccess(doc)->getPartitionIdOf(family->getId())}, 3,
                                                CheckoutOptions());
}

}  // namespace

bool canReloadFamily(ADocument* doc, Family* existing, bool isInUse, const Family* incoming, LoadFamAuxData* options,
                     const Family* outerFamily) {
    const bool silent = APICallDepthManager::isTovelInAPIMode();
    const Refusal* refusal = findChangeOfKind(doc, existing, isInUse, incoming);
    // Differences in shape matter only to existing instances, so an unused family may change
    // freely. Tags are exempt as well.
    if (!refusal && isInUse && !isTag(doc, incoming))
        refusal = findChangeOfShape(existing, incoming);
    if (refusal) {
        tell(doc, *refusal, existing->getName(), silent);
        return false;
    }

    // The earlier answer is the starting point for this confirmation. An invalid id tells it that
    // the family isn't in use.
    if (options) {
        options->reloadAnswer = s_bKeepExistingNestedFamilies;
        options->existingFamilyInUse = isInUse ? existing->getId() : ElementId();
    }
    // An outer family means that the existing one is being reloaded as nested content.
    bool* overwrites = outerFamily ? &s_bOverwriteValuesOfNestedFamilies : &s_bOverwriteValuesOfLoadedFamily;
    if (!confirmFamilyReloadAndHandleResponse(overwrites, options, existing->getName(),
                                              outerFamily ? &outerFamily->getName() : nullptr))
        return false;
    if (options)
        s_bKeepExistingNestedFamilies = options->reloadAnswer;
    // If the existing nested family is kept, it isn't changed, so it needn't be editable and no
    // checkout is requested.
    return (outerFamily && s_bKeepExistingNestedFamilies) || makeEditable(doc, existing, silent);
}
