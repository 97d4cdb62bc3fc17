// Draws a detail component in place of an element. Null for elements without one.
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

    // Whether the view shows the element with the detail of a profile family.
    virtual bool hasCustomProfile(const Element*, const DBView*) const { return false; }
    virtual bool replacesOwnGeometry() const { return false; }
    // The loops are in model coordinates; the first starts at the origin of the profile. The transform maps the
    // profile's graphics to the model. `source` receives the element that the profile belongs to, then the family or
    // type with the graphics.
    virtual Err getCustomProfilePlacement(const Element*, const DBView*, OwnerArr<CurveLoop>*, Trf*,
                                          const Element** /*source*/) const {
        return Err_NotApplicable;
    }

    // Adds or substitutes the profile's detail if the view looks along the profile.
    void addDetailForCustomProfile(const DBView* view, GRep* graphics, const Element* element) const;
};
