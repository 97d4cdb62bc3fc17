// Booleans of faces in one plane.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/Err.h"

class Face;

// The face stands alone; its loops become those of the result. Its id, style and surface stay.
Err replaceByBoolean(Face* face, const Face& other, BooleanOperation::Enum operation);
