// The parameters that only beams and braces have: how they lie beside their line, how high their ends are, how they are
// held.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/TrueFalseMaybe.h"

class FamilyInstance;
class ParameterValue;

Owner<ParameterValue> readFramingParam(const FamilyInstance& member, ElementId id);  // null: another source's parameter
Err writeFramingParam(FamilyInstance* member, ElementId id, const ParameterValue& value);  // 11: likewise
TrueFalseMaybe canChangeFramingParam(const FamilyInstance& member, ElementId id);
