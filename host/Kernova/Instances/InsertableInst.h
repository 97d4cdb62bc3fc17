// An instance placed in hosts. Stores its hosts, its position along them and its height above the level.
//
// If you write a derived class:
// - The instance's transform depends on the host's solid before any cuts (its snapshot GStepType::Join) and on the
//   atom Curve of the host. Anything that reads the hole depends on the snapshot GStepType::Cut.
// - Each host has a step that cuts it. `makeHosts2CutConsistent` adds and removes these steps: call it for old and new
//   hosts in the transaction that changes any of the hosts below. `touchCuts` repeats the cuts.
// - Handle all hosts in `addDeletionParents` and `updateForDeletion`, or ids of deleted hosts remain. A copy made
//   without its host still names the old one: register a copy repair.
// - A wall clamps positions beyond its end to the end. Don't write the clamped position back to the host parameter, or
//   a door won't return when its wall is lengthened again.
// - If two inserts are identical, only the first one cuts anything. Don't report the second one for that.
#pragma once
#include "Kernova/Instances/Instance.h"

class InsertableInst : public Instance {
    A_CLASS(InsertableInst)
public:
    // ---- Cuts. Each cut of the type refers to one of the instance's references, or to the host (-1) -----------------
    virtual ElementId getHostId2Cut() const { return m_hostId; }
    virtual ElementId getRefId(int /*index*/) const { return ElementId(); }
    // The elements that a cut passes through because of the instance's position: first its actual target, then any
    // others that continue it.
    Arr<ElementId> getCutElements(int referenceIdx) const;
    // The host through which a cut applies to the element, either because of the instance's position or because the
    // user chose it. This is the element itself or, for in-place content, which is cut in its type, the instance that
    // shows it. Invalid if the cut doesn't affect the element.
    ElementId findCutHost(int referenceIdx, ElementId id, bool chosenByUser) const;

    // Instances must not host themselves, directly or through others, but damaged files can contain this. Returns true
    // if anything was repaired.
    static bool repairHosts(ADocument* doc);

protected:
    InsertableInst() = default;
    using Instance::Instance;
    ~InsertableInst() override = 0;

    // Repeats the instance's cuts in its current and former hosts.
    void touchCuts(const Arr<ElementId>& formerHosts = {}) const;

    double m_elevation = 0.0;
    double m_hostParam = 0.0;
    ElementId m_hostId;
    Arr<ElementId> m_extraHostIds;
    Arr<ElementId> m_explicitHostIds;
};
