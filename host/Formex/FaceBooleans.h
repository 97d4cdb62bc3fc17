// Boolean operations on coplanar faces.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/Err.h"

class Face;

// The face must stand alone. It gets the loops of the result and keeps its id, style and surface.
Err replaceByBoolean(Face* face, const Face& other, BooleanOperation::Enum operation);
