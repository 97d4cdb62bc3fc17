/*
 * Implements what elements have in common: stored memberships, flags, the temporary state and the
 * reporting of changes. The plain setters compare first, then call preTouch and only then write,
 * so setting the same value again reports nothing. Design option and phases do more: they are
 * passed on to the members of a whole, and atoms are touched so that dependent elements update. An
 * element outside a document can be changed through the plain setters too, since preTouch and
 * markAtomTouched then do nothing.
 */
#include "TovelDB/Document/Element.h"

#include "Formex/GeomTable.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/CellWalk.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/TemporaryElements.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Project/DesignOptionRules.h"
#include "TovelDB/Project/Wholes.h"
#include "TovelDB/Regeneration/GeomRebuild.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/DBView.h"

A_CLASS_DEF(Element, AObject, A_ABSTRACT)
A_FIELDS(Element, 1, A_F(m_flags), A_F(m_familyId), A_F(m_categoryId), A_F(m_typeId), A_F(m_ownerViewId),
         A_F(m_groupId), A_F(m_assocLevelId), A_F(m_designOptionId), A_F(m_createdPhaseId), A_F(m_demolishedPhaseId),
         A_F(m_assemblyId), A_F(m_unplacedOwnerId), A_F(m_cells), A_F(m_intParams), A_F(m_doubleParams),
         A_F(m_stringParams), A_F(m_elementIdParams), A_F(m_geomSteps), A_F(m_geomTable), A_F(m_grep),
         A_F(m_geomSnapshots))

Element::Element() = default;
Element::Element(ADocument* doc) : m_document(doc) {}
Element::~Element() = default;

// ---- Names -------------------------------------------------------------------------------------------------------

const AString& Element::getName(AString* name) const {
    *name = AString();
    // Refers to the caller's own string, so the result is valid only as long as that string.
    return *name;
}

AString Element::getFamilyName() const { return AString(); }

// ---- Membership --------------------------------------------------------------------------------------------------

void Element::setStoredId(ElementId Element::*member, ElementId value) {
    if (this->*member == value)
        return;
    // Must come before the assignment, so that the document is told while the element still has
    // its old value.
    preTouch();
    this->*member = value;
}

void Element::setCategoryId(ElementId categoryId) { setStoredId(&Element::m_categoryId, categoryId); }
void Element::setFamilyId(ElementId familyId) { setStoredId(&Element::m_familyId, familyId); }
void Element::setGroupId(ElementId groupId) { setStoredId(&Element::m_groupId, groupId); }
void Element::setOwnerDBViewId(ElementId viewId) { setStoredId(&Element::m_ownerViewId, viewId); }
void Element::setOwnerDBView(const DBView* view) { setOwnerDBViewId(view ? view->getId() : ElementId()); }

