// Panel families for the tiles of a pattern, and the panels placed on such tiles.
#define A_SOURCE "Elem\\Adaptive\\TilePatternTileFamily"
#include "Family/Family.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kernova/Sketches/CurveByPointsData.h"
#include "Kernova/Sketches/TilePatternFamily.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Envelope.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "Volumo/DividedSurface.h"

namespace {

using Positions = Arr<TilePatternType::Node>;

// ---- The points ----------------------------------------------------------------------------------------------------

Arr<ElementId> createPoints(ADocument* doc, Family* family, int count) {
    Arr<ElementId> ids;
    for (int i = 0; i < count; ++i) {
        const ReferencePoint* point = ReferencePoint::create(doc, Trf(), 0, nullptr, nullptr, ElementId());
        addNewElementToFamily(doc, family, point->getId());
        ids.push_back(point->getId());
    }
    return ids;
}

// Expects the id of a PointElement. For an id that finds none it only warns, so the callers' loops
// carry on with the next point.
void setFlexiblePoint(ADocument* doc, ElementId id, bool isAdaptive) {
    if (auto* point = doc->getElementAs<PointElement>(id))
        point->setFlexiblePoint(isAdaptive, true);
    else
        A_WARN("Could not find PointElement");
}

// A family without a cell gets a new one built from the ids and the pattern. An existing cell is
// kept along with its grid id, so only its pattern and points change. The ids must be in the order
// of the pattern's nodes, because the grid positions are later matched to them by index. Returns
// null only if creating the cell does.
TilePatternOwnerFamCell* createOrChangeCell(ADocument* doc, Family* family, const Arr<ElementId>& pointIds,
                                            ElementId patternId) {
    TilePatternOwnerFamCell* cell = getTilePatternOwnerFamCellFW(family);
    if (!cell)
        return createTilePatternOwnerFamCell(family, pointIds, patternId);
    AdaptiveOwnerFamBaseCell* points = getAdaptiveOwnerFamBaseCellFW(family);
    // This is a copy, so the loop below and the clearing of the list do not affect each other.
    const Arr<ElementId> former = points->getElementIds();
    for (int i = former.size() - 1; i >= 0; --i)
        setFlexiblePoint(doc, former[i], false);
    // The new points are made adaptive only after the former ones have been reset and the list
    // emptied, so the two sets never mix.
    cell->setTilePatternId(patternId);
    points->clearElementIds();
    for (ElementId id : pointIds)
        setFlexiblePoint(doc, id, true);
    return cell;
}

// ---- The grid ------------------------------------------------------------------------------------------------------

TilePatternGrid* getOrAddTilePatternGrid(ADocument* doc, TilePatternOwnerFamCell* cell, const Positions& positions) {
    // The cell remembers the grid, so one is added only while the cell has no valid grid id. A
    // null result covers every failure, and constrainPointsToGrid() turns it into an error.
    if (!doc || !cell)
        return nullptr;
    constexpr double kCellSize = 10.0;
    Envelope extent;
    for (const auto& [u, v] : positions)
        extent.updateEnvelopeForPnt({double(u), double(v)});
    // The count follows the span of the nodes, not their number. Nodes with u from 0 to 2 give 2 -
    // 0 + 2 = 4 divisions, and if all nodes share one u the result is still 2.
    const int numU = static_cast<int>(extent.getMax().u - extent.getMin().u) + 2;
    const int numV = static_cast<int>(extent.getMax().v - extent.getMin().v) + 2;
    if (!cell->getGridId().isValid()) {
        const TilePatternGrid* added = TilePatternGrid::addToFamilyDocument(doc, kCellSize, kCellSize, numU, numV);
        if (!added || !added->getId().isValid())
            return nullptr;
        cell->setGridId(added->getId());
    }
    auto* grid = doc->getElementAs<TilePatternGrid>(cell->getGridId());
    // Needed for a grid kept from an earlier pattern, whose divisions were counted for other
    // nodes. A grid just added already has these numbers.
    if (grid)
        grid->setNumDivisions(numU, numV);
    return grid;
}

// Point i is tied to position i, so both arrays must have the same length and order. The first
// point that cannot be attached ends the loop, and the points before it stay attached.
Err constrainPointsToGrid(const TilePatternGrid* grid, const Positions& positions, const Arr<ElementId>& pointIds) {
    if (!grid)
        return A_WARNED(Err_Failure, "NULL input to constrainPointsToGrid()");
    if (positions.size() != pointIds.size())
        return A_WARNED(Err_Failure, "The size of gridPositions array is diff from size of pointIds array");
    for (int i = 0; i < pointIds.size(); ++i) {
        Owner<PointElementReference> onGrid(
            new PointOnTilePatternGrid(grid->getId(), positions[i].first, positions[i].second));
        auto* point = grid->getDocument()->getElementAs<PointElement>(pointIds[i]);
        if (const Err err = point->setPointElementReference(std::move(onGrid), nullptr, false))
            return err;
    }
    return Err_Success;
}

// ---- Converting a document -----------------------------------------------------------------------------------------

Err convertDocToTilePatternTileFamily(ADocument* doc, const ElementId& patternId) {
    // The document, its family and the pattern's positions are all checked before the first
    // element is created, so a refusal up to that point leaves the document as it was.
    if (!doc)
        return A_WARNED(Err_Failure, "Invalid ADocument");
    if (!doc->getOwnerFamilyId().isValid())
        return A_WARNED(Err_Failure, "Invalid FamilyId");
    auto* family = doc->getElementAs<Family>(doc->getOwnerFamilyId());
    if (!family)
        return A_WARNED(Err_Failure, "Could not find owner family");
    const Positions positions = TilePatternGrid::getGridPositionsFromTilePatternId(doc, patternId);
    if (positions.empty())
        return A_WARNED(Err_Failure, "Invalid grid positions");

    // One point per node, in the order of the positions. They all start with the identity
    // transform and get their places only through the grid.
    const Arr<ElementId> pointIds = createPoints(doc, family, positions.size());
    TilePatternOwnerFamCell* cell = createOrChangeCell(doc, family, pointIds, patternId);
    if (!cell)
        return A_WARNED(Err_Failure, "Could not create or find Tile Cell");
    // A missing grid needs no test of its own here, since constrainPointsToGrid() reports null as
    // a failure.
    if (const Err err = constrainPointsToGrid(getOrAddTilePatternGrid(doc, cell, positions), positions, pointIds))
        return err;
    // The points have just been tied to the grid, so the document is regenerated before curves are
    // drawn through them.
    if (const Err err = doc->regenerate(RegenerateOptions("convertDocToTilePatternTileFamily")))
        return err;

    Arr<ElementId> lines;
    for (int i = 0; i < pointIds.size(); ++i) {
        CurveElem* line =
            CurveByPointsData::createThroughPointsInOrder(doc, {pointIds[i], pointIds[(i + 1) % pointIds.size()]});
        if (!line)
            return Err_Failure;
        addNewElementToFamily(doc, family, line->getId());
        line->setUserData(Owner<UserElemCurveData>(new SkeletonCurveData));
        markAllAtomsTouched(line, doc, nullptr);
        lines.push_back(line->getId());
    }
    // The lines are registered only once all of them exist, so a failure above adds no dummy
    // references. changeTilePatternFamilyPattern() reads this list to find the lines it has to
    // replace.
    for (ElementId id : lines)
        family->addDummyRefId(id, ElementId());
    return Err_Success;
}

}  // namespace

