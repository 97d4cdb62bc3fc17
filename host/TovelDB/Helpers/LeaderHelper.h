// An element's side of tags and leaders that point at it: where they attach, and what they follow. Null for elements
// that have nothing special to say.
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

    // The curve along which a leader may end; null: the element has none.
    virtual Owner<GCurve> getCurveForLeader(const DBView*, double* /*point*/, bool) const { return nullptr; }
    // Non-zero: no place is known. Without a reference point the first place is answered.
    virtual Err getLeaderAttachPoint(const XYZ* /*reference*/, XYZOut /*point*/, ElementId /*view*/) const {
        return Err_Failure;
    }
    virtual Err getTagAnchorPoint(XYZOut /*point*/, ElementId /*view*/) const { return Err_Failure; }
    virtual ElementId getLeaderLineStyle() const { return ElementId(); }
    virtual Element* getArrowhead() const { return nullptr; }
    virtual void collectElbowPoints(Arr<XYZ>*, const Pick&) const {}
    virtual void moveElbows(const XYZ& /*vector*/) {}
    // What a tag depends on besides the element, by the parameters that it shows.
    virtual Err getTagParentAtoms(const kvo::Set<ElementId>& /*params*/, Arr<Atom>*) const { return Err_Failure; }
    virtual bool isDoorOrWindow() const { return false; }
    virtual bool isDoorOrWindowInPlan(const DBView*) const { return false; }
};