// Inserts move to the option with their host, unless they are in another option themselves. Elements that all options
// share can't be moved, because they would be deleted with that option.
void Element::setDesignOptionId(ElementId optionId) {
    // Warns if an insert and its host end up in different options: a beam has only one solid, so an insert would cut it
    // in all options, and a door would be displayed without its wall.
    class CheckOptionOfHost : public AfterExecutionCallback {
    public:
        explicit CheckOptionOfHost(ElementId insert) : m_insert(insert) {}
        // Looks both elements up by id when it runs, because either may have been deleted or moved
        // to another option since it was posted. If one is missing or the options now match, there
        // is nothing to warn about.
        Err operator()(ADocument* doc) const override {
            const Element* insert = doc->getElement(m_insert);
            const Element* host = insert ? doc->getElement(insert->getPartitionHelper()->getOwnerForOption()) : nullptr;
            if (!host || host->m_designOptionId == insert->m_designOptionId)
                return Err_Success;
            const bool isInOption = insert->m_designOptionId.isValid();
            FailureDefinitionId failure = isInOption
                                              ? DesignOptionFailures::ConfusingHostByElementsInAnotherDesignOptionWarn
                                              : DesignOptionFailures::ConfusingHostByElementsInMainModelWarn;
            // Either check is enough for a warning: the host finds the reference confusing, or the
            // rules don't allow it. The host receives the address of the failure id, so it can
            // choose a different message.
            if (host->confusingButLegalDesignOptionReference_(doc, m_insert, &failure, FailureSeverity::Warning,
                                                              isInOption ? RefType::OtherOption : RefType::MainModel) ||
                !canReferenceOneWayGivenDesignOptionRules_(doc, insert->m_designOptionId, host->m_designOptionId))
                doc->postFailure(Owner<FailureMessage>(new FailureMessage(failure, {host->getId(), m_insert})));
            return Err_Success;
        }

    private:
        ElementId m_insert;
    };
    // Has to run before the members and this element change, while the old option still applies.
    // Copies outside the document skip it.
    if (optionId != m_designOptionId && m_document && m_document->getElement(m_id) == this)
        EarlierCalls::settleMoves(m_document);
    const EarlierCalls::Whole call;
    for (Element* member : getMembersInBuilding(*this))  // including members whose option was changed separately
        member->setDesignOptionId(optionId);
    const ElementId former = m_designOptionId;
    // Comes after the loop, so members are updated even if this element already has the option. An
    // element that can't be in an option refuses a valid id, but an invalid one, which takes it
    // out of its option, is accepted.
    if (optionId == former || (optionId.isValid() && getPartitionHelper()->elementNeverInDesignOption(nullptr)))
        return;
    setStoredId(&Element::m_designOptionId, optionId);
    getPartitionHelper()->OnChangeOldElementOption();
    if (!m_document || m_document->getElement(m_id) != this)
        return;
    markAtomTouched(AtomType::Finish);                // updates schedules
    markAtomTouched(AtomType::Param, PHASE_CREATED);  // updates elements that check whether both exist at the same time
    m_document->postAfterExecutionCallback(new CheckOptionOfHost(m_id), nullptr);
    Arr<ElementId> children = ElemDepFunctions::getChildren(m_document, m_id);
    // Runs backwards because the loop appends to the list it reads. With three children and a type
    // at index 1, that type's children land at index 3 and above, where the loop doesn't visit
    // them, so only one further level is added.
    for (int i = children.size() - 1; i >= 0; --i)  // an in-place family belongs to its type
        if (m_document->getElementAs<ElementType>(children[i]))
            children.append(ElemDepFunctions::getChildren(m_document, children[i]));
    // Face-based components are children of their sketch plane, which only refers to the element.
    for (const ElementId id : ElemDepFunctions::updateAndGetElementDependencies(m_document).getPartialChildren(m_id))
        children.append(ElemDepFunctions::getChildren(m_document, id));
    for (const ElementId id : children) {
        Element* child = m_document->getElement(id);
        // Being a child isn't enough: only elements that name this one as their owner for the
        // option follow it.
        if (child->getPartitionHelper()->getOwnerForOption() != m_id)
            continue;
        // A child follows only if it was in the same option as this element. When a wall moves
        // from the main model to an option, a door in the main model goes with it, while a door
        // already in another option stays there and is checked later. A child listed twice has the
        // new option by its second turn, and the check then finds nothing.
        if (child->m_designOptionId == former)
            child->setDesignOptionId(optionId);
        else
            m_document->postAfterExecutionCallback(new CheckOptionOfHost(id), nullptr);
    }
}

// Inserts depend on the phases of their host: a window can't exist before its wall or after it.
static void touchPhase(const Element& element, ElementId phaseParam) {
    // The phase parameter is touched in any case, but HostPhases only while the document isn't
    // regenerating.
    element.markAtomTouched(AtomType::Param, phaseParam);
    if (const ADocument* doc = element.getDocument(); doc && !doc->getRegenStepRepository()->isRegenerating())
        element.markAtomTouched(AtomType::HostPhases);
}

