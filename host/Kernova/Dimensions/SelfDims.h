// Dimensions that an element offers of itself.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "Pictal/GGroup.h"
#include "TovelDB/Document/GeomRef.h"

class ADocument;
class DBView;
class Dimension;
class Element;
class GLine;
class GView;
class LinearConstraint;
class Outline;

// The length of a straight element, between the references at its ends: a dimension that is in no document yet.
Err createLengthSelfDim(ADocument* doc, ElementId viewId, OwnerArr<Dimension>* dimensions, const Element* element,
                        const GLine& line, double, double, const GeomRef& start, const GeomRef& end, const XYZ& normal,
                        int, const GView* view);
// How far dimensions of a kind stand from what they measure.
double dimOffsetSetting(int kind, const DBView* view = nullptr);

// The labelled lengths of a family, which previews of its types show to those who look straight at them.
struct PreviewDimUtils {
    // From one reference to the next, and the name of the parameter. Null when the two lie at one place.
    static Owner<GNode> draw(const LinearConstraint& dimension, int seg, int tag);
    // Beside the outline of the type, with its strokes and its text. Null for everything else.
    static Owner<GGroup> updateAndRelinquishGRep(GNode* dimension, const Outline& outline);
    static double getScale(const Outline& outline);  // of previews, paper over model: the longest side gets 45 mm
};
