// Makes the content of a family from code: in its own document, within its transaction.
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

// A solid that goes from flat loops in a direction.
struct SimpleExtrusionData {
    OwnerArr<CurveLoop> loops;
    double depth = 0.0;
    XYZ direction;
};
// With its own plane and sketch. Null when the loops do not lie in one plane square to the direction.
ExtrusionElem* createExtrusionFromExtrusionData(ADocument* doc, const SimpleExtrusionData& data, bool isVoid = false,
                                                int visibility = 1);
SketchPlane* createNewSketchPlane(ADocument* doc, const Plane& plane);  // that nothing moves

// Enters the element in the document's family. The bits are those of FamElemVisibility; 1 and -1 leave the element as
// it shows by itself.
void registerElementWithFamily(ADocument* doc, Element* element, int visibility);

// What cuts the host that a family's document has in the place of a wall or a floor; null when nothing does.
ComplexOpening* getComplexOpeningFromHostInFamEnv(const Element* host);
