// An instance that stands in hosts: which ones, where along them, and how high above its level.
#pragma once
#include "Kernova/Instances/Instance.h"

class InsertableInst : public Instance {
    A_CLASS(InsertableInst)
public:
    // ---- Cuts. A cut of the type names one of its references, or -1 -------------------------------------------------
    virtual ElementId getHostId2Cut() const { return m_hostId; }
    virtual ElementId getRefId(int /*index*/) const { return ElementId(); }
    // Whether a cut goes through the element: because of where the instance stands, or because the user chose it.
    bool cutsElement(int referenceIdx, ElementId id, bool chosenByUser) const;

    // No instance stands, over others, in itself; in a damaged file one may. True when something was put right.
    static bool repairHosts(ADocument* doc);

protected:
    InsertableInst() = default;
    using Instance::Instance;
    ~InsertableInst() override = 0;

    double m_elevation = 0.0;
    double m_hostParam = 0.0;
    ElementId m_hostId;
    Arr<ElementId> m_extraHostIds;
    Arr<ElementId> m_explicitHostIds;
};
