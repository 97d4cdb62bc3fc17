// A form swept along the normal of its sketch, from its start to its end parameter.
#pragma once
#include "Kernova/Forms/GenSweep.h"

class ExtrusionElem : public GenSweep {
    A_CLASS(ExtrusionElem)
public:
    ExtrusionElem();
    ExtrusionElem(ADocument* doc, ElementId sketch, double start, double end, bool isVoid);
    ~ExtrusionElem() override;

    // Makes a form of a sketch that has no user yet. Null when it has one or when start and end are the same.
    static ExtrusionElem* create(ADocument* doc, Sketch* sketch, double start, double end, bool isVoid = false);

    double getEndParam(int end) const;

    // Refuses with 5 what is no length and what would leave no thickness.
    Err setEndParam(int end, double value);
    static ElementId getEndParamId(int end);

    // GenSweep
    int getSideFaceId(int curveTag) const override;
    int getCurveTagOfSideFace(int faceId) const override;
    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* out) const override;
    void getDrivableParams(Arr<ElementId>* params) const override;
    void getEndPlane(int end, Plane* plane) const override;
    void addEndAtoms(int end, Arr<Atom>* atoms) const override;

    // Element
    const ExtrusionHelper* getExtrusionHelper() const override;
    Err listParams(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

protected:
    Err moveEnd(int end, double distance, Arr<Atom>* atoms) override;

private:
    double m_endParams[2] = {0.0, 1.0};
    mutable Owner<ExtrusionHelper> m_oExtrusionHelper;
};
