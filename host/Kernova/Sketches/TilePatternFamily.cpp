/*
 * Places points on the nodes of a grid and ties a family to its tile pattern. A point stores the
 * id of its grid and two indices, and works out its position from the grid's cell sizes each time
 * it is asked. The two kinds of cell also keep ids, report them as references and check them when
 * elements are deleted. Creating the owner cell records only the pattern, so the grid has to be
 * set on it afterwards.
 */
#include "Kernova/Sketches/TilePatternFamily.h"

#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Validation.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBase.h"

A_CLASS_DEF(TilePatternGrid, Element, A_CREATE)
A_FIELDS(TilePatternGrid, 1, A_F(m_cellWidth), A_F(m_cellHeight), A_F(m_numU), A_F(m_numV))
A_CLASS_DEF(PointOnTilePatternGrid, PointElementReference, A_CREATE)
A_FIELDS(PointOnTilePatternGrid, 1, A_F(m_gridId), A_F(m_u), A_F(m_v))
A_CLASS_DEF(SkeletonCurveData, UserElemCurveData, A_CREATE)
A_FIELDS(SkeletonCurveData, 1)
A_CLASS_DEF(TilePatternOwnerFamCell, Cell, A_CREATE)
A_FIELDS(TilePatternOwnerFamCell, 1, A_F(m_patternId), A_F(m_gridId))
A_CLASS_DEF(TilePatternLoadedFamCell, Cell, A_CREATE)
A_FIELDS(TilePatternLoadedFamCell, 1, A_F(m_patternId))

// ---- The grid ------------------------------------------------------------------------------------------------------

TilePatternGrid* TilePatternGrid::addToFamilyDocument(ADocument* doc, double cellWidth, double cellHeight, int numU,
                                                      int numV) {
    // Both sizes are checked before anything is allocated, so a refusal leaves the document
    // unchanged.
    if (!DoubleValidation::isLength_(cellWidth) || !DoubleValidation::isLength_(cellHeight) || cellWidth <= 0 ||
        cellHeight <= 0)
        return nullptr;
    auto* grid = new TilePatternGrid(doc);
    grid->m_cellWidth = cellWidth;
    grid->m_cellHeight = cellHeight;
    grid->m_numU = numU;
    grid->m_numV = numV;
    doc->addElement(grid);
    // Without an owner family the grid is still added to the document and returned.
    if (FamilyBase* family = doc->getOwnerFamilyBase())
        addNewElementToFamily(doc, family, grid->getId());
    return grid;
}

Arr<TilePatternType::Node> TilePatternGrid::getGridPositionsFromTilePatternId(const ControlledConstDocAccess& doc,
                                                                              ElementId patternId) {
    const auto* pattern = doc->getElementAs<TilePatternType>(patternId);
    return pattern ? pattern->getNodes() : Arr<TilePatternType::Node>();
}

void TilePatternGrid::setNumDivisions(int numU, int numV) {
    if (numU == m_numU && numV == m_numV)
        return;
    preTouch();
    m_numU = numU;
    m_numV = numV;
    // Points on the grid name this atom as their parent in addParents, so marking it has them
    // placed again. The early return above spares them that when neither count changes.
    markAtomTouched(AtomType::Finish);
}

FamilyHelper* TilePatternGrid::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* TilePatternGrid::getFamilyHelper() const { return SilentFamilyHelper::get(); }

Err PointOnTilePatternGrid::getTrf(Trf& trf, Owner<FailureMessage>&, bool*, Arr<double>*) const {
    const auto* grid = getDocument_()->getElementAs<TilePatternGrid>(m_gridId);
    // Without its grid a point has no position, so trf is left as it was and the caller gets an
    // error.
    if (!grid)
        return Err_Failure;
    // A pure translation, without rotation. With cells 2 wide and 3 high, node (1, 2) lies at (2,
    // 6, 0).
    trf = Trf::translation(grid->getNode(m_u, m_v));
    return Err_Success;
}

void PointOnTilePatternGrid::addParents(Arr<Atom>* parents) const {
    parents->push_back(Atom(AtomType::Finish, m_gridId));
}

// ---- Cells of families ---------------------------------------------------------------------------------------------

void TilePatternOwnerFamCell::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*,
                                                 DependencySets*, kvo::Set<ElementId>* referenced) const {
    // The grid's id is unset until setGridId is called and again after the grid was deleted, so
    // each id is tested before it is reported.
    for (ElementId id : {m_patternId, m_gridId})
        if (referenced && id.isValid())
            referenced->insert(id);
}

bool TilePatternOwnerFamCell::updateForDeletion(Element*, UpdateForDeletionArgs*,
                                                const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    preTouchElement();
    if (isDeleted(m_gridId))
        m_gridId = ElementId();
    // The result depends on the pattern alone. If only the grid is deleted, its id is cleared
    // above and this returns false.
    return isDeleted(m_patternId);
}

void TilePatternLoadedFamCell::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*,
                                                  DependencySets*, kvo::Set<ElementId>* referenced) const {
    if (referenced && m_patternId.isValid())
        referenced->insert(m_patternId);
}

bool TilePatternLoadedFamCell::updateForDeletion(Element*, UpdateForDeletionArgs*,
                                                 const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    // No field changes here, so the element needs no preTouch, unlike in the owner cell.
    return isDeleted(m_patternId);
}

TilePatternOwnerFamCell* createTilePatternOwnerFamCell(FamilyBase* family, const Arr<ElementId>& pointIds,
                                                       ElementId patternId) {
    ADocument* doc = family->getDocument();
    addAdaptiveOwnerFamCell(doc);
    auto* cell = new TilePatternOwnerFamCell;
    cell->m_patternId = patternId;
    family->addCell(cell);
    // The order of the ids is the order in which the points are made adaptive. Ids that don't
    // belong to a point are skipped.
    for (ElementId id : pointIds)
        if (auto* point = doc->getElementAs<PointElement>(id))
            point->setFlexiblePoint(true, true);
    return cell;
}

const TilePatternOwnerFamCell* getTilePatternOwnerFamCell(const FamilyBase* family) {
    return family ? family->getCells().getUniqueCell<TilePatternOwnerFamCell>() : nullptr;
}

// A family without the cell, or a null one, gives null and isn't touched. Otherwise preTouch comes
// before the writable pointer is handed out, because the setters of the cell don't call it
// themselves.
TilePatternOwnerFamCell* getTilePatternOwnerFamCellFW(FamilyBase* family) {
    if (!getTilePatternOwnerFamCell(family))
        return nullptr;
    family->preTouch();
    return const_cast<TilePatternOwnerFamCell*>(getTilePatternOwnerFamCell(family));
}

const TilePatternLoadedFamCell* getTilePatternLoadedFamCell(const FamilyBase* family) {
    return family ? family->getCells().getUniqueCell<TilePatternLoadedFamCell>() : nullptr;
}
