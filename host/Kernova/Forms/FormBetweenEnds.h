// What extrusions and blends have in common: they go from a start to an end, measured from their sketch plane, and a
// family's parameters can drive both.
#pragma once
#include "Kernova/Forms/GenSweep.h"

class FormBetweenEnds : public GenSweep {
public:
    static bool areEnds(double start, double end);  // sound lengths that leave a thickness

    double getEndParam(int end) const { return const_cast<FormBetweenEnds*>(this)->endParam(end == 1); }
    Err setEndParam(int end, double value);  // Err_InvalidInput if it isn't a length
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
    virtual double& endParam(int end) = 0;  // the class of the form stores them

    // Where a parameter drives the end, that changes, and the end follows.
    Err moveEnd(int end, double distance, Arr<Atom>* atoms) override;
};
