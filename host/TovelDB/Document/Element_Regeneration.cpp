// The element's part in regeneration, deletion and copying. The base passes each question on to the geometry steps and
// the cells.
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/CellWalk.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/InternalSteps.h"

// ---- Steps and atoms ---------------------------------------------------------------------------------------------

void Element::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    if (hasGeomSteps())
        getGeomSteps().getDetermRegenSteps(steps);
    visitCells(m_cells, [&](const CellInterface& cell) { cell.getDetermRegenSteps(this, steps); });
    steps->append(makeFinishStep(*this));
}

void Element::getAllAtoms(Arr<Atom>* atoms) const {
    if (hasGeomSteps()) {
        for (GeomStepListIter it(getGeomSteps()); !it.isDone(); it.increment())
            atoms->append(it.getGStep()->getAtom());
    }
    visitCells(m_cells, [&](const CellInterface& cell) { cell.getAllAtoms(this, atoms); });
    atoms->append(Atom(AtomType::Finish, m_id));
    atoms->append(Atom(AtomType::Appearance, m_id));
}

Err Element::finishOrGetParents(Arr<Atom>* parents) {
    Err result = Err_Success;
    visitCells(m_cells, [&](CellInterface& cell) {
        if (parents)
            cell.addFinishParents(this, parents);
        else if (result == Err_Success)
            result = cell.onFinishStep(this);
    });
    return result;
}

bool Element::propagateStep(const Atom& atom, RegenStepRepository* repository, bool secondPass, int mode) const {
    bool added = false;
    visitCells(m_cells, [&](const CellInterface& cell) {
        added |= cell.propagateStep(this, atom, repository, secondPass, mode);
    });
    return added;
}

void Element::getNonDetermPropChildren(kvo::Set<ElementId>* children) const {
    visitCells(m_cells, [&](const CellInterface& cell) { cell.getNonDetermPropChildren(this, children); });
}

void Element::getDependencyParents(kvo::Set<ElementId>* parents) const {
    visitCells(m_cells, [&](const CellInterface& cell) { cell.getDependencyParents(this, parents); });
}

TrueFalseMaybe Element::usePretouchAsStepDidNothingCriterionAtomic() const { return TrueFalseMaybe::Maybe; }

// ---- Deletion ----------------------------------------------------------------------------------------------------

void Element::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                 kvo::Set<ElementId>* referenced) const {
    // Without its view, its type or the element that it stands in for it has no meaning.
    for (ElementId id : {m_ownerViewId, m_unplacedOwnerId, getTypeId()}) {
        if (id.isValid())
            parents->insert(id);
    }
    if (referenced) {
        for (ElementId id : {m_familyId, m_groupId, m_assocLevelId, m_designOptionId, m_createdPhaseId, m_demolishedPhaseId,
                             m_assemblyId}) {
            if (id.isValid())
                referenced->insert(id);
        }
    }
    if (hasGeomSteps()) {
        for (GeomStepListIter it(getGeomSteps()); !it.isDone(); it.increment())
            it.getGStep()->addDeletionParentsGStep(args, parents, referenced);
    }
    visitCells(m_cells, [&](const CellInterface& cell) {
        cell.addDeletionParents(this, args, parents, dependencies, referenced);
    });
}

void Element::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) {
    for (ElementId Element::*member : {&Element::m_familyId, &Element::m_groupId, &Element::m_assocLevelId,
                                       &Element::m_designOptionId, &Element::m_createdPhaseId,
                                       &Element::m_demolishedPhaseId, &Element::m_assemblyId}) {
        if ((this->*member).isValid() && isDeleted(this->*member))
            setStoredId(member, ElementId());
    }
    if (hasGeomSteps()) {
        std::vector<int> meaningless;
        for (GeomStepListIter it(getGeomSteps()); !it.isDone(); it.increment()) {
            if (const_cast<GeomStep*>(it.getGStep())->updateForDeletionGStep(args, isDeleted, doc))
                meaningless.push_back(it.getGStep()->getId());
        }
        for (int stepId : meaningless)
            getGeomStepsForWrite().removeGStep(stepId);
    }
    // What is embedded in a cell stays with it.
    std::vector<const Cell*> gone;
    visitCells(m_cells, [&](CellInterface& cell) {
        if (cell.updateForDeletion(this, args, isDeleted, doc))
            if (const auto* own = asKindOf<const Cell>(&cell))
                gone.push_back(own);
    });
    for (const Cell* cell : gone)
        removeCell(cell);
}

bool Element::canDeletePick(const Pick&, const PickPredicate&, const PickPredicate&, AString*, ADocument*, bool*) const {
    return true;
}

void Element::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children, const kvo::Set<ElementId>& copied) const {
    visitCells(m_cells, [&](const CellInterface& cell) { cell.addCopyChildren(this, args, children, copied); });
}
