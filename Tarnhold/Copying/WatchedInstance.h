// A component, the component of a linked document that it watches, and the actions that resolve their differences.
#pragma once

#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/Pick.h"
#include "TovelDB/Links/WatchElem.h"

// The current state. False if either element is missing.
struct WatchedInstance {
    FamilyInstance* copy = nullptr;
    const FamilyInstance* original = nullptr;
    const ADocument* linked = nullptr;
    Trf link;  // from the linked document to the copy's document

    WatchedInstance() = default;
    WatchedInstance(const Element* element, const Pick& pick);
    explicit WatchedInstance(const WatchElem& watch)
        : WatchedInstance(watch.getWatchingElement(), watch.getWatchedPick()) {}
    explicit operator bool() const { return original; }

    XYZ getCopyPosition() const { return copy->getComputedInstOrigin(); }
    XYZ getOriginalPosition() const { return link.mapPoint(original->getComputedInstOrigin()); }
    ForeignElemRef getOriginalType() const { return ForeignElemRef(original->getTypeId()); }
};

inline const WatchElem* getWatch(const MonitorRelationshipCell& cell) {
    return asKindOf<WatchElem>(cell.getElement_());
}

// Accepts the change found by a rule. The rule must have an operation that accepts the current state.
template <class Rule>
class AcceptCurrentState : public WatchRuleAction {
public:
    AString getActionName(const MonitorRelationshipCell&) const override {
        return AString::loadStr({"IDS_ACCEPT_CURRENT_STATE", 45969});
    }
    Err execute(ADocument*, const MonitorRelationshipCell& cell, WatchRule* writable) const override {
        const WatchElem* watch = getWatch(cell);
        const WatchedInstance now = watch ? WatchedInstance(*watch) : WatchedInstance();
        auto* rule = asKindOf<Rule>(writable);
        if (!rule)
            dbgWarn(__LINE__, "Elem\\FixtureCopyWatch", "Wrong Rule", "", "", 8);
        if (!now || !rule)
            return Err_Failure;
        cell.preTouchElement();
        rule->accept(now);
        return Err_Success;
    }
};
