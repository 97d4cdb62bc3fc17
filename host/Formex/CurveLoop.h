// A chain of curves, normally closed. The curves keep their tags when the loop is copied, moved or reversed.
#pragma once

#include "Formex/TessEpsCntrl.h"
#include "Ostrel/AObject.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"

class Outline;
class Plane;

class CurveLoop : public AObject {
    A_CLASS(CurveLoop)
public:
    CurveLoop() = default;
    CurveLoop(const CurveLoop& other);
    CurveLoop& operator=(const CurveLoop& other);
    Owner<CurveLoop> copy() const { return Owner<CurveLoop>(new CurveLoop(*this)); }

    int getNumCurves() const { return m_curves.size(); }
    const GCurve* getCurve(int index) const { return m_curves[index]; }
    GCurve* getCurve(int index) { return m_curves[index]; }
    OwnerArr<GCurve>::iterator begin() const { return m_curves.begin(); }
    OwnerArr<GCurve>::iterator end() const { return m_curves.end(); }
    void append(Owner<GCurve> curve) { m_curves.append(std::move(curve)); }
    Owner<GCurve> removeCurveFromLoop(const GCurve* curve);

    // Call updateOpenStatus to update this flag.
    bool isOpen() const { return m_isOpen; }
    void updateOpenStatus(const TessEpsCntrl& eps = TessEpsCntrl());
    // Reverses individual curves so that each starts where the previous one ends. False if they don't meet.
    bool flipCurvesToMakeContinuous(const TessEpsCntrl& eps = TessEpsCntrl());
    // Whether all curves are valid and connected. An `openLoopType` of 0 accepts closed loops only, 2 also open ones.
    bool isValid(const TessEpsCntrl& eps = TessEpsCntrl(), int openLoopType = 0) const;

    double getSignedArea(const XYZ& normal) const;  // positive if the loop is counter-clockwise about the normal
    bool isCCW(const XYZ& normal, double eps = kVecTolerance, Err* err = nullptr) const;
    Err getPlane(Plane* plane) const;  // with the loop counter-clockwise; fails if there is none
    void getBBox(Outline* box) const;

    void flip();
    Err transform(const Trf& trf);
    Owner<CurveLoop> transformLoop(const Trf& trf) const;  // null if the transform is unsuitable

private:
    OwnerArr<GCurve> m_curves;
    bool m_isOpen = false;
};
