// Which framing members are positioned beside their location lines, and the cell that says how. Beams and braces are;
// members without a cell lie as their curve driver says.
#pragma once

#include "TovelDB/Document/Atom.h"

class Element;
class FamilyInstance;
class GeomPositioningCell;

struct GeomPosUtil {
    // A null element is refused with an ArgumentNullException.
    static bool isGeomJustificationEnabledForStructType(const Element* element);
    static bool isGeomJustificationEnabledForElement(const Element* element);  // and it has its cell
    static bool isParameterizedJoinCutbackEnabledForStructType(const Element* element);
    static bool isParameterizedJoinCutbackEnabledForElement(const Element* element);  // concrete never

    static bool hasGeomPositioningCell(const Element* element);
    // Null for members that are not positioned.
    static GeomPositioningCell* getOrAddGeomPositioningCell(FamilyInstance* instance);
};
