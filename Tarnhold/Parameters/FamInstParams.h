// Short questions about the parameters of instances.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class FamilyInstance;
class ParamStorage;

// The value of one of the type's instance parameters: the instance's own, or what the type measures.
// Err_NotInstanceParameter for a parameter of the type, Err_NotApplicable for one that it does not have.
Err getInstanceParam(const FamilyInstance* instance, ElementId paramId, ParamStorage* value);

// Stands on a level, in a host or on a plane, and not between two levels, along a line or where its grid puts it.
bool hasPlaceOfItsOwn(const FamilyInstance& instance);
// Whether the instance stands on the work plane of whatever its family was made for, and shows how high.
bool showsWorkPlaneElevation(const FamilyInstance* instance);
// How high an instance on a work plane stands above the level that it is scheduled with, and whether the plane is
// upright, so that it can be moved up and down. The outputs may be null.
Err calcWorkPlaneElevation(const FamilyInstance* instance, double* elevation, bool* isVertical);

// Beams and braces have roles of their own; any other counts as Other.
StructuralInstanceUsage::Enum getAllowedUsage(const FamilyInstance* instance, StructuralInstanceUsage::Enum usage);
