/*
 * Fills a clipboard by cutting elements and finding an environment that can paste them, and pastes
 * it by running a fixed chain of steps on the new copies. Each thread keeps a map from clipboard
 * type to cutting, environment and carried elements, plus the type that is current.
 * copyToClipboard replaces an entry only once both objects exist, and pasteFromClipboard leaves it
 * in place. Both make their clipboard current through SetPasteClipboard, which restores the
 * previous type on every return path.
 */
#include "TovelDB/Pasting/PasteClipboard.h"

#include "Kernova/Datums/Storeys.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Copying/CopiesInOptions.h"
#include "TovelDB/Copying/PartsWithoutWhole.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementAndGRep.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/ComponentParts.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/NotedElements.h"
#include "TovelDB/Pasting/CuttingEnvironment.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/RemapHostObjs.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Transactions/Refusal.h"
#include "TovelDB/Views/DBView.h"

#include <unistd.h>

#include <algorithm>
#include <map>

A_CLASS_DEF(CuttingEnvironment, AObject, A_KIND_ONLY)

namespace {

struct Clipboard {
    Owner<ElementCutting> cutting;
    Owner<CuttingEnvironment> environment;  // refers to the cutting, so it is destroyed first
    CarriedElements carried;                // at the time of copying; the originals may change
};

// Each thread has its own clipboards, deleted when it ends. Those of the main thread are never deleted, because the
// module that created their contents is unloaded earlier.
class ThreadClipboards {
public:
    ~ThreadClipboards() {
        if (gettid() != getpid())
            delete m_all;
    }
    std::map<int, Clipboard>& get() const { return *m_all; }

private:
    std::map<int, Clipboard>* m_all = new std::map<int, Clipboard>;
};
std::map<int, Clipboard>& clipboards() {
    // Built on the first call in each thread, so what one thread copies can't be pasted from
    // another.
    static thread_local const ThreadClipboards own;
    return own.get();
}
thread_local ClipboardType::Enum s_current = ClipboardType::Elements;
thread_local int s_dummySketchPlaneCopy = DummySketchPlaneCopyMode::Kind1;

// The module may request once that more elements are cut.
Owner<CuttingEnvironment> makeEnvironment(ADocument* doc, const DBView* view, ElementCutting* cutting,
                                          ClipboardType::Enum clipboard, CuttingEnvOptionsOut* messages) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    if (!module)
        return nullptr;
    CuttingEnvRequest request;
    request.symbolCut = clipboard == ClipboardType::TransferStandards;
    Arr<ElementId> ids(cutting->cutRequest().begin(), cutting->cutRequest().end());
    const int numBefore = ids.size();
    // If the module refuses but has added to `ids`, the cutting is widened and the module asked
    // once more. With 3 elements before and 5 after, the first pass widens and the second sets
    // retryPass, which makes its refusal final; with 3 before and after, the first refusal is
    // final.
    for (;; request.retryPass = 1) {
        CuttingEnvOptionsOut refusals;  // specific to one kind of environment; others may still accept
        Owner<CuttingEnvironment> environment =
            module->newCuttingEnvironment(doc, view, cutting, &ids, &request, &refusals);
        if (environment)
            return environment;
        if (request.retryPass || ids.size() == numBefore) {
            if (messages)
                messages->add(refusals);
            return nullptr;
        }
        cutting->widen(kvo::Set<ElementId>(ids.begin(), ids.end()));
    }
}

// Deletes the remaining placeholders, with any elements that still need them.
void removePlaceholders(ADocument* doc, const ElementCutting& cutting) {
    const kvo::Set<ElementId> left = cutting.pastedTotalParentSet();
    if (left.empty())
        return;
    const RemapHostObjsContext context;
    RemapHostObjsContext::DeletionReport report;
    // The report looks up elements in the document, so it has to be computed while they still
    // exist.
    context.computeDeletionReport(doc, left, {}, &report);
    context.postDeletionWarning(doc, report);
    doc->deleteElementsAndChildren(left);
}

// The family that contains the elements; null for elements of a project.
const FamilyBase* findFamilyOf(const ElementCutting& cutting) {
    for (const ElementId id : cutting.cutRequest())
        if (const Element* copy = cutting.getCopy(id); copy && copy->getFamilyId().isValid())
            return cutting.getDocument()->getElementAs<FamilyBase>(copy->getFamilyId());
    return nullptr;
}

