// What documents of the application can hold, and Wallix knows by its kind alone: such elements are distinguished, and
// not built.
#pragma once

#include "TovelDB/Document/KnownKind.h"
#include "Wallix/HostObj.h"
#include "Wallix/SketchedHost.h"

A_KNOWN_KIND(CompoundCeilingType, CeilingType)  // a ceiling type made of layers
A_KNOWN_KIND(WallFoundation, HostObj)           // a foundation under a wall
