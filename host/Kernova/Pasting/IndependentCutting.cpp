/*
 * Copies elements between documents by way of a clipboard, without user interaction. A caller can
 * widen its set of ids with expandIdsToCopy, must then fill a clipboard with
 * copyElemIdsFromDocToClipboard, and pastes from the same clipboard with pasteToFile. No state is
 * kept here: the cutting and its environment lie in the clipboard between the two steps.
 */
#include "Kernova/Pasting/IndependentCutting.h"

#include "Kernova/Pasting/KrnCuttingEnvironment.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsAdder.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DocTemplateScope.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/Viewport.h"

#include <algorithm>
#include <utility>

// Components that belong in a wall or grid aren't visible without it.
static ElementId getStandaloneCategory(const FamilyBase& family) {
    static constexpr ElementId hosted[] = {OST_Doors, OST_Windows, OST_CurtainWallMullions};
    const ElementId category = family.getFamilyCategoryId();
    return std::find(std::begin(hosted), std::end(hosted), category) == std::end(hosted) ? category : OST_GenericModel;
}

ProjectRef IndependentCutting::createEmptyDocument(const ADocument* like) {
    const FamilyBase* family = like->getOwnerFamilyBase();
    DocTemplateScope* scope = docTemplateScope();
    // The category is a setting shared through the scope, so the earlier value is kept and put
    // back after the document is opened. A return in between would leave it changed for later
    // documents.
    const ElementId before = scope->getFamCatToUse();
    scope->setFamCatToUse(family ? getStandaloneCategory(*family) : ElementId());
    const int kind = family ? DocTemplateSpec::FamilyDocument : DocTemplateSpec::ScratchProject;
    ProjectRef made = ManageDocTemplates::s_pManageDocTemplates()->specialOpenDocumentFile(DocTemplateSpec(kind), {},
                                                                                           {}, false, true, 0);
    scope->setFamCatToUse(before);
    return made;
}

Err IndependentCutting::expandIdsToCopy(const ADocument* doc, kvo::Set<ElementId>* ids, bool withoutTypes) {
    if (ids->empty())
        return Err_InvalidInput;
    *ids = withCopyChildren(*doc, Arr<ElementId>(ids->begin(), ids->end()));
    DeletionParentsArgs args(true);
    DeletionParentsAdder adder(doc, false, true);
    adder.setArgs(&args);
    adder.addParentToIgnore(doc->getOwnerFamilyId());
    // Goes over a copy, because the adder is given the set itself and inserting would disturb the
    // loop. The children are already in the set, so their parents are looked up too.
    for (const ElementId id : kvo::Set<ElementId>(*ids))
        adder.add(id, ids, nullptr);
    // Comes last, because the steps above can bring in types. It also removes types that the
    // caller passed in.
    if (withoutTypes)
        std::erase_if(*ids, [&](ElementId id) { return doc->getElementAs<ElementType>(id); });
    return Err_Success;
}

Err IndependentCutting::copyElemIdsFromDocToClipboard(ADocument* doc, const kvo::Set<ElementId>& ids,
                                                      const DBView* view, ClipboardType::Enum clipboard) {
    Owner<ElementCutting> cutting(new ElementCutting(doc, ids));
    // Returns before the clipboard is touched, so its earlier content stays.
    if (cutting->cutRequest().empty())
        return Err_InvalidInput;
    // The environment refers to the cutting without owning it. It must be set up before the
    // cutting is moved into the clipboard, since the local pointer is empty afterwards.
    Owner<KrnCuttingEnvironment> environment(new KrnCuttingEnvironment(doc, view, cutting.get()));
    environment->processSketchPlaneAndSketchParents(doc, cutting.get(), nullptr, true);
    setClipboard(clipboard, std::move(cutting), std::move(environment));
    return Err_Success;
}

Err IndependentCutting::pasteToFile(ADocument* doc, ClipboardType::Enum clipboard, const PasteToFileOptions& options) {
    const ElementCutting* cutting = getClipboardCutting(clipboard);
    if (!cutting)
        return Err_NotFound;
    Arr<ElementId> pasted;
    Err err;
    if (doc->getTransactions().isOpen()) {
        // Whoever opened the transaction also has to end it, even if pasting fails.
        err = pasteFromClipboard(doc, nullptr, {}, &pasted, clipboard);
    } else {
        Transaction transaction({"CopyPaste\\IndependentCutting", __LINE__}, doc, "Paste");
        err = pasteFromClipboard(doc, nullptr, {}, &pasted, clipboard);
        // After a failed paste the transaction goes out of scope without a commit.
        if (!err)
            err = transaction.commit();
    }
    // Compares numbers, not ids: 4 pasted elements for 5 requested ones give true. It is set after
    // an error as well.
    if (options.isAnythingLeft)
        *options.isAnythingLeft = pasted.size() < static_cast<int>(cutting->cutRequest().size());
    return err;
}

Err IndependentCutting::deleteElementsAndChildrenSet(ADocument* doc, const kvo::Set<ElementId>& ids) {
    return doc->deleteElementsAndChildren(ids);
}
