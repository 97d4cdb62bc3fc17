// In older documents, ends of beams and braces refer to the geometry that cuts them off. These references are kept
// here, by member id, until the document is open.
#pragma once

#include "Ostrel/Kvo.h"
#include "TovelDB/Document/GeomRef.h"

#include <array>

struct OldEndReferences {
    kvo::Map<ElementId, std::array<GeomRef, 2>> ofMembers;
};
