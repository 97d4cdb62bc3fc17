// Completes a family document after a family was copied into it.
#define A_SOURCE "Elem\\FamilyUI"
#include "Family/Family.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kernova/Sketches/TilePatternFamily.h"
#include "Loading/FamilySaving.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/SlaveTrackerCell.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Views/DBDrawing.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DocumentPreviewSettings.h"
#include "TovelDB/Views/Viewport.h"
#include "Types/FamilySymbol.h"

namespace {

// Of the suitable preview views, the first for an annotation family, and the best for other families.
ElementId findPreviewView(ADocument& doc, const DocumentPreviewSettings& settings, bool isTwoDimensional) {
    // Stays invalid if no drawing has a suitable view; choosePreviewView() then sets no preview
    // view.
    ElementId best;
    for (const DBDrawing* drawing : doc.getAllDBDrawings()) {
        const Viewport* viewport = drawing->getBaseViewport();
        const auto* view = viewport ? doc.getElementAs<DBView>(viewport->getDBViewId()) : nullptr;
        if (!view) {
            A_WARN("should not happen");
            continue;
        }
        if (!DocumentPreviewSettings::isViewIdValidForPreview(&doc, view->getId()))
            continue;
        bool isFinal = false;
        // isBetterMatch4FSP() compares a view with the best so far, so the first valid view is
        // taken without asking it. A later call can set isFinal, which ends the search early.
        if (!best.isValid() || settings.isBetterMatch4FSP(view, best, &isFinal))
            best = view->getId();
        if (isTwoDimensional || isFinal)
            break;
    }
    return best;
}

}  // namespace

// An element gets at most one of three treatments, picked by its class or, failing that, by its
// cell. Only views are affected by `detach`.
void prepareElementForNewDocument(ADocument* doc, Element* element, bool detach) {
    if (auto* view = asKindOf<DBView>(element)) {
        // The drawn records are cleared while the view still has its document, before setADoc()
        // takes it away.
        if (detach)
            view->clearDrawnElemRecs();
        view->setADoc(detach ? nullptr : doc);
    } else if (auto* type = asKindOf<FamilySymbol>(element)) {
        type->invalidateNonBRepGeomIdsCache();
    } else if (element && element->getCells().getUniqueCell<SlaveTrackerCell>()) {
        // Write access is requested only after the read-only lookup has found the cell, so
        // elements without it aren't opened for writing.
        element->getCellsForWrite().getUniqueCellFW<SlaveTrackerCell>()->invalidateComplexSortOrder_();
    }
}

// previewViewId is an id of the source, so it is translated with idMap, for example from 120 to 15
// if the map holds that pair. A translated view wins over a search. Without an id, or without a
// mapping for it, findPreviewView() searches the target instead.
void choosePreviewView(ADocument* target, ElementId previewViewId, const kvo::Map<ElementId, ElementId>& idMap,
                       bool isTwoDimensional) {
    ElementId viewId;
    if (previewViewId.isValid()) {
        if (const ElementId* mapped = kvo::find(idMap, previewViewId))
            viewId = *mapped;
        else
            A_WARN("Could not find mapping to previewId");
    }
    auto* settings = AppInfo::getOrCreate<DocumentPreviewSettings>(target, AppInfoType::PreviewSettings);
    if (!A_ASSERT(settings))
        return;
    if (!viewId.isValid())
        viewId = findPreviewView(*target, *settings, isTwoDimensional);
    if (!viewId.isValid()) {
        A_WARN("Uugh - could not find a preview-worthy view");
        return;
    }
    settings->setPreviewDBViewID(viewId);
    settings->setForceUpdatePreview(true);
}

// sourceFamily is read without a check and must not be null. A document without an owner family is
// reported and left unchanged.
void finishLoadedFamilyDocument(ADocument* doc, const FamilyBase* sourceFamily) {
    FamilyBase* family = doc->getOwnerFamilyBase();
    if (!family) {
        A_WARN("Expect a valid pointer to FamilyBase.");
        return;
    }
    // The owner family starts as one that was never loaded, whatever versions it had before. Only
    // the shared flag follows the source.
    family->setAppVersionAtLoadFam(FamilyBase::NeverLoaded);
    family->setAppVersionAtInitialLoadFam(FamilyBase::NeverLoaded);
    family->setShared(sourceFamily->isShared());
}

void removeAdaptiveLoadedFamBaseCellFromFam(FamilyBase* family) {
    // The null test must come first. The condition covers two cases, which the message tells
    // apart.
    if (!family || !isOwnerFamilyBase(family)) {
        A_WARN(family ? "Not an owner family?" : "NULL inputs to function removeAdaptiveLoadedFamBaseCellFromFam()");
        return;
    }
    if (const AdaptiveLoadedFamBaseCell* cell = getAdaptiveLoadedFamBaseCell(family))
        family->removeCell(cell);
    if (const TilePatternLoadedFamCell* cell = getTilePatternLoadedFamCell(family))
        family->removeCell(cell);
}

bool mustBeShared(const FamilyBase* family, const ADocument* doc) {
    const Family* owner = getOwnerFamily(doc);
    // Inside a 2D model family for trusses, framing families that aren't 2D themselves must be
    // shared. If the document has no owner family, only the rule for elevation marks below can
    // apply.
    if (owner && owner->is2d() && owner->isModel() && owner->getFamilyCategoryId() == OST_Truss && !family->is2d() &&
        family->getFamilyCategoryId() == OST_StructuralFraming)
        return true;
    // The pointers of a mark are placed individually.
    return family->getFamilyCategoryId() == OST_ElevationMarks && !family->isElevationMarkBody();
}

void shareFamiliesThatMustBeShared(ADocument* doc) {
    for (ElemIter it(*doc, Family::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        auto* family = doc->getElementAs<Family>(it.elementId());
        // The owner family, in-place families and families already shared are ruled out first, so
        // setShared() is called only where it changes the flag.
        if (!isOwnerFamilyBase(family) && !family->isInPlace() && !family->isShared() && mustBeShared(family, doc))
            family->setShared(true);
    }
}
