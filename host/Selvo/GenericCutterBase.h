// Defines the part of the model that a view shows: everything behind all of its planes.
#pragma once

#include "Formex/Plane.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"

class GRep;

class GenericCutterBase {
public:
    enum Position : int { Removed = -1, Crossing = 0, Kept = 1 };

    virtual ~GenericCutterBase() = default;
    virtual Owner<GenericCutterBase> copy() const = 0;

    // Each plane removes everything on the side of its normal.
    const Arr<Plane>& getPlanes() const { return m_planes; }
    Position getPosition(const Outline& box) const;
    bool isAllRemoved(const GRep& grep) const;
    bool isAllKept(const GRep& grep) const;

    void transform(const Trf& trf);
    // A local cutter is in the coordinates of a type instead of the model.
    void setLocal(bool isLocal = true) { m_isLocal = isLocal; }

protected:
    GenericCutterBase() = default;
    GenericCutterBase(const GenericCutterBase&) = default;
    Arr<Plane> m_planes;

private:
    bool m_isLocal = false;
};

// For sections: keeps everything behind the plane, seen from the tip of its normal, up to a depth.
class PlaneCutter : public GenericCutterBase {
public:
    explicit PlaneCutter(const Plane& plane, double depth = 0);  // 0: unlimited
    Owner<GenericCutterBase> copy() const override { return Owner<GenericCutterBase>(new PlaneCutter(*this)); }
};

// Keeps everything within a box.
class BoxCutter : public GenericCutterBase {
public:
    explicit BoxCutter(const Outline& box, const Trf& trf = Trf());
    Owner<GenericCutterBase> copy() const override { return Owner<GenericCutterBase>(new BoxCutter(*this)); }
};
