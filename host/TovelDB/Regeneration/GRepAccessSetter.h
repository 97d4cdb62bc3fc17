// Access to the solids in an element's graphics, to read them or to change them. In the application the class also
// grants that access for a while, hence its name.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Trf.h"

class Element;
class GBRep;
class GFilterTestData;

class GRepAccessSetter {
public:
    // The solids visible in the view, in tree order, with the transforms to model coordinates.
    static void parseForGeometries(const Element* element, Arr<const GBRep*>* solids, const GFilterTestData* view,
                                   Arr<Trf>* trfs = nullptr);
    // For changing them: only the element's own solids, not those shared with other elements of its type.
    static void parseForGeometries(Element* element, Arr<GBRep*>* solids, const GFilterTestData* view,
                                   Arr<Trf>* trfs = nullptr);
    static void computeAndSetBBox(Element* element);
};
