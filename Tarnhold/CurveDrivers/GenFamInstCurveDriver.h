// The curve driver of an instance: the curve that the instance was placed along. It keeps the curve on the instance's
// sketch plane. The classes below say how the instance lies along the curve.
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

    const XYZ* getDirVec() const;  // of a line; null, with a warning, for all else
    double getLength() const;      // 0, with a warning, without a curve

    // Names what the transform of the instance depends on, or computes it: the latter only in classes below.
    virtual Err computeTrfFromLine(const FamilyInstance* inst, Trf* trf, Arr<Atom>* parents) const;

    // ---- The plane in which the curve lies: a sketch plane, or one that the driver works out
    virtual bool hasComputedSketchPlane(const FamilyInstance*) const { return false; }
    virtual Err getComputedSketchPlaneParams(const FamilyInstance*, XYZOut /*origin*/, XYZOut /*normal*/) const {
        return Err_NotApplicable;
    }
    // Takes the curve along to where its sketch plane has gone.
    virtual Err regenForSketchPlane(Element* element);
    // While the instance is moved together with its plane, it does not also follow the plane.
    bool shouldSkipAdjTrf() const { return m_skipsAdjTrf; }
    void setShouldSkipAdjTrf(bool skip);

    // ---- Answers for dimensions and parameters
    // Whether the height above the level is the instance's own.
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
    // Moves the instance as its sketch plane has moved, unless it is to skip that.
    void followSketchPlane(FamilyInstance* inst, const SketchPlane& plane) const;

private:
    bool m_skipsAdjTrf = false;  // not stored
};
