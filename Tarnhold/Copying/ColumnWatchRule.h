// Keeps a structural column at the plan position of a column in a linked building.
#pragma once

#include "Ostrel/XYZ.h"
#include "TovelDB/Helpers/CopyWatchHelper.h"
#include "TovelDB/Links/WatchRule.h"

struct WatchedInstance;

// Like the rules for fixtures, it stores both the accepted and the last seen positions.
class MaintainFamInstPositionInPlaneRule : public WatchRule {
    A_CLASS(MaintainFamInstPositionInPlaneRule)
public:
    MaintainFamInstPositionInPlaneRule() = default;
    MaintainFamInstPositionInPlaneRule(const Element* copy, const Pick* watched, bool* isSetUp);

    ResourceId getNameId() const override { return {"IDS_MAINTAIN_POSITION", 45990}; }
    void addAllApplicableActions(const MonitorRelationshipCell& cell,
                                 OwnerArr<WatchRuleAction>& actions) const override;
    void accept(const WatchedInstance& now);
    XYZ getAcceptedOffset() const { return m_origChildPos - m_origBasePos; }  // offset of the copy

protected:
    Err checkRuleInternal(const MonitorRelationshipCell& cell, ResourceId* message,
                          WatchRuleStatus::Enum* status) override;

private:
    XYZ m_storedBasePos;
    XYZ m_storedChildPos;
    XYZ m_origBasePos;
    XYZ m_origChildPos;
};

class FamInstCopyWatchHelper : public CopyWatchHelper {
protected:
    bool canWatchPickInternal(const Element* element, const Pick* watched) const override;
    Err addWatchRulesInternal(const Element* element, const Pick* watched, WatchElem* watch) const override;
};
