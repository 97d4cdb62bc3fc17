// The type of a parameter's values in four numbers, which have the same meaning in every document.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Parameters/ParamEnumerations.h"

class AString;
class ParamDef;

struct ParamTypeSpec {
    int m_type = ParamType::None;  // a ParamType
    int m_detail = -1;             // category of a family type, or unit type of a number
    int m_allowedValues = 0;       // AllowedValues; only for numbers
    int m_flags = 0;

    bool operator==(const ParamTypeSpec& other) const {
        return m_type == other.m_type && m_detail == other.m_detail && m_allowedValues == other.m_allowedValues &&
               m_flags == other.m_flags;
    }
    bool operator!=(const ParamTypeSpec& other) const { return !(*this == other); }
};

extern const ParamTypeSpec invalidParamTypeSpec;

// Convert in both directions. Definitions that can't be expressed give an invalid type spec.
ParamTypeSpec paramDefToParamType(const ParamDef* definition);
Err paramTypeToParamDef(const ParamTypeSpec& type, Owner<ParamDef>* definition);

bool paramTypeSpecsAreStrictlyCompatible(const ParamDef* a, const ParamDef* b);  // all four numbers are equal
bool isParamTypeForUserParams(const ParamTypeSpec& type);

// Parses a column header of a type catalog or size table: "Name [kind unit]". Without brackets, the column contains
// plain numbers and the type is 0. Returns an error for an unknown kind or a unit that doesn't match it. `displayUnit`
// is the unit's symbol; empty for the document's unit.
Err parseColumnHeader(const AString& header, AString* name, int* paramType, int* unitType, AString* displayUnit, bool);
