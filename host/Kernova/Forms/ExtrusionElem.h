// A form swept along the normal of its sketch, from its start to its end parameter.
#pragma once
#include "Kernova/Forms/FormBetweenEnds.h"

class ExtrusionElem : public FormBetweenEnds {
    A_CLASS(ExtrusionElem)
public:
    ExtrusionElem();
    ExtrusionElem(ADocument* doc, ElementId sketch, double start, double end, bool isVoid);
    ~ExtrusionElem() override;

    // Creates a form from a sketch. Null if the sketch already has a user or if start and end are equal.
    static ExtrusionElem* create(ADocument* doc, Sketch* sketch, double start, double end, bool isVoid = false);

    // GenSweep
    int getSideFaceId(int curveTag) const override;
    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* out) const override;

    // Element
    const ExtrusionHelper* getExtrusionHelper() const override;

private:
    double& endParam(int end) override { return m_endParams[end]; }

    double m_endParams[2] = {0.0, 1.0};
    mutable Owner<ExtrusionHelper> m_oExtrusionHelper;
};
