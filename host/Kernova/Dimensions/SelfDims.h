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
class Outline;

// The length of a straight element, between the references at its ends: a dimension that is in no document yet.
Err createLengthSelfDim(ADocument* doc, ElementId viewId, OwnerArr<Dimension>* dimensions, const Element* element,
                        const GLine& line, double, double, const GeomRef& start, const GeomRef& end, const XYZ& normal,
                        int, const GView* view);
// How far dimensions of a kind stand from what they measure.
double dimOffsetSetting(int kind, const DBView* view = nullptr);

struct PreviewDimUtils {
    // Dimensions that a type's preview shows. They are not drawn: null.
    static Owner<GGroup> updateAndRelinquishGRep(GNode* /*dimension*/, const Outline&) { return nullptr; }
};
