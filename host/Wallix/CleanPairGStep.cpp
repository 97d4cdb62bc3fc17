/*
 * Stores a join as two steps, one in each element, that name each other by id. Both steps
 * regenerate, but only the element that yields subtracts the other's solid, so the shared volume
 * is removed once. Separating a pair also leaves a mark on its columns, which automatic joining
 * respects until the pair is joined again.
 */
#include "Wallix/CleanPairGStep.h"

#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/HostSolids.h"
#include "Wallix/VWall.h"

A_CLASS_DEF(CleanPairGStep, PairBaseGStep, A_CREATE)
A_FIELDS(CleanPairGStep, 1)

namespace {

// Its presence excludes the element from automatic joining.
class NoAutojoinCell : public Cell {
    A_CLASS(NoAutojoinCell)
public:
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
};
A_CLASS_DEF(NoAutojoinCell, Cell, A_CREATE)
A_FIELDS(NoAutojoinCell, 1)

// Adds the element's current solids, or those after a list of its steps. Fails if there are none.
Err addClosedSolids(const Element* element, GStepType::Enum afterList, OwnerArr<ElemGeometry>* solids) {
    OwnerArr<ElemGeometry> all;
    ElemGeometry::makeElemGeometries(element, &all, afterList);
    // The caller's list may already hold solids, so success means that it has grown, not that it
    // isn't empty.
    const int numBefore = solids->size();
    for (const ElemGeometry* solid : all)
        if (solid->getGeometry()->hasFaces() && !solid->getGeometry()->isGeometryOpen())
            solids->append(new ElemGeometry(*solid));
    return solids->size() > numBefore ? Err_Success : Err_Failure;
}

}  // namespace

// ---- The steps of the two elements --------------------------------------------------------------------------------

const CleanPairGStep* CleanPairGStep::getCleanPairStep(const Element* element, ElementId withId, int* index) {
    const auto* step = findPairStep<CleanPairGStep>(element, withId);
    int list = 0;
    // `index` is written only if there is a step; otherwise the caller's value stays.
    if (step && index)
        element->getGeomSteps().findGStepIdxAndList(step->getId(), index, &list);
    return step;
}
bool CleanPairGStep::cleaningWith(const Element* element, ElementId withId) {
    // An invalid id would make getCleanPairStep return the element's first step, and so report a
    // join with an element that doesn't exist.
    return withId.isValid() && getCleanPairStep(element, withId);
}
bool CleanPairGStep::cleaningWith(const Element* element, const Element* with, int* index) {
    return with && with->getId().isValid() && getCleanPairStep(element, with->getId(), index);
}

// Adds to the set without clearing it, so callers can collect the partners of several elements, or
// add them to other candidates.
void CleanPairGStep::getAllCleaningWithIds(const Element* element, kvo::Set<ElementId>* ids) {
    if (element && element->hasGeomSteps())
        for (const GeomStep* step : element->getGeomSteps().getGList(GStepType::Join))
            if (const auto* pair = asKindOf<CleanPairGStep>(step))
                ids->insert(pair->getWithId());
}

Err CleanPairGStep::addCleanPairStep(Element* element, ElementId withId) {
    return addPairStep(element, Owner<PairBaseGStep>(new CleanPairGStep(element, withId)));
}
bool CleanPairGStep::removeCleanPairStep(Element* element, ElementId withId) {
    // Without the check of the id, -1 would remove the element's first join.
    return withId.isValid() && removePairStep(element, getCleanPairStep(element, withId));
}

namespace {

// Architectural columns are joined to their walls automatically unless the user has separated them.
void storeAutojoinChoice(Element* a, Element* b, bool isApart) {
    // Only columns carry the mark, so separating two walls stores nothing.
    for (Element* element : {a, b})
        if (element->getCategoryId() == OST_Columns)
            CleanPairGStep::setDoNotAutojoin(element, isApart);
}

}  // namespace

Err CleanPairGStep::addCleanPair(Element* a, Element* b) {
    // Clears the mark that an earlier removeCleanPair has left on a column.
    storeAutojoinChoice(a, b, false);
    const Err err = addCleanPairStep(a, b->getId());
    return err ? err : addCleanPairStep(b, a->getId());
}
bool CleanPairGStep::removeCleanPair(Element* a, Element* b) {
    // Both calls are made before the results are combined. Inside one `||`, success of the first
    // would skip the second and leave a step on `b`.
    const bool wasThere = removeCleanPairStep(a, b->getId()), wasOtherThere = removeCleanPairStep(b, a->getId());
    // The mark is set only if there was a join to remove. Code that unjoins a column without a
    // decision by the user calls removeCleanPairStep for each element instead, which sets no mark.
    if (wasThere || wasOtherThere)
        storeAutojoinChoice(a, b, true);
    return wasThere || wasOtherThere;
}

