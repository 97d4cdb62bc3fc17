#include "TovelDB/Links/WatchElem.h"

#include "Ostrel/ADDTable.h"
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
A_FIELDS(WatchElem, 1, A_F(m_watchingId), A_F(m_watched))

// ---- Rules -------------------------------------------------------------------------------------------------------

Err WatchRule::checkRule(MonitorRelationshipCell* cell, ResourceId* message) {
    cell->preTouchElement();
    *message = getNameId();
    WatchRuleStatus::Enum status = m_status;
    const Err result = checkRuleInternal(*cell, message, &status);
    m_status = status;
    return result;
}

MonitorRelationshipCell::MonitorRelationshipCell(Owner<MonitorRelationshipCellHelper> helper)
    : m_oHelper(std::move(helper)) {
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
    preTouchElement();
    for (WatchRule* rule : m_rules)
        if (rule)
            rule->forgetDeleted(isDeleted);
    return false;
}

// ---- Who watches whom --------------------------------------------------------------------------------------------

WatchElem::WatchElem(ADocument* doc, ElementId watchingId, const Pick& watched)
    : Element(doc), m_watchingId(watchingId), m_watched(watched) {
    addCell(new MonitorRelationshipCell);
}

Element* WatchElem::getWatchingElement() const { return getADocument()->getElement(m_watchingId); }

const CopyWatchProperties* WatchElem::getCopyWatchProperties() const {
    return CopyWatchProperties::find(getADocument(), m_watched.getElemId());
}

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
    parents->insert(m_watched.getElemId());
}
