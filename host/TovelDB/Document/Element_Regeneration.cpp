// Regeneration, deletion and copying of elements. The base forwards each call to the geometry steps and cells.
#include "Kernova/Instances/Instance.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/CellWalk.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/InternalSteps.h"
#include "TovelDB/Regeneration/OwnRegeneration.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Views/CategoryElem.h"

// The cells in the element's list and its connector manager, which is stored separately.
template <class Visit>
static void visitAllCells(const Element& element, const Visit& visit) {
    // Listed cells come first and the connector manager last. Steps, atoms, deletion and copying
    // all use this walk, so the manager receives the same calls as a cell in the list.
    visitCells(element.getCells(), visit);
    // The const is cast away because one walk serves both the queries and the calls that change
    // cells, such as onFinishStep and updateForDeletion. Const methods here take the cell as const
    // again in their lambdas.
    if (const ConnectorManager* connectors = element.getConnectorManager())
        visit(const_cast<ConnectorManager&>(*connectors));
}

// ---- Steps and atoms ---------------------------------------------------------------------------------------------

void Element::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    if (hasGeomSteps())
        getGeomSteps().getDetermRegenSteps(steps);
    visitAllCells(*this, [&](const CellInterface& cell) { cell.getDetermRegenSteps(this, steps); });
    // Appended after the steps of the geometry and of the cells, so the finish step is the last in
    // the list.
    steps->append(makeFinishStep(*this));
}

// getDetermRegenSteps hands out raw pointers to its steps. This form moves them into an owning
// array, so the caller has nothing to delete.
OwnerArr<RegenStep> Element::getDetermRegenStepsPublic() const {
    Arr<RegenStep*> made;
    getDetermRegenSteps(&made);
    OwnerArr<RegenStep> steps;
    for (RegenStep* step : made)
        steps.append(step);
    return steps;
}

void Element::getAllAtoms(Arr<Atom>* atoms) const {
    if (hasGeomSteps()) {
        for (GeomStepListIter it(getGeomSteps()); !it.isDone(); it.increment())
            atoms->append(it.getGStep()->getAtom());
    }
    visitAllCells(*this, [&](const CellInterface& cell) { cell.getAllAtoms(this, atoms); });
    // These two atoms are added even if the element has neither geometry steps nor cells, so the
    // list never comes back empty.
    atoms->append(Atom(AtomType::Finish, m_id));
    atoms->append(Atom(AtomType::Appearance, m_id));
}

// Does one of two jobs. With a parents array it only collects what the finish step depends on,
// runs nothing and returns success. With null it runs the finish step of the cells.
Err Element::finishOrGetParents(Arr<Atom>* parents) {
    Err result = Err_Success;
    visitAllCells(*this, [&](CellInterface& cell) {
        // After the first failure the walk still goes on, but no further cell is finished, and
        // that first error is the one returned.
        if (parents)
            cell.addFinishParents(this, parents);
        else if (result == Err_Success)
            result = cell.onFinishStep(this);
    });
    return result;
}

bool Element::propagateStep(const Atom& atom, RegenStepRepository* repository, bool secondPass, int mode) const {
    bool added = false;
    visitAllCells(*this, [&](const CellInterface& cell) {
        // The call stands on the right of |=, so each cell sees the atom even when an earlier one
        // has already added steps. A short-circuiting || would skip the later cells.
        added |= cell.propagateStep(this, atom, repository, secondPass, mode);
    });
    return added;
}

void Element::getNonDetermPropChildren(kvo::Set<ElementId>* children) const {
    visitAllCells(*this, [&](const CellInterface& cell) { cell.getNonDetermPropChildren(this, children); });
}

void Element::getDependencyParents(kvo::Set<ElementId>* parents) const {
    visitAllCells(*this, [&](const CellInterface& cell) { cell.getDependencyParents(this, parents); });
}

TrueFalseMaybe Element::usePretouchAsStepDidNothingCriterionAtomic() const { return TrueFalseMaybe::Maybe; }

// ---- Deletion ----------------------------------------------------------------------------------------------------

namespace {

Arr<ElementId> getOwnValueParams(const Element& element) {
    // The ids are copied into an array of their own, which lets forgetOwnValues remove entries
    // from the stores while it goes through them.
    Arr<ElementId> ids;
    element.getIntParams().listParams(&ids);
    element.getDoubleParams().listParams(&ids);
    element.getAStringParams().listParams(&ids);
    element.getElementIdParams().listParams(&ids);
    return ids;
}

// Adds the parameters whose values the element stores, and the elements that those values refer to.
void addOwnValueParents(const Element& element, kvo::Set<ElementId>* referenced) {
    for (ElementId paramId : getOwnValueParams(element)) {
        const ElementId* value = element.getElementIdParams().getParam(paramId);
        // Ids below zero don't name elements that can be deleted and are left out. A parameter 300
        // with the value -1 adds only 300; a parameter -5 with the value 1200 adds only 1200.
        for (ElementId id : {paramId, value ? *value : ElementId()})
            if (id.getInt() >= 0)
                referenced->insert(id);
    }
}

// Removes the values of deleted parameters, and clears references to deleted elements.
void forgetOwnValues(Element* element, const kvo::Closure1<ElementId, bool>& isDeleted) {
    for (ElementId paramId : getOwnValueParams(*element)) {
        const ElementId* value = element->getElementIdParams().getParam(paramId);
        // The list of ids doesn't tell which store an id came from, so a deleted parameter is
        // removed from all four. If only the value's element is deleted, the parameter stays and
        // its reference is emptied.
        if (paramId.getInt() >= 0 && isDeleted(paramId)) {
            element->removeParamInt(paramId);
            element->removeParamDouble(paramId);
            element->removeParamAString(paramId);
            element->removeParamElementId(paramId);
        } else if (value && value->getInt() >= 0 && isDeleted(*value)) {
            element->getElementIdParamsForWrite().addParam(paramId, ElementId());
        }
    }
}

}  // namespace

