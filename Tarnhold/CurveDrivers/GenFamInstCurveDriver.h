// The curve driver of an instance: the curve along which it was placed. It keeps the curve on the instance's sketch
// plane. Derived classes define how the instance is positioned along the curve.
#pragma once

#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/VecOps.h"

class FamilyInstance;
class Pick;
class SketchPlane;

class GenFamInstCurveDriver : public CurveDriver {
    A_CLASS(GenFamInstCurveDriver)
public:
    ~GenFamInstCurveDriver() override = 0;

    const XYZ* getDirVec() const;  // of a line; null, with a warning, for other curves
    double getLength() const;      // 0, with a warning, if there is no curve

    // Lists the parents of the instance's transform, or computes it; only derived classes do the latter.
    virtual Err computeTrfFromLine(const FamilyInstance* inst, Trf* trf, Arr<Atom>* parents) const;

    // ---- The plane of the curve: a sketch plane, or one computed by the driver
    virtual bool hasComputedSketchPlane(const FamilyInstance*) const { return false; }
    virtual Err getComputedSketchPlaneParams(const FamilyInstance*, XYZOut /*origin*/, XYZOut /*normal*/) const {
        return Err_NotApplicable;
    }
    // Moves the curve with its sketch plane.
    virtual Err regenForSketchPlane(Element* element);
    // If the instance is moved together with its plane, it must not follow the plane as well.
    bool shouldSkipAdjTrf() const { return m_skipsAdjTrf; }
    void setShouldSkipAdjTrf(bool skip);

    // ---- For dimensions and parameters
    // Whether the height above the level can be set on the instance.
    virtual bool isOffsetVariable(const FamilyInstance*) const { return false; }
    virtual bool isDriverPick(const FamilyInstance*, const Pick&, int* /*end*/) const { return false; }
    virtual Err getUnderlyingRefPlane(const FamilyInstance*, const SegInPlaneRef&, const double* /*point*/,
                                      const Plane*, Plane* /*out*/, Arr<Atom>*) const {
        return Err_NotApplicable;
    }
    virtual int getEndPredefRef(int end) const { return end == 0 ? 0 : 2; }  // a FamilyPredefRef: left and right

    // CurveDriver
    Err getNormal(const Element* element, XYZ* normal) const override;
    SegInPlaneRef* createRef(const Element* element, int index) const override;
    bool suppressInaccurateCurveCheck(const Element* element) const override;
    void getAllAtoms(const Element* element, Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;

protected:
    GenFamInstCurveDriver() = default;
    // Applies the movement of the sketch plane to the instance, unless that is to be skipped.
    void followSketchPlane(FamilyInstance* inst, const SketchPlane& plane) const;

private:
    bool m_skipsAdjTrf = false;  // not stored
};
