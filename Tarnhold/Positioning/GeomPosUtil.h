// How framing members lie beside their driving curves. None has positioning data yet: justification is the driver's.
#pragma once

class Element;

struct GeomPosUtil {
    static bool isGeomJustificationEnabledForElement(const Element*) { return false; }
};
