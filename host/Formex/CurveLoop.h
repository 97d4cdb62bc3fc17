// Curves that follow one another, as a rule round to the first. They keep their tags when the loop is copied, moved or
// turned round.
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

    // The open mark is brought up to date by updateOpenStatus.
    bool isOpen() const { return m_isOpen; }
    void updateOpenStatus(const TessEpsCntrl& eps = TessEpsCntrl());
    // Turns single curves round until each begins where the one before ends; false when they do not meet.
    bool flipCurvesToMakeContinuous(const TessEpsCntrl& eps = TessEpsCntrl());
    // Every curve sound, each beginning where the one before ends. Type 0: closed loops only; 2: open ones too.
    bool isValid(const TessEpsCntrl& eps = TessEpsCntrl(), int openLoopType = 0) const;

    double getSignedArea(const XYZ& normal) const;  // positive when counter-clockwise about it
    bool isCCW(const XYZ& normal, double eps = kVecTolerance, Err* err = nullptr) const;
    Err getPlane(Plane* plane) const;  // the loop is counter-clockwise about its normal; fails when it spans none
    void getBBox(Outline* box) const;

    void flip();
    Err transform(const Trf& trf);
    Owner<CurveLoop> transformLoop(const Trf& trf) const;  // null when the transform is unfit

private:
    OwnerArr<GCurve> m_curves;
    bool m_isOpen = false;
};