void Element::setPhaseCreated_(ElementId phaseId) {
    // Skipped while the element has no created phase yet, because there is no earlier coexistence
    // to settle.
    if (m_createdPhaseId.isValid() && phaseId != m_createdPhaseId)
        EarlierCalls::settleMoves(m_document);  // neighbours only follow it while they coexist
    const EarlierCalls::Whole call;
    for (Element* member : getMembersInBuilding(*this))
        member->setPhaseCreated_(phaseId);
    // Tested after the loop, so that members with a different phase are corrected even if this
    // element already has the right one.
    if (phaseId == m_createdPhaseId)
        return;
    setStoredId(&Element::m_createdPhaseId, phaseId);
    touchPhase(*this, PHASE_CREATED);
}

void Element::setPhaseDemolished_(ElementId phaseId) {
    // Unlike for the created phase, an invalid old value counts too: giving an undemolished
    // element its first demolition phase already ends its coexistence with later neighbours.
    if (phaseId != m_demolishedPhaseId)
        EarlierCalls::settleMoves(m_document);
    const EarlierCalls::Whole call;
    for (Element* member : getMembersInBuilding(*this))
        member->setPhaseDemolished_(phaseId);
    if (phaseId == m_demolishedPhaseId)
        return;
    setStoredId(&Element::m_demolishedPhaseId, phaseId);
    touchPhase(*this, PHASE_DEMOLISHED);
}

void Element::setAssemblyInstanceId(ElementId assemblyId) { setStoredId(&Element::m_assemblyId, assemblyId); }
void Element::setUnplacedOwnerId_(ElementId ownerId) { setStoredId(&Element::m_unplacedOwnerId, ownerId); }
void Element::setAssocLevelId_Internal(ElementId levelId) { setStoredId(&Element::m_assocLevelId, levelId); }

Err Element::setAssocLevelIdIfSupported(ElementId levelId) {
    if (!supportAssocLevelId())
        return Err_NotApplicable;
    // The internal setter only stores the value, so dependent elements are notified here, after
    // the new level is in place.
    if (levelId != m_assocLevelId) {
        setAssocLevelId_Internal(levelId);
        markAtomTouched(AtomType::AssocLevel);
    }
    return Err_Success;
}

bool Element::isInUserInaccessibleFamily() const {
    // The family that the document itself belongs to is accessible. If its id is 40, an element of
    // family 40 gives false and one of family 55 gives true. Without a document there is nothing
    // to compare with, so membership in a family is enough.
    return isInAFamily() && (!m_document || m_familyId != m_document->getOwnerFamilyId());
}

bool Element::isElementGroupMember(bool, ElementId* groupId, ElementId* topGroupId) const {
    if (groupId)
        *groupId = m_groupId;
    if (topGroupId) {
        *topGroupId = m_groupId;
        const Element* group = m_document ? m_document->getElement(m_groupId) : nullptr;
        // Climbs from group to enclosing group. For an element in group 5, which is in 8, which is
        // in 12, the output goes from 5 to 8 to 12 and stays there because 12 has no group. The
        // depth limit ends the loop if groups contain each other.
        for (int depth = 0; group && group->m_groupId.isValid() && depth < 100; ++depth) {
            *topGroupId = group->m_groupId;
            group = m_document->getElement(group->m_groupId);
        }
    }
    return m_groupId.isValid();
}

DBView* Element::getOwnerDBView() const {
    return m_document ? m_document->getElementAs<DBView>(m_ownerViewId) : nullptr;
}

bool Element::isElementViewSpecificToDBView(const DBView* view) const {
    return view && isElementViewSpecific() && m_ownerViewId == view->getId();
}

// ---- State -------------------------------------------------------------------------------------------------------

void Element::setFlag(Flag flag, bool on) {
    // Leaves before preTouch, so setting a flag to its present value doesn't count as a change.
    if (static_cast<bool>(m_flags & flag) == on)
        return;
    preTouch();
    m_flags = on ? m_flags | flag : m_flags & ~flag;
}

void Element::setDummy(bool dummy) { setFlag(Dummy, dummy); }
void Element::setPlaceholder(bool placeholder) {
    setFlag(Placeholder, placeholder);
    // Dummy follows Placeholder in both directions, so setPlaceholder(false) also clears a Dummy
    // flag that was set by setDummy.
    setFlag(Dummy, placeholder);
}
void Element::setLocked_(bool locked) { setFlag(Locked, locked); }

