// How tags and leaders attach to an element, and what they depend on. Null for elements without special behaviour.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"

class Atom;
class DBView;
class Element;
class Pick;

class LeaderHelper {
public:
    virtual ~LeaderHelper() = default;

    // The curve on which a leader may end; null if there is none.
    virtual Owner<GCurve> getCurveForLeader(const DBView*, double* /*point*/, bool) const { return nullptr; }
    // Returns an error if there is no attachment point. Without a reference point, returns the first one.
    virtual Err getLeaderAttachPoint(const XYZ* /*reference*/, XYZOut /*point*/, ElementId /*view*/) const {
        return Err_Failure;
    }
    virtual Err getTagAnchorPoint(XYZOut /*point*/, ElementId /*view*/) const { return Err_Failure; }
    virtual ElementId getLeaderLineStyle() const { return ElementId(); }
    virtual Element* getArrowhead() const { return nullptr; }
    virtual void collectElbowPoints(Arr<XYZ>*, const Pick&) const {}
    virtual void moveElbows(const XYZ& /*vector*/) {}
    // What a tag that shows these parameters depends on, apart from the element itself.
    virtual Err getTagParentAtoms(const kvo::Set<ElementId>& /*params*/, Arr<Atom>*) const { return Err_Failure; }
    virtual bool isDoorOrWindow() const { return false; }
    virtual bool isDoorOrWindowInPlan(const DBView*) const { return false; }
};
