// An instance that stands in hosts: which ones, where along them, and how high above its level.
//
// For whoever writes one:
// - Its transform follows the solid of its host before anything is cut (snapshot 3 of the host's geometry steps) and
//   the host's curve (atom 12). What looks at its hole follows snapshot 4.
// - Each host has a step that cuts it. `makeHosts2CutConsistent` adds and removes these steps: call it for old and new
//   hosts in the transaction that changes any of the hosts below. `touchCuts` has the cuts made again.
// - The id of a deleted host stays behind unless `addDeletionParents` and `updateForDeletion` see to all hosts. A copy
//   of the instance without its host still names the old one: register a copy repair.
// - A wall answers every position with one on it, beyond its end with the end. Don't write that back to the host
//   parameter, or a door does not return when its wall grows again.
// - Of two equal inserts only the first cuts something. That is no reason to report the second.
#pragma once
#include "Kernova/Instances/Instance.h"

class InsertableInst : public Instance {
    A_CLASS(InsertableInst)
public:
    // ---- Cuts. A cut of the type names one of its references, or -1 -------------------------------------------------
    virtual ElementId getHostId2Cut() const { return m_hostId; }
    virtual ElementId getRefId(int /*index*/) const { return ElementId(); }
    // What a cut goes through because of where the instance stands: first the element that it is made for, then those
    // that continue it.
    Arr<ElementId> getCutElements(int referenceIdx) const;
    // The host through which a cut goes into the element, because of where the instance stands or because the user
    // chose it: the element itself or, as what was drawn in place is cut in its type, the instance that shows it.
    // Invalid when the cut goes elsewhere.
    ElementId findCutHost(int referenceIdx, ElementId id, bool chosenByUser) const;

    // No instance stands, over others, in itself; in a damaged file one may. True when something was put right.
    static bool repairHosts(ADocument* doc);

protected:
    InsertableInst() = default;
    using Instance::Instance;
    ~InsertableInst() override = 0;

    // Has the cuts of the instance in its hosts and in former ones made again.
    void touchCuts(const Arr<ElementId>& formerHosts = {}) const;

    double m_elevation = 0.0;
    double m_hostParam = 0.0;
    ElementId m_hostId;
    Arr<ElementId> m_extraHostIds;
    Arr<ElementId> m_explicitHostIds;
};
