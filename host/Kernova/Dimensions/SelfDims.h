// Dimensions that an element provides for itself.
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

// The length of a straight element, as a dimension between its ends that isn't in a document yet.
Err createLengthSelfDim(ADocument* doc, ElementId viewId, OwnerArr<Dimension>* dimensions, const Element* element,
                        const GLine& line, double, double, const GeomRef& start, const GeomRef& end, const XYZ& normal,
                        int, const GView* view);
// The distance between a dimension of this kind and the measured geometry.
double dimOffsetSetting(int kind, const DBView* view = nullptr);

// The labelled lengths of a family, visible in previews of its types when viewed straight on.
struct PreviewDimUtils {
    // A line from one reference to the next, with the name of the parameter. Null if both are at the same point.
    static Owner<GNode> draw(const LinearConstraint& dimension, int seg, int tag);
    // Completes the dimension with ticks and text, next to the outline of the type. Null for any other node.
    static Owner<GGroup> updateAndRelinquishGRep(GNode* dimension, const Outline& outline);
    static double getScale(const Outline& outline);  // the scale of previews: the longest side becomes 45 mm on paper
};