// An architectural column yields to its wall, whichever is older. In all other cases, the older element keeps the
// shared volume.
static bool yieldsTo(const Element& element, const Element& other) {
    const bool isColumn = element.getCategoryId() == OST_Columns;
    // For two different elements, exactly one yields. A column with id 5 yields to a wall with id
    // 9, although it is older; of two walls with ids 5 and 9, the one with id 9 yields.
    return isColumn != (other.getCategoryId() == OST_Columns) ? isColumn : other.getId() < element.getId();
}

bool CleanPairGStep::isColumnInWall() const {
    return getElement()->getCategoryId() == OST_Columns && asKindOf<VWall>(getOtherElement(getWithId()));
}

// Walls don't depend on the columns in them, so a column can depend on the corners and openings of its walls.
GStepType::Enum CleanPairGStep::getStateOfOther() const {
    // In other pairs, either element may have to read its partner, so both use the state after the
    // Element steps. Reading each other's joined state would be circular.
    return isColumnInWall() ? GStepType::Cut : GStepType::Element;
}

OwnerArr<Geometry> CleanPairGStep::makeSolidsOfOther() const {
    // The wall's solids are made for the place of the column's own solids. A column without
    // graphics has none to pass on, so the general method is used.
    if (!isColumnInWall() || !getElement()->getGRep())
        return PairBaseGStep::makeSolidsOfOther();
    return makeHostSolidsAt(*getOtherElement(getWithId()), findSolids(*getElement()->getGRep()));
}

// Does nothing if one of them cuts the other anyway.
Err CleanPairGStep::regen(Element* element) {
    const Element* other = getOtherElement(getWithId());
    // Checked in both directions, because either element may be the one that cuts.
    const bool isCut = CutPairGStep::cuttingWith(element, other) || CutPairGStep::cuttingWith(other, element);
    // The element that keeps the volume also gets here through its own step, and succeeds without
    // a change.
    return other && !isCut && yieldsTo(*element, *other) ? subtractOther(element) : Err_Success;
}

// ---- Queries for joining elements ---------------------------------------------------------------------------------

Err CleanPairGStep::getConstGeomForCleaning(const Element* element, OwnerArr<ElemGeometry>* solids) {
    return addClosedSolids(element, GStepType::Element, solids);
}

Err CleanPairGStep::getNonConstGeomForCleaning(Element* element, Arr<Geometry*>* solids) {
    // Unlike getConstGeomForCleaning, this search doesn't check whether a solid has faces or is
    // closed.
    const kvo::Closure1<const GNode*, int> isSolid = [](const GNode* node) -> int {
        return asKindOf<const Geometry>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
    };
    Arr<GNode*> nodes;
    if (element->getGRep())
        parseForGNodes_(element->getGRepForWrite(), isSolid, &nodes);
    // The cast relies on isSolid, which takes only Geometry nodes. The pointers lead into the
    // element's graphics, so the caller must not delete them.
    for (GNode* node : nodes)
        solids->push_back(static_cast<Geometry*>(node));
    return nodes.empty() ? Err_Failure : Err_Success;
}

Err CleanPairGStep::areGRepsDisjoint(const Element* a, const Element* b, bool* disjoint) {
    OwnerArr<ElemGeometry> solidsOfA, solidsOfB;
    if (addClosedSolids(a, {}, &solidsOfA) || addClosedSolids(b, {}, &solidsOfB))
        return Err_Failure;
    *disjoint = false;
    for (const ElemGeometry* solidOfA : solidsOfA)
        for (const ElemGeometry* solidOfB : solidsOfB) {
            // Both models are made anew for each pair, because the intersection overwrites the
            // first and consumes the second.
            Owner<Geometry> common = solidOfA->makeModelGeometry(), other = solidOfB->makeModelGeometry();
            if (!common || !other)
                return Err_Failure;
            if (const Err err =
                    booleanSolidsAbsorbSecondOperand(common.get(), std::move(other), BooleanOperation::Intersection))
                return err;
            // One common part settles the question, and `*disjoint` is still false from above. It
            // becomes true only after the last pair, so an error never reports disjoint elements.
            if (common->hasFaces())
                return Err_Success;
        }
    *disjoint = true;
    return Err_Success;
}

// Accepts null, which counts as not excluded; setDoNotAutojoin needs an element.
bool CleanPairGStep::doNotAutojoinIsSet(const Element* element) {
    return element && element->getCells().getUniqueCell<NoAutojoinCell>();
}

void CleanPairGStep::setDoNotAutojoin(Element* element, bool set) {
    // The presence of the cell is the whole state. Comparing first avoids a second cell, and
    // leaves the element alone if nothing changes.
    const auto* cell = element->getCells().getUniqueCell<NoAutojoinCell>();
    if (set && !cell)
        element->addCell(new NoAutojoinCell);
    else if (!set && cell)
        element->removeCell(cell);
}