void Element::setMoribund(bool moribund) {
    setFlag(Moribund, moribund);
    // Only requests the deletion. Clearing the flag later doesn't withdraw the request here.
    if (moribund && m_document)
        m_document->deleteElementDeferred(m_id);
}

void Element::makeTransient(ADocument* doc) { TemporaryElements::setTemporary(doc, m_id, true); }
void Element::makePermanent(ADocument* doc) { TemporaryElements::setTemporary(doc, m_id, false); }

void TemporaryElements::setTemporary(ADocument* doc, const Arr<ElementId>& ids, bool temporary) {
    for (int i = 0; i < ids.size(); ++i)
        setTemporary(doc, ids[i], temporary);
}

void TemporaryElements::setTemporary(ADocument* doc, ElementId id, bool temporary) {
    Element* element = doc ? doc->getElement(id) : nullptr;
    // Returns if the state is already right, so the transactions and application infos hear of
    // each switch only once.
    if (!element || element->isTransient() == temporary)
        return;
    // Set before the calls below, so that they see the new state. The member isn't in the field
    // list at the top and is written without preTouch; the transactions are told of the switch
    // explicitly instead.
    element->m_isTransient = temporary;
    if (temporary) {
        doc->getTransactions().elementMadeTransient(id);
    } else {
        doc->getTransactions().elementMadePermanent(id);
        // Joins the family before the cells are notified, so onMakePermanent finds the element
        // registered there. The walk also reaches embedded cells.
        if (element->isInAFamily())
            addToItsFamily(doc, element);
        visitCells(element->getCells(), [&](CellInterface& cell) { cell.onMakePermanent(element, doc); });
    }
    doc->onElementChanged(id);  // it is added to or removed from the file
    doc->getAppInfos()->onElementSetTransient(id);
}

// ---- Changing ----------------------------------------------------------------------------------------------------

void Element::preTouch() {
    if (m_document)
        m_document->preTouchElement(this);
}

void Element::markAtomTouched(int atomType, int otherData) const {
    // Compares the object and not just the id, because a copy can have the same id as the element
    // in the document.
    if (m_document && m_document->getElement(m_id) == this)  // not for copies outside the document
        m_document->markAtomTouched(Atom(atomType, m_id, otherData));
}

void Element::onRestored() {
    m_preTouchStamp = 0;
    // A rebuild that is still running is kept, because it is in use; a finished or waiting one
    // belongs to the state before the restore and is dropped.
    if (m_geomRebuild && !m_geomRebuild->isRunning())
        m_geomRebuild = nullptr;
    if (m_geomTable)
        m_geomTable->forgetNodes();
}

void DataAccessToken::preTouchElement() const {
    if (m_element)
        m_element->preTouch();
}

// ---- Consistency -------------------------------------------------------------------------------------------------

Err Element::makeConsistent(ADocument* doc) {
    // A single element is treated as a set of one, so both calls share the implementation in
    // makeConsistentGivenSet.
    kvo::Set<ElementId> ids;
    ids.insert(m_id);
    return makeConsistentGivenSet(doc, ids);
}

Err Element::makeConsistentGivenSet(ADocument*, const kvo::Set<ElementId>&) { return Err_Success; }
bool Element::canRefViolateDesignOptionRules(const Element*) const { return false; }

bool Element::existingElemIsValidInDocumentProtectedVirtual() const {
    // The visitor returns true for an invalid cell, which ends the walk at the first one. The
    // negated result is therefore true if no cell objects, including when there are no cells.
    return !visitCellsUntil(
        m_cells, [](const CellInterface& cell) { return !cell.existingElemIsValidInDocumentProtectedVirtual(); });
}

void Element::dumpElem(ADumpContext& out, bool) const {
    out.printf("%s %d\n", getRuntimeClass()->getName(), m_id.getInt());
}
