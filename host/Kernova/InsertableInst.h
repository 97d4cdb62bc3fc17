// An instance that stands in hosts: which ones, where along them, and how high above its level.
#pragma once
#include "Kernova/Instance.h"

class InsertableInst : public Instance {
    A_CLASS(InsertableInst)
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
