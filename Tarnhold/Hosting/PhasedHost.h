// The element that an instance is built and demolished with.
#pragma once

#include "Ostrel/ElementId.h"

class FamilyInstance;

// The instance's host, the owner of its face, or the handrail that it supports. Levels and planes don't count.
ElementId findPhasedHostId(const FamilyInstance& instance);
