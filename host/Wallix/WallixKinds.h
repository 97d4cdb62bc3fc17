// Element kinds that documents can contain and that Wallix only distinguishes by class. They have no behaviour.
#pragma once

#include "TovelDB/Document/KnownKind.h"
#include "Wallix/HostObj.h"
#include "Wallix/SketchedHost.h"

A_KNOWN_KIND(CompoundCeilingType, CeilingType)  // a ceiling type that consists of layers
A_KNOWN_KIND(WallFoundation, HostObj)           // a foundation under a wall