// Parents take the element with them when they are deleted. Referenced elements don't: the element
// outlives them, and updateForDeletion then repairs the ids it stored.
void Element::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                 kvo::Set<ElementId>* referenced) const {
    // Deleted with its view, its type or its unplaced owner.
    for (ElementId id : {m_ownerViewId, m_unplacedOwnerId, getTypeId()}) {
        if (id.isValid())
            parents->insert(id);
    }
    // Deleted with its level, except components: these may have a host instead and report that themselves.
    if (m_assocLevelId.isValid() && supportAssocLevelId() && !asKindOf<const Instance>(this))
        parents->insert(m_assocLevelId);
    if (m_designOptionId.isValid() && !(args && args->includesRequiredElements()))
        parents->insert(m_designOptionId);  // deleted with the option; a copy doesn't need it
    // Callers that only want the parents pass null. The ids gathered here are those that
    // updateForDeletion clears or replaces, so a new stored id of this kind needs an entry in both
    // methods.
    if (referenced) {
        for (ElementId id :
             {m_familyId, m_groupId, m_assocLevelId, m_createdPhaseId, m_demolishedPhaseId, m_assemblyId}) {
            if (id.isValid())
                referenced->insert(id);
        }
        if (m_categoryId.getInt() >= 0)  // only subcategories can be deleted
            referenced->insert(m_categoryId);
        addOwnValueParents(*this, referenced);
    }
    if (hasGeomSteps()) {
        for (GeomStepListIter it(getGeomSteps()); !it.isDone(); it.increment())
            it.getGStep()->addDeletionParentsGStep(args, parents, referenced);
    }
    visitAllCells(*this, [&](const CellInterface& cell) {
        cell.addDeletionParents(this, args, parents, dependencies, referenced);
    });
    // The copy of a wall that supports an in-place family is deleted with that wall.
    const auto* family = isInAFamily() && m_document ? m_document->getElementAs<FamilyBase>(m_familyId) : nullptr;
    if (family && family->isInPlace())
        family->addDeletionParentsToDummyRef(this, parents, referenced);
}

void Element::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                ADocument* doc) {
    // Has to come before the loop below, which clears m_groupId when the group is deleted.
    if (doc && m_groupId.isValid() && isDeleted(m_groupId))
        OwnRegeneration::note(doc);  // columns follow their grid lines again
    for (ElementId Element::*member : {&Element::m_familyId, &Element::m_groupId, &Element::m_assocLevelId,
                                       &Element::m_designOptionId, &Element::m_assemblyId}) {
        if ((this->*member).isValid() && isDeleted(this->*member))
            setStoredId(member, ElementId());
    }
    const auto inheritPhase = [&](ElementId Element::*member, ElementId paramId) {  // also in groups
        // Unset phases and phases that remain are left alone, and their parameter isn't touched.
        if (!(this->*member).isValid() || !isDeleted(this->*member))
            return;
        // Unlike the ids above, a deleted phase isn't cleared but replaced by its heir. isDeleted
        // is passed along because several phases can go in one deletion.
        setStoredId(member, AllProjectPhases::getHeir(doc, this->*member, isDeleted));
        markAtomTouched(AtomType::Param, paramId);
    };
    inheritPhase(&Element::m_createdPhaseId, PHASE_CREATED);
    inheritPhase(&Element::m_demolishedPhaseId, PHASE_DEMOLISHED);
    forgetOwnValues(this, isDeleted);
    // Loops because the parent may be deleted too. If 410 lies under 400 and both go, the id moves
    // from 410 to 400 and on to the parent of 400; a negative id ends the loop.
    while (m_categoryId.getInt() >= 0 && isDeleted(m_categoryId)) {  // fall back to the parent category
        const auto* subcategory = doc ? doc->getElementAs<CategoryElem>(m_categoryId) : nullptr;
        // The subcategory must still be found in the document to name its parent. Without a
        // document or that element the category becomes unset.
        setStoredId(&Element::m_categoryId, subcategory ? subcategory->getParentCategoryId() : ElementId());
    }
    if (hasGeomSteps()) {
        // Steps that lose their meaning are noted by id and removed after the walk, since removing
        // them earlier would change the list under the iterator.
        std::vector<int> meaningless;
        for (GeomStepListIter it(getGeomSteps()); !it.isDone(); it.increment()) {
            if (const_cast<GeomStep*>(it.getGStep())->updateForDeletionGStep(args, isDeleted, doc))
                meaningless.push_back(it.getGStep()->getId());
        }
        for (int stepId : meaningless)
            getGeomStepsForWrite().removeGStep(stepId);
    }
    // Embedded cells are removed with their cell.
    std::vector<const Cell*> gone;
    // Cells are likewise only collected during the walk and removed after it, so the list doesn't
    // change while it is being visited.
    visitAllCells(*this, [&](CellInterface& cell) {
        if (cell.updateForDeletion(this, args, isDeleted, doc))
            if (const auto* own = asKindOf<const Cell>(&cell))
                gone.push_back(own);
    });
    for (const Cell* cell : gone)
        removeCell(cell);
}

bool Element::canDeletePick(const Pick&, const PickPredicate&, const PickPredicate&, AString*, ADocument*,
                            bool*) const {
    // The base lets any pick be deleted and writes neither the message nor the flag.
    return true;
}

void Element::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                              const kvo::Set<ElementId>& copied) const {
    // The element names no copy children of its own; whatever has to be copied along comes from
    // its cells.
    visitAllCells(*this, [&](const CellInterface& cell) { cell.addCopyChildren(this, args, children, copied); });
}
