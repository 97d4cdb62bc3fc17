// How an element is drawn when its detail component stands for it. Null for all others.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class CurveLoop;
class DBView;
class Element;
class GRep;
class Trf;

class DetailrepHelper {
public:
    virtual ~DetailrepHelper() = default;

    // Whether the element shows the detail of a profile family in the view.
    virtual bool hasCustomProfile(const Element*, const DBView*) const { return false; }
    virtual bool replacesOwnGeometry() const { return false; }
    // The loops stand in the model, the first where the profile has its origin, and the transform turns the profile's
    // graphics there. `source`: the element whose profile it is, then the family or type that has the graphics.
    virtual Err getCustomProfilePlacement(const Element*, const DBView*, OwnerArr<CurveLoop>*, Trf*,
                                          const Element** /*source*/) const {
        return Err_NotApplicable;
    }

    // What a view shows of the element, where it looks along the profile, becomes the detail of the profile.
    void addDetailForCustomProfile(const DBView* view, GRep* graphics, const Element* element) const;
};
