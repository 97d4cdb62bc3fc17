// The fill patterns of faces in a view: that of the material, unless the view overrides it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class ADocument;
class DBView;
class Element;
class GFace;
class GFilling;
class Trf;

// A flag for cut faces that don't hide anything behind them.
inline constexpr unsigned kSeeThroughCut = 0x40000000;

// Positions patterns on faces. By default, a pattern starts at the origin of the surface.
class FillPatternPlacerBase {
public:
    virtual ~FillPatternPlacerBase() = default;
    // Adapts to faces in other coordinates.
    virtual void transform(const Trf& trf) = 0;
    virtual Err placePattern(const GFace& face, GFilling* filling) const = 0;
};

// The cut pattern of a material; false if it has none.
bool getCutPatternIdAndColor(const ADocument* doc, ElementId materialId, ElementId* patternId, int* color);
// The pattern set in the view; false, with unchanged outputs, if there is no override.
bool getCutPatternOverrides(const DBView* view, ElementId categoryId, ElementId* patternId, int* color,
                            ElementId* materialId);
bool getCutPatternOverrides(const Element* element, const DBView* view, ElementId* patternId, int* color,
                            ElementId* materialId, bool);
// Fills the face. An invalid pattern removes the fill.
Err applyFillPattern(GFace* face, const ADocument* doc, ElementId patternId, int color, ElementId categoryId,
                     const FillPatternPlacerBase* placer = nullptr);