// Some elements of a family can't be pasted into other families or projects. Posts a warning.
bool isRefusedByFamily(ADocument* doc, const ElementCutting& cutting, ClipboardType::Enum clipboard) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    const FamilyBase *source = findFamilyOf(cutting), *target = doc->getOwnerFamilyBase();
    // Two projects give null on both sides and count as equal, so only pastes that leave a family,
    // enter one or go from one to another are checked.
    if (!module || source == target)
        return false;
    // Copies that weren't cut themselves came along with others, so they count as parents too.
    kvo::Set<ElementId> includedParents = cutting.cutParents();
    for (const auto& [id, copy] : cutting.getElementCopies())
        if (!cutting.cutElements().count(id))
            includedParents.insert(id);
    return module->checkPasteBetweenFamilies(cutting.getDocument(), doc, source, target, doc,
                                             cutting.getElementCopies(), clipboard == ClipboardType::TransferStandards,
                                             includedParents);
}

// Elements pasted into a view get the view's phase.
void enterPhase(const ADocument* doc, const DBView* view, const Arr<ElementId>& copies) {
    // Without a view, or with a view that has no phase, both phases of the copies stay as they
    // are.
    const ElementId phase = view ? view->getViewPhaseId() : ElementId();
    for (const ElementId id : copies) {
        // Some IDs may belong to copies that were deleted with the placeholders.
        Element* copy = doc->getElement(id);
        if (copy && phase.isValid() && copy->getCreatedPhaseId().isValid())
            copy->setPhaseCreated_(phase);
        if (copy && phase.isValid())
            copy->setPhaseDemolished_(ElementId());  // also for groups of which only the group was demolished
    }
}

}  // namespace

Err copyToClipboard(ADocument* doc, const DBView* view, const Arr<ElementId>& ids, CuttingEnvOptionsOut* messages,
                    ClipboardType::Enum clipboard) {
    const SetPasteClipboard current(doc, clipboard);
    kvo::Set<ElementId> toCopy(ids.begin(), ids.end());
    const EarlierCalls::Whole call(doc);
    for (const ElementId part : findPartsWithoutWhole(*doc, ids)) {
        toCopy.erase(part);
        if (messages)
            messages->add(kPartsGoWithWhole, part);
    }
    std::erase_if(toCopy, [&](ElementId id) {  // the type of an in-place component can only be copied with it
        const auto* type = doc->getElementAs<ElementType>(id);
        return type && type->getSymbolFamilyBase() && !type->canBeCopied();
    });
    Owner<ElementCutting> cutting(new ElementCutting(doc, toCopy, ElementCuttingOptions(), messages));
    // Parts without their whole and types that can't be copied were dropped above, so a request
    // that wasn't empty can still end here.
    if (cutting->cutRequest().empty())
        return Err_InvalidInput;
    Owner<CuttingEnvironment> environment = makeEnvironment(doc, view, cutting.get(), clipboard, messages);
    if (!environment)
        return Err_Failure;
    setClipboard(clipboard, std::move(cutting), std::move(environment));
    return Err_Success;
}

