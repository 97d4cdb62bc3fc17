// What a copy has in common with its original in a linked document, as the user has accepted it. When the list of
// differences is asked for, each rule compares again, and offers what can be done.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Err.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Document/CellInterface.h"

class MonitorRelationshipCell;
class WatchRule;

struct WatchRuleStatus {
    enum Enum : int { Holds = 0, Broken = 1 };
};

// One thing that the user can do about a difference.
class WatchRuleAction {
public:
    virtual ~WatchRuleAction() = default;
    virtual AString getActionName(const MonitorRelationshipCell& cell) const = 0;
    virtual Err execute(ADocument* doc, const MonitorRelationshipCell& cell, WatchRule* rule) const = 0;
};

class WatchRule : public AObject {
    A_CLASS(WatchRule)
public:
    virtual ResourceId getNameId() const = 0;
    WatchRuleStatus::Enum getCurrentStatus() const { return m_status; }

    // Remembers what it has seen, so it belongs in a transaction. Non-zero for a difference that is new.
    Err checkRule(MonitorRelationshipCell* cell, ResourceId* message);
    virtual void addAllApplicableActions(const MonitorRelationshipCell&, OwnerArr<WatchRuleAction>& /*actions*/) const {
    }

    // Elements here that the rule names.
    virtual void addReferenced(kvo::Set<ElementId>* /*ids*/) const {}
    virtual void forgetDeleted(const kvo::Closure1<ElementId, bool>& /*isDeleted*/) {}

protected:
    // The status is the last one until the rule says otherwise.
    virtual Err checkRuleInternal(const MonitorRelationshipCell& cell, ResourceId* message,
                                  WatchRuleStatus::Enum* status) = 0;

private:
    WatchRuleStatus::Enum m_status = WatchRuleStatus::Holds;
};

// What an element watches that has a cell of its own.
class MonitorRelationshipCellHelper : public AObject {
    A_CLASS(MonitorRelationshipCellHelper)
public:
    virtual HostOrLinkElementId getIdOfMonitoredElement(const Element* element) const = 0;
    virtual void addRulesToCell(MonitorRelationshipCell* cell) const = 0;
};

// The rules of one element that watches another. It belongs to a WatchElem, or with a helper to the watching element.
class MonitorRelationshipCell : public Cell {
    A_CLASS(MonitorRelationshipCell)
public:
    MonitorRelationshipCell() = default;
    explicit MonitorRelationshipCell(Owner<MonitorRelationshipCellHelper> helper);

    const MonitorRelationshipCellHelper* getHelper() const { return m_oHelper.get(); }
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    const OwnerArr<WatchRule>& getRules() const { return m_rules; }
    void addRule(Owner<WatchRule> rule);

    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

private:
    OwnerArr<WatchRule> m_rules;
    Owner<MonitorRelationshipCellHelper> m_oHelper;  // null for a WatchElem
};
