/*
 * Runs the rules that compare an element with the one it watches, and stores their results. A
 * WatchElem holds the two ids and creates a cell, which owns the rules; addWatchRule passes new
 * rules on to that cell. For deletion, the WatchElem names its two ends as parents, while the cell
 * asks its rules which other elements they refer to.
 */
#include "TovelDB/Links/WatchElem.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/CellList.h"
#include "TovelDB/Links/CopyWatchProperties.h"

A_CLASS_DEF(WatchRule, AObject, A_ABSTRACT)
A_FIELDS(WatchRule, 1, A_F(m_status))
A_CLASS_DEF(MonitorRelationshipCell, Cell, A_CREATE)
A_FIELDS(MonitorRelationshipCell, 1, A_F(m_rules), A_F(m_oHelper))
A_CLASS_DEF(MonitorRelationshipCellHelper, AObject, A_ABSTRACT)
A_FIELDS(MonitorRelationshipCellHelper, 1)
A_CLASS_DEF(WatchElem, Element, A_CREATE)
// Older documents stored a pick, whose ids would be taken for elements of this document.
struct OldWatchElem {
    Pick m_watched;
};
// The picked element becomes the host id, for a link its instance, and the foreign part gives the
// id inside the link. Without a foreign part that second id stays invalid.
static HostOrLinkElementId getElementOf(const Pick& pick) {
    const Pick* there = pick.getForeignPart();
    return HostOrLinkElementId(pick.getElemId(), ForeignElemRef(there ? there->getElemId() : ElementId()));
}
A_FIELDS(WatchElem, 2, A_F(m_watchingId), A_F(m_watchedId),
         A_RETIRED(OldWatchElem, m_watched, [](WatchElem& watch, Pick& watched, const ClassUpgradeContext&) {
             watch.m_watchedId = getElementOf(watched);
         }))

// ---- Rules -------------------------------------------------------------------------------------------------------

// Runs on a copy, so that the element is only touched if the result has changed.
Err WatchRule::checkRule(MonitorRelationshipCell* cell, ResourceId* message) {
    const Owner<WatchRule> now = copyObject(this);
    *message = getNameId();
    WatchRuleStatus::Enum status = m_status;
    const Err result = now->checkRuleInternal(*cell, message, &status);
    now->m_status = status;
    ObjectWriter before, after;
    // Compares the written form of the whole rule, so changes in a subclass's stored fields count
    // as well as the status. A difference that was already recorded touches nothing, even if the
    // result is an error.
    if (before.write(*this) != after.write(*now)) {
        cell->preTouchElement();
        // Only the fields change places: the rule object stays where it is, and pointers to it
        // remain usable.
        swapFields(*this, *now);
    }
    return result;
}

MonitorRelationshipCell::MonitorRelationshipCell(Owner<MonitorRelationshipCellHelper> helper)
    : m_oHelper(std::move(helper)) {
    // Needs a non-null helper, which calls back into this cell while it is being constructed.
    m_oHelper->addRulesToCell(this);
}

void MonitorRelationshipCell::addRule(Owner<WatchRule> rule) {
    preTouchElement();
    m_rules.append(std::move(rule));
}

void MonitorRelationshipCell::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*,
                                                 DependencySets*, kvo::Set<ElementId>* referenced) const {
    for (const WatchRule* rule : m_rules)
        if (rule && referenced)
            rule->addReferenced(referenced);
}

bool MonitorRelationshipCell::updateForDeletion(Element*, UpdateForDeletionArgs*,
                                                const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    // Touched up front, because forgetDeleted does not tell whether it is going to change a rule.
    preTouchElement();
    for (WatchRule* rule : m_rules)
        if (rule)
            rule->forgetDeleted(isDeleted);
    return false;
}

// ---- Watching elements -------------------------------------------------------------------------------------------

WatchElem::WatchElem(ADocument* doc, ElementId watchingId, const Pick& watched)
    : Element(doc), m_watchingId(watchingId), m_watchedId(getElementOf(watched)) {
    addCell(new MonitorRelationshipCell);
}

// The reverse of getElementOf. Only the two ids were kept, so any finer detail of the original
// pick is not restored.
Pick WatchElem::getWatchedPick() const {
    Pick pick(m_watchedId.hostId());
    if (m_watchedId.isLinked())
        pick.setForeignPart(Pick(m_watchedId.linkedElement().id()));
    return pick;
}

Element* WatchElem::getWatchingElement() const { return getDocument()->getElement(m_watchingId); }

const CopyWatchProperties* WatchElem::getCopyWatchProperties() const {
    return CopyWatchProperties::find(getDocument(), m_watchedId.hostId());
}

// Hands out a writable cell without touching the element; the cell's and rules' methods do that
// before they change anything.
MonitorRelationshipCell* WatchElem::getMonitorCell() const {
    return const_cast<MonitorRelationshipCell*>(getCells().getUniqueCell<MonitorRelationshipCell>());
}

void WatchElem::addWatchRule(Owner<WatchRule> rule) {
    if (MonitorRelationshipCell* cell = getMonitorCell())
        cell->addRule(std::move(rule));
}

void WatchElem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    parents->insert(m_watchingId);
    // The id inside the link is not added, as it belongs to another document.
    parents->insert(m_watchedId.hostId());
}
