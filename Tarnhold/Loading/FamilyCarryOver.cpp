// Carries side data of a family over to a loaded family: preview views, size tables, adaptive
// points, trivial parameter ids and parameter order. The functions share no state and don't call
// each other; each reads from the source and writes to the destination. An element id of the
// family document means nothing in the host, so ids are translated with a small-to-big map, from
// family document to host. Built-in parameters, which have negative ids, and core elements may
// keep their ids.
#define A_SOURCE "Elem\\FamilyUI"
#include "Loading/FamilyCarryOver.h"

#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kernova/Sketches/TilePatternFamily.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/FamilyParamUtil.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Parameters/FamilyParamsOrderCell.h"
#include "TovelDB/Parameters/FamilySizeTableManager.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DBViewType.h"
#include "TovelDB/Views/Viewer.h"

namespace {

// Copies plain values, so the result doesn't refer to the view. The view must have a type and a
// viewer, as both are dereferenced here; the caller tests for them.
Owner<DBViewInfoForPreview> describeView(const DBView& view) {
    Owner<DBViewInfoForPreview> info(new DBViewInfoForPreview);
    info->m_name = view.getName();
    info->m_viewType = view.getViewType();
    info->m_viewFamily = view.getDBViewType()->getViewFamily();
    info->m_targetPos = view.getViewer()->getTargetPos();
    info->m_scale = view.getViewScale_();
    info->m_origin = view.getDeprecatedViewOrigin();
    view.getViewDirections(&info->m_right, &info->m_up, nullptr);
    return info;
}

}  // namespace

void computeAndSetDBViewInfoForPreview(const FamilyBase* source, FamilyBase* destination) {
    OwnerArr<DBViewInfoForPreview>& infos = destination->getDBViewInfoForPreviewFW();
    // Emptied first, so a repeated call doesn't pile up entries, and a source without usable views
    // leaves an empty list.
    infos = {};
    for (const auto& [id, index] : source->getContents()) {
        const auto* view = source->getDocument()->getElementAs<DBView>(id);
        // Other contents, unplaced views and views without a type are normal and skipped silently.
        // A placed view without a viewer is unexpected, so that case warns.
        if (!view || view->isUnplaced_() || !view->getDBViewType())
            continue;
        if (view->getViewer())
            infos.append(describeView(*view));
        else
            A_WARN("DBView does not have a Viewer?");
    }
}

void copySizeTables(const FamilyBase* source, FamilyBase* destination) {
    const auto find = [](const FamilyBase* family) {
        return FamilySizeTableManager::getFamilySizeTableManager(family->getDocument(), family->getId());
    };
    const FamilySizeTableManager* tables = find(source);
    // A source without tables leaves the destination's tables as they are.
    if (!tables)
        return;
    if (const FamilySizeTableManager* own = find(destination))
        destination->removeCell(own);
    destination->addCell(copyObject(*tables).release());
}

void generateAndAddAdaptiveLoadedFamBaseCellToNewFam(const FamilyBase* source, FamilyBase* newFamily,
                                                     const kvo::Map<ElementId, ElementId>* small2Big) {
    if (!source || !newFamily) {
        A_WARN("NULL inputs to function generateAndAddAdaptiveLoadedFamBaseCellToNewFam()");
        return;
    }
    const AdaptiveOwnerFamBaseCell* points = getAdaptiveOwnerFamBaseCell(source);
    if (!points)
        return;
    // An existing cell is kept, and the tile pattern below is then skipped as well.
    if (hasAdaptiveLoadedFamBaseCell(newFamily)) {
        A_WARN("Already has LoadedFamilyCell?");
        return;
    }
    Owner<AdaptiveLoadedFamBaseCell> cell;
    points->generateLoadedFamCell(&cell, small2Big);
    newFamily->addCell(cell.release());
    // The pattern id belongs to the source document, so the type is matched by its pattern value
    // instead. The hardcoded types are created before the search so that it can find them. Without
    // a match, the family gets no tile pattern cell.
    if (const TilePatternOwnerFamCell* tiles = getTilePatternOwnerFamCell(source)) {
        const auto* pattern = source->getDocument()->getElementAs<TilePatternType>(tiles->getTilePatternId());
        ADocument* doc = newFamily->getDocument();
        TilePatternType::createHardcodedTilePatternTypes(doc);
        if (const TilePatternType* same = pattern ? TilePatternType::find(doc, pattern->getPattern()) : nullptr)
            newFamily->addCell(new TilePatternLoadedFamCell(same->getId()));
    }
}

void remapTrivialParamIds(const FamilyBase* source, FamilyBase* destination) {
    kvo::Set<ElementId> ids;
    computeTrivialParamIds(source, &ids);
    const FamilyDocument* record = destination->getFamilyDocument();
    // For the same family the ids are already right. Without a FamilyDocument there is no map, so
    // the ids are stored untranslated after a warning.
    if (source == destination || !record) {
        if (source != destination)
            A_WARN("Expected Dst Fam to have a FamilyDocument");
        destination->setTrivialParamIds(ids);
        return;
    }
    kvo::Set<ElementId> mapped;
    for (ElementId id : ids) {
        const ElementId* big = kvo::find(record->getSmall2BigMap(), id);
        // For example, -1001 stays -1001, 57 with the map entry 57 to 9120 becomes 9120, and 58
        // without an entry is dropped with a warning, unless it is a core id.
        if (id.getInt() < 0 || CoreHelper::isCoreId_(destination->getDocument(), id))
            mapped.insert(id);
        else if (big)
            mapped.insert(*big);
        else
            A_WARN("Trivial paramId not in map.");
    }
    destination->setTrivialParamIds(mapped);
}

void copyFamilyParamsOrder(const FamilyBase* source, FamilyBase* destination,
                           const kvo::Map<ElementId, ElementId>& small2Big) {
    if (FamilyParamsOrderCell::hasCell(destination))
        return;
    Arr<ElementId> order;
    for (ElementId id : getAllFamilyParamsInOrder(source, true)) {
        const Element* element = id.getInt() < 0 ? nullptr : source->getDocument()->getElement(id);
        // The map comes first, so a parameter with a counterpart gets its host id. Without one, an
        // id is kept if it is negative, has no element in the source document, or belongs to a
        // core element. Others are left out, and the rest keep their relative order.
        if (const ElementId* big = kvo::find(small2Big, id))
            order.append(*big);
        else if (!element || CoreHelper::isCore_(element))
            order.append(id);
        else
            A_WARN_SEVERITY(5, AString::format("The param %d of owner family cannot be found in small2bigMap!!! It's "
                                               "neither a built-in param nor a core element: ",
                                               id.getInt()));
    }
    FamilyParamsOrderCell::create(destination)->setupParamsOrder(destination, order);
}