Err DLLAccess_TarnholdImpl::rebuildTilePatternFamily(ADocument* doc, const ElementId& patternId) {
    return convertDocToTilePatternTileFamily(doc, patternId);
}

// Builds the new outline beside the old one and removes the old lines only after that has worked.
Err DLLAccess_TarnholdImpl::changeTilePatternFamilyPattern(const ControlledDocAccess& doc, ElementId patternId) {
    auto* family = doc->getElementAs<Family>(doc->getOwnerFamilyId());
    ADocument* content = family ? family->getDocument() : nullptr;
    if (!content)
        return Err_Failure;
    const EarlierCalls::Whole call(content);
    Arr<ElementId> former;
    family->getDummyRefIds(&former);
    // The list is emptied first so that after the conversion it holds the new lines alone, not
    // mixed with the former ones.
    family->clearDummyRefs();
    if (const Err err = convertDocToTilePatternTileFamily(content, patternId)) {
        // The former lines have not been deleted at this point, so putting their ids back makes
        // the list valid again.
        family->clearDummyRefs();
        for (ElementId id : former)
            family->addDummyRefId(id, ElementId());
        return err;
    }
    // The copied ids are needed here because the family's list now names the new lines.
    content->deleteElementsAndChildren(former);
    return content->regenerate(RegenerateOptions("DLLAccess_TarnholdImpl::changeTilePatternFamilyPattern"));
}

// ---- Queries -------------------------------------------------------------------------------------------------------

bool DLLAccess_TarnholdImpl::hasTilePatternFamCell(const FamilyBase* family) {
    // Owner and loaded families keep the pattern in different kinds of cell, so the kind of family
    // decides which one is looked for.
    return isOwnerFamilyBase(family) ? hasTilePatternOwnerFamCell(family) : hasTilePatternLoadedFamCell(family);
}

// Meant for loaded families only: null or an owner family gives a warning and a default id. A
// loaded family without the cell gives the same id silently, as that is no error.
ElementId DLLAccess_TarnholdImpl::getTilePatternIdFromLoadedFamBase(const FamilyBase* family) {
    if (!family || isOwnerFamilyBase(family))
        return A_WARNED(ElementId(), family ? "Not a loaded Family Base?"
                                            : "NULL inputs to function getTilePatternIdFromLoadedFamBase()");
    const TilePatternLoadedFamCell* cell = getTilePatternLoadedFamCell(family);
    return cell ? cell->getTilePatternId() : ElementId();
}

// A default id means that the family has no owner cell or that no grid has been added to it yet.
ElementId DLLAccess_TarnholdImpl::getTilePatternGridIdFromOwnerFam(const FamilyBase* family) {
    const TilePatternOwnerFamCell* cell = getTilePatternOwnerFamCell(family);
    return cell ? cell->getGridId() : ElementId();
}