Err pasteFromClipboard(ADocument* doc, DBView* view, const PasteOptions& options, Arr<ElementId>* pastedIds,
                       ClipboardType::Enum clipboard) {
    const SetPasteClipboard current(doc, clipboard);
    // After this check the entry exists, so the operator[] lookups below don't insert an empty
    // one.
    if (!current || !getClipboard(doc, clipboard))
        return Err_NotFound;
    ElementCutting* cutting = clipboards()[clipboard].cutting.get();
    if (isRefusedByFamily(doc, *cutting, clipboard))
        return Err_Forbidden;
    CuttingEnvironment* environment = clipboards()[clipboard].environment.get();
    const SuppressNoteMoves leave;
    const EarlierCalls::Whole call(doc);
    Arr<ElementId> ids;
    const Err err = tryOrRefuse(doc, [&] {
        // The environment is kept between pastes, so the level is passed on every time, even an
        // invalid one; otherwise the level of the previous paste could remain.
        environment->setLevelId(options.levelId);
        kvo::Map<ElementId, ElementId> newToOld;
        double point[3] = {0, 0, 0};
        if (const Err err = environment->doInitialPasteWithTrf(doc, view, point, clipboard, options.mayCreateLevels,
                                                               nullptr, PreservationFlags(), options.trf, Trf(),
                                                               ElementId(), options.copying, &ids, &newToOld))
            return err;
        RemapHostObjsOptions remapping;
        remapping.m_pasteAlignedToLevelId = options.levelId;
        if (DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance())
            if (const Err err = module->remapHostObjsAfterPaste(doc, cutting, &remapping, view))
                return err;
        // Only after remapping, when a placeholder that is still there got no host. Called
        // earlier, this would also delete copies that could have been hosted.
        removePlaceholders(doc, *cutting);
        // Without a target level, a height in the transform is the user's own; with one, it is the
        // difference between levels. So z = 3 without a level skips the step below, while z = 3
        // with a level, or z = 0, runs it if the copies stay upright.
        const bool isRaisedByUser = !options.levelId.isValid() && !almostEqual(options.trf.getOrigin().z, 0.0);
        if (!isRaisedByUser && vecAlmostEqual(options.trf.getZ(), {0.0, 0.0, 1.0}))
            if (const Err err =
                    riseWithCarriers(doc, clipboards()[clipboard].carried, cutting->getPastedToOriginalMap()))
                return err;
        enterPhase(doc, view, ids);
        moveCopiesToActiveOption(doc, ids);
        return Err_Success;
    });
    if (err || !pastedIds)
        return err;
    // Appends to what the caller's list already holds, and leaves out copies that were deleted
    // again during the paste.
    std::copy_if(ids.begin(), ids.end(), std::back_inserter(*pastedIds),
                 [&](ElementId id) { return doc->getElement(id); });
    return Err_Success;
}

// ---- State -------------------------------------------------------------------------------------------------------

ElementCutting* getClipboardCutting(ClipboardType::Enum clipboard) {
    // Unlike operator[], find doesn't add an empty entry for a type that was never filled.
    const auto at = clipboards().find(clipboard);
    return at == clipboards().end() ? nullptr : at->second.cutting.get();
}

CuttingEnvironment* getClipboardEnvironment(ClipboardType::Enum clipboard) {
    const auto at = clipboards().find(clipboard);
    return at == clipboards().end() ? nullptr : at->second.environment.get();
}

ADocument* getClipboard(const ADocument*, ClipboardType::Enum clipboard) {
    const ElementCutting* cutting = getClipboardCutting(clipboard);
    return cutting ? cutting->getDocument() : nullptr;
}

void setClipboard(ClipboardType::Enum clipboard, Owner<ElementCutting> cutting, Owner<CuttingEnvironment> environment) {
    Clipboard& target = clipboards()[clipboard];
    // Reads the cutting, so it must come before the move below; the cutting can't be null.
    target.carried = findCarriedElements(*cutting->getDocument(), cutting->cutElements());
    // The old environment refers to the old cutting, so it has to be replaced while that cutting
    // still exists. The new cutting is still owned by the parameter at this point.
    target.environment = std::move(environment);
    target.cutting = std::move(cutting);
}

// Affects the calling thread only.
void clearClipboards() { clipboards().clear(); }

ClipboardType::Enum getPasteClipboardType(const ADocument*) { return s_current; }

// Saves the previous type so that objects can be nested: with Elements current, an inner one for
// TransferStandards switches to that and returns to Elements when it ends. They must be destroyed
// in reverse order of creation.
SetPasteClipboard::SetPasteClipboard(const ADocument*, ClipboardType::Enum clipboard)
    : m_previous(std::exchange(s_current, clipboard)) {}
// If no clipboard of this thread holds the cutting, the current type stays as it is.
SetPasteClipboard::SetPasteClipboard(const ADocument*, const ElementCutting* cutting, bool) : m_previous(s_current) {
    for (const auto& [type, clipboard] : clipboards())
        if (clipboard.cutting.get() == cutting)
            s_current = static_cast<ClipboardType::Enum>(type);
}
SetPasteClipboard::~SetPasteClipboard() { s_current = m_previous; }
// Tests the type that is current at the time of the call, which a nested object may have changed.
SetPasteClipboard::operator bool() const { return getClipboardCutting(s_current) != nullptr; }

int enableDummySketchPlaneCopy() { return s_dummySketchPlaneCopy; }
void setDummySketchPlaneCopy(int mode) { s_dummySketchPlaneCopy = mode; }
