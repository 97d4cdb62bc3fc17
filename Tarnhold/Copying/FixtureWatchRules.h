// Compares a copied fixture with its original: position, phases and type.
//
// Each rule stores two states, the accepted one and the last seen one. Only a state that differs from both is reported
// to the user.
#pragma once

#include "Ostrel/ForeignElemRef.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Helpers/CopyWatchHelper.h"
#include "TovelDB/Links/WatchRule.h"

class Element;
class Pick;
struct WatchedInstance;

class MaintainFixturePositionRule : public WatchRule {
    A_CLASS(MaintainFixturePositionRule)
public:
    MaintainFixturePositionRule() = default;
    // Uses the current state. `isSetUp` is set if both elements exist.
    MaintainFixturePositionRule(const Element* copy, const Pick* original, bool* isSetUp);

    ResourceId getNameId() const override { return {"String_Family_MaintainFixturePos", 6322}; }
    void addAllApplicableActions(const MonitorRelationshipCell& cell,
                                 OwnerArr<WatchRuleAction>& actions) const override;
    void accept(const WatchedInstance& now);
    void acceptTurn(const WatchedInstance& now);
    // Accepts both points, given in the coordinates of the copy's document.
    void recomputeRule(const XYZ& original, const XYZ& copy);
    // The offset of the copy from the original's position on its host face. Older documents don't contain that
    // position, so the current offset to the face is assumed.
    XYZ getAcceptedOffset(const XYZ& offsetToFace) const;

protected:
    Err checkRuleInternal(const MonitorRelationshipCell& cell, ResourceId* message,
                          WatchRuleStatus::Enum* status) override;

private:
    void upgradeAfterLinkLoading(const WatchedInstance& now);
    // The expected and actual rotation and flips of the copy, and the offset from the original's origin, which may be
    // inside a wall, to its host face.
    static Arr<Trf> getTurns(const WatchedInstance& now);

    XYZ m_storedBasePos;
    XYZ m_storedChildPos;
    XYZ m_origBasePos;
    XYZ m_origChildPos;
    Arr<Trf> m_acceptedTurns;  // empty: the copy has the same rotation as its original
    Arr<Trf> m_storedTurns;
    bool m_needsUpgradeFixturePositions = false;  // once the linked document can be read
};

class MaintainFixturePhaseRule : public WatchRule {
    A_CLASS(MaintainFixturePhaseRule)
public:
    struct Phases {
        ForeignElemRef originalCreated, originalDemolished;
        ElementId copyCreated, copyDemolished;
        bool operator==(const Phases&) const = default;
    };

    MaintainFixturePhaseRule() = default;
    MaintainFixturePhaseRule(const Element* copy, const Pick* original, bool* isSetUp);

    ResourceId getNameId() const override { return {"String_Family_MaintainFixturePhase", 6324}; }
    void addAllApplicableActions(const MonitorRelationshipCell& cell,
                                 OwnerArr<WatchRuleAction>& actions) const override;
    void addReferenced(kvo::Set<ElementId>* ids) const override;
    void forgetDeleted(const kvo::Closure1<ElementId, bool>& isDeleted) override;
    void accept(const WatchedInstance& now);
    void recomputeRule(const Phases& phases);

protected:
    Err checkRuleInternal(const MonitorRelationshipCell& cell, ResourceId* message,
                          WatchRuleStatus::Enum* status) override;

private:
    Phases getAccepted() const;
    Phases getStored() const;
    void storePhases(const Phases& phases);

    ForeignElemRef m_baseCreatedPhaseId;
    ForeignElemRef m_storedBaseCreatedPhaseId;
    ForeignElemRef m_baseDemolishedPhaseId;
    ForeignElemRef m_storedBaseDemolishedPhaseId;
    ElementId m_childCreatedPhaseId;
    ElementId m_storedChildCreatedPhaseId;
    ElementId m_childDemolishedPhaseId;
    ElementId m_storedChildDemolishedPhaseId;
    int m_error = 0;  // a MaintainFixturePhaseError
};

class MaintainFixtureTypeRule : public WatchRule {
    A_CLASS(MaintainFixtureTypeRule)
public:
    MaintainFixtureTypeRule() = default;
    MaintainFixtureTypeRule(const Element* copy, const Pick* original, bool* isSetUp);

    ResourceId getNameId() const override { return {"String_Family_FixtureTypeChanged", 6327}; }
    void addAllApplicableActions(const MonitorRelationshipCell& cell,
                                 OwnerArr<WatchRuleAction>& actions) const override;
    void addReferenced(kvo::Set<ElementId>* ids) const override;
    void forgetDeleted(const kvo::Closure1<ElementId, bool>& isDeleted) override;
    void accept(const WatchedInstance& now);
    void recomputeRule(ForeignElemRef original, ElementId copy);

protected:
    Err checkRuleInternal(const MonitorRelationshipCell& cell, ResourceId* message,
                          WatchRuleStatus::Enum* status) override;

private:
    ForeignElemRef m_baseTypeId;
    ForeignElemRef m_storedBaseTypeId;
    ElementId m_childTypeId;
    ElementId m_storedChildTypeId;
};

class FixtureCopyWatchHelper : public CopyWatchHelper {
public:
    void updateWatchingElementForWatchRemoval(Element* element, const WatchElem* watch) const override;

protected:
    bool canWatchPickInternal(const Element* element, const Pick* watched) const override;
    Err addWatchRulesInternal(const Element* element, const Pick* watched, WatchElem* watch) const override;
};
