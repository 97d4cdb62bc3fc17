// Simple queries about instance parameters.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class FamilyInstance;
class ParamStorage;

// Returns the value of an instance parameter: the instance's own, or the one reported by the type. Returns
// Err_NotInstanceParameter for a type parameter and Err_NotApplicable if the type doesn't have it.
Err getInstanceParam(const FamilyInstance* instance, ElementId paramId, ParamStorage* value);

// Whether the instance is placed on a level, in a host or on a plane, rather than between two levels, along a line or
// by a grid.
bool isPlacedIndividually(const FamilyInstance& instance);
// Whether the instance is on a work plane and shows its elevation there.
bool showsWorkPlaneElevation(const FamilyInstance* instance);
// Returns the height of an instance on a work plane above its schedule level, and whether the plane is vertical, so
// that the instance can be moved up and down. Outputs may be null.
Err calcWorkPlaneElevation(const FamilyInstance* instance, double* elevation, bool* isVertical);

// Returns `usage` if it is valid for this beam or brace, otherwise Other.
StructuralInstanceUsage::Enum getAllowedUsage(const FamilyInstance* instance, StructuralInstanceUsage::Enum usage);
