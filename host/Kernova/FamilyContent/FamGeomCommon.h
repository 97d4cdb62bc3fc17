// View graphics shared by all elements drawn in families.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class DBView;
class Element;
class FamElemVisibility;
class GRep;

struct FamGeomCommon {
    // Whether the element's own visibility settings show it in the view. Graphics are only returned if they differ from
    // the stored ones.
    static Err generateGRep(const Element* element, const DBView* view, const FamElemVisibility& visibility, bool,
                            Owner<GRep>* grep, bool* visible);
    // If views cut the components of a family, such as windows, they also cut its solids in the family's own document.
    static GRep* generateSolidGRep(const Element* element, const DBView* view, bool* visible);
};
