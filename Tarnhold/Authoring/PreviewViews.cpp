#define A_SOURCE "Elem\\FamilyUtil"
#include "Authoring/PreviewViews.h"

#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DocumentPreviewSettings.h"

namespace {

// The document that contains the family's views; null if it isn't available.
ADocument* findDocumentWithViews(ADocument* doc, ElementId familyId) {
    if (!familyId.isValid())
        return doc;
    const auto* family = doc->getElementAs<const FamilyBase>(familyId);
    if (!family)
        return A_WARNED(nullptr, "Bad family id!");
    if (family->isFamilyContentDocCorrupt())
        return nullptr;
    return family->getFamilyDocument() ? getPermanentFamilyContentDoc(doc, family->getFamilyDocument()) : doc;
}

void storeChoice(DocumentPreviewSettings* settings, ElementId viewId) {
    if (viewId.isValid())
        settings->setPreviewDBViewID(viewId);
    if (settings->needsUpdate4FSP_(viewId))
        settings->updatePrefs4FSP_(viewId);
}

}  // namespace

ADocument* getPermanentFamilyContentDoc(ADocument* doc, const FamilyDocument* record) {
    return ContentDocAccessorMutable(doc, record->getGUID()).getContentDoc();
}

void getAllDBViewsForPreviewImage(const FamilyBase* family, Arr<DBView*>* views) {
    if (!family || !views) {
        A_WARN("NULL arguments!");
        return;
    }
    if (family->isFamilyContentDocCorrupt())
        return;
    views->clear();
    ADocument* doc = family->getDocument();
    Arr<ElementId> ids = family->getContents().getIds();
    if (const FamilyDocument* record = family->getFamilyDocument()) {
        doc = getPermanentFamilyContentDoc(doc, record);
        if (!doc) {
            A_WARN("Cannot get the content doc.");
            return;
        }
        const std::vector<ElementId> all = doc->getAllElementIds();
        ids = Arr<ElementId>(all.begin(), all.end());
    }
    for (ElementId id : ids)
        if (auto* view = doc->getElementAs<DBView>(id); view && !view->isUnplaced_())
            views->append(view);
}

bool isViewValidForPreview(ADocument* doc, ElementId familyId, ElementId viewId) {
    if (!doc)
        return A_WARNED(false, "NULL argument!");
    const ADocument* asked = findDocumentWithViews(doc, familyId);
    return asked && DocumentPreviewSettings::isViewIdValidForPreview(asked, viewId);
}

bool isDBViewBetterMatch4FSP(ADocument* doc, ElementId familyId, ElementId viewId, ElementId referenceId,
                             bool* answer) {
    if (!doc || !answer)
        return A_WARNED(false, "NULL arguments!");
    ADocument* asked = viewId.isValid() ? findDocumentWithViews(doc, familyId) : nullptr;
    if (!asked)
        return false;
    const auto* view = asked->getElementAs<const DBView>(viewId);
    if (!view)
        return A_WARNED(false, "Bad DBView!");
    const auto* settings =
        asKindOf<const DocumentPreviewSettings>(AppInfo::getAppInfo(asked, AppInfoType::PreviewSettings));
    // If no preview view has been chosen yet, compare by kind of view.
    return (settings ? *settings : DocumentPreviewSettings(asked)).isBetterMatch4FSP(view, referenceId, answer);
}

Err updateDocumentPreviewSettings(const FamilyBase* family, ElementId viewId) {
    if (!family)
        return A_WARNED(Err_InvalidInput, "NULL argument!");
    if (family->isFamilyContentDocCorrupt())
        return Err_Success;
    ADocument* doc = family->getDocument();
    if (!ControlledConstDocAccess(doc).isHostDocument())
        return A_WARNED(Err_Failure, "Expected to be in a Host Document");
    Transaction transaction({A_SOURCE, __LINE__}, doc, ResourceId("String_Tovel_SelectPreview", 9716));
    auto* changed = const_cast<FamilyBase*>(family);
    const bool hasOwnDocument = family->getFamilyDocument() != nullptr;
    ADocument* asked = hasOwnDocument ? getPermanentFamilyContentDoc(doc, family->getFamilyDocument()) : doc;
    if (!asked)
        return A_WARNED(Err_Failure, "Failed to obtain Content Doc");
    if (hasOwnDocument)
        FamilyDocument::startDrivenTransactionIfNeeded(doc, asked, "FamSave_updateDocumentPreviewSettings");
    auto* settings = AppInfo::getOrCreate<DocumentPreviewSettings>(asked, AppInfoType::PreviewSettings);
    if (!settings)
        return A_WARNED(Err_Failure, "Cannot get or add the documentPreviewSettings.");
    storeChoice(settings, viewId);
    if ((hasOwnDocument && changed->getFamilyDocumentFW()->commitDrivenTransaction(doc, family->getName())) ||
        doc->regenerate(RegenerateOptions("updateDocumentPreviewSettings"))) {
        A_WARN("Unexpectedly, regeneration failed in updateDocumentPreviewSettings()");
        return Err_Failure;
    }
    return transaction.commit();
}
