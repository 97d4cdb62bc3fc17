// Ends of beams and braces in older documents named the geometry at which they are cut off. Until their document is
// open, it is kept here, by the ids of the members.
#pragma once

#include "Ostrel/Kvo.h"
#include "TovelDB/Document/GeomRef.h"

#include <array>

struct OldEndReferences {
    kvo::Map<ElementId, std::array<GeomRef, 2>> ofMembers;
};
