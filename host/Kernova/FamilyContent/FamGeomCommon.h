// What elements drawn for families have in common when a view asks for them.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class DBView;
class Element;
class FamElemVisibility;
class GRep;

struct FamGeomCommon {
    // Whether the element's own visibility lets it show in the view. Graphics come out only when they are not simply
    // the stored ones.
    static Err generateGRep(const Element* element, const DBView* view, const FamElemVisibility& visibility, bool,
                            Owner<GRep>* grep, bool* visible);
    // Solids of a family whose components views cut, such as a window, are cut in its own document too.
    static GRep* generateSolidGRep(const Element* element, const DBView* view, bool* visible);
};
