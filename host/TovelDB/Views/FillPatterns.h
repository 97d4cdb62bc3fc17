// How faces are filled that a view draws: by the pattern of their material, unless the view says otherwise.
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

// A flag of cut faces: they hide nothing that lies behind them.
inline constexpr unsigned kSeeThroughCut = 0x40000000;

// Puts a pattern in its place on a face. Without one it starts where the surface does.
class FillPatternPlacerBase {
public:
    virtual ~FillPatternPlacerBase() = default;
    // For faces in other coordinates.
    virtual void transform(const Trf& trf) = 0;
    virtual Err placePattern(const GFace& face, GFilling* filling) const = 0;
};

// Of the material; false when it has no cut pattern.
bool getCutPatternIdAndColor(const ADocument* doc, ElementId materialId, ElementId* patternId, int* color);
// What the view shows instead; false when it has no override, and the outputs stay.
bool getCutPatternOverrides(const DBView* view, ElementId categoryId, ElementId* patternId, int* color,
                            ElementId* materialId);
bool getCutPatternOverrides(const Element* element, const DBView* view, ElementId* patternId, int* color,
                            ElementId* materialId, bool);
// Fills the face; an invalid pattern leaves it empty.
Err applyFillPattern(GFace* face, const ADocument* doc, ElementId patternId, int color, ElementId categoryId,
                     const FillPatternPlacerBase* placer = nullptr);
