// Compares one aspect of a copy with its original in a linked document, and remembers the differences that the user has
// accepted. Each rule checks again when the list of differences is requested, and offers actions to resolve them.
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

// An action that the user can choose to resolve a difference.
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

    // Stores what it has seen, so it needs a transaction. Returns non-zero for a new difference.
    Err checkRule(MonitorRelationshipCell* cell, ResourceId* message);
    virtual void addAllApplicableActions(const MonitorRelationshipCell&, OwnerArr<WatchRuleAction>& /*actions*/) const {
    }

    // Elements of this document that the rule refers to.
    virtual void addReferenced(kvo::Set<ElementId>* /*ids*/) const {}
    virtual void forgetDeleted(const kvo::Closure1<ElementId, bool>& /*isDeleted*/) {}

protected:
    // `status` starts as the previous result and may be left unchanged.
    virtual Err checkRuleInternal(const MonitorRelationshipCell& cell, ResourceId* message,
                                  WatchRuleStatus::Enum* status) = 0;

private:
    WatchRuleStatus::Enum m_status = WatchRuleStatus::Holds;
};

// Names the monitored element when the watching element has its own cell.
class MonitorRelationshipCellHelper : public AObject {
    A_CLASS(MonitorRelationshipCellHelper)
public:
    virtual HostOrLinkElementId getIdOfMonitoredElement(const Element* element) const = 0;
    virtual void addRulesToCell(MonitorRelationshipCell* cell) const = 0;
};

// The rules of one watching element. The cell belongs to a WatchElem, or, with a helper, to the watching element
// itself.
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
