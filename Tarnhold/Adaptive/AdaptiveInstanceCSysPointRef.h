// Keeps the point that represents an adaptive instance's coordinate system at the instance's transform.
#pragma once

#include "Kernova/Datums/PointElement.h"

class AdaptiveInstanceCSysPointRef : public PointElementReference {
    A_CLASS(AdaptiveInstanceCSysPointRef)
public:
    AdaptiveInstanceCSysPointRef() = default;
    void dump(ADumpContext&) const override {}

    Err getTrf(Trf& trf, Owner<FailureMessage>& failure, bool*, Arr<double>*) const override;
    void addParents(Arr<Atom>* parents) const override;
    void getHosts(Arr<ElementId>*) const override {}
};
