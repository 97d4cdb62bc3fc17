// The common base of extrusions and blends. Both have a start and an end, which are measured from their sketch plane
// and can be driven by family parameters.
#pragma once
#include "Kernova/Forms/GenSweep.h"

class FormBetweenEnds : public GenSweep {
public:
    static bool areEnds(double start, double end);  // whether both are valid lengths and far enough apart

    double getEndParam(int end) const { return const_cast<FormBetweenEnds*>(this)->endParam(end == 1); }
    Err setEndParam(int end, double value);  // Err_InvalidInput if it isn't a valid length
    static ElementId getEndParamId(int end);

    // GenSweep
    void getDrivableParams(Arr<ElementId>* params) const override;
    void getEndPlane(int end, Plane* plane) const override;
    void addEndAtoms(int end, Arr<Atom>* atoms) const override;

    // Element
    Err listParams(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

protected:
    using GenSweep::GenSweep;
    virtual double& endParam(int end) = 0;  // stored in the derived class

    // If a parameter drives the end, the parameter is changed and the end follows.
    Err moveEnd(int end, double distance, Arr<Atom>* atoms) override;
};
