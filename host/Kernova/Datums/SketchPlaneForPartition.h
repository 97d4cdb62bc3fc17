// The sketch plane that an element uses when it moves to another partition. There is one partition: it keeps its own.
#pragma once

#include "Ostrel/Err.h"

class ADocument;
class Element;
class SketchPlane;

inline Err chooseSketchPlaneForPartition(ADocument*, const Element*, SketchPlane** /*plane*/, bool) {
    return Err_Success;
}
