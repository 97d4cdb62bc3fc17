// Ties a point to its adaptive instance, and keeps its name and host as defined by the family.
#pragma once

#include "Kernova/Datums/GroupMembership.h"

// Declares no fields of its own: from the instance id given to the constructor, the CSys id and
// the family's data are looked up again on each call. The answers so follow the document's present
// state, and callers must expect an invalid id or null when a link is broken.
class PointAdaptiveInstanceMembership : public PointAdaptiveInstanceMembershipBase {
    A_CLASS(PointAdaptiveInstanceMembership)
public:
    explicit PointAdaptiveInstanceMembership(ElementId instanceId) : PointAdaptiveInstanceMembershipBase(instanceId) {}

    const AdaptiveElementData* getAdaptiveElementData() const override;
    ElementId getCSysId() const override;
    bool pointHasValidExternalHost() const override;
    bool pointHasCSysHost() const override;
    bool isSubordinateOfGroup(PartitionMembershipOwner* owner) const override;
    int getRank() const override { return 1; }

    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;
    void getAllAtoms(const Element* element, Arr<Atom>* atoms) const override;
    TrueFalseMaybe isParameterModifiable_(ElementId paramId) const override;

protected:
    PointAdaptiveInstanceMembership() = default;
};
