// Creates family content from code, in the family's own document and within the caller's transaction.
#pragma once

#include "Formex/CurveLoop.h"
#include "Formex/Plane.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/GeomRef.h"

class ADocument;
class ComplexOpening;
class Element;
class ExtrusionElem;
class SketchPlane;

// A solid extruded from planar loops in one direction.
struct SimpleExtrusionData {
    OwnerArr<CurveLoop> loops;
    double depth = 0.0;
    XYZ direction;
};
// Creates its own plane and sketch. Null if the loops aren't in one plane perpendicular to the direction.
ExtrusionElem* createExtrusionFromExtrusionData(ADocument* doc, const SimpleExtrusionData& data, bool isVoid = false,
                                                int visibility = 1);
SketchPlane* createNewSketchPlane(ADocument* doc, const Plane& plane);  // a free plane, which nothing moves

// Adds the element to the document's family. `visibility` contains the bits of FamElemVisibility; 1 and -1 leave the
// element's own settings unchanged.
void registerElementWithFamily(ADocument* doc, Element* element, int visibility);

// The opening that cuts the sample host of a family's document; null if there is none.
ComplexOpening* getComplexOpeningFromHostInFamEnv(const Element* host);
