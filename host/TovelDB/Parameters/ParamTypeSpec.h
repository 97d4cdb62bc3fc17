// What kind of values a parameter takes, in four words that mean the same in every document.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Parameters/ParamEnumerations.h"

class AString;
class ParamDef;

struct ParamTypeSpec {
    int m_type = ParamType::None;  // a ParamType
    int m_detail = -1;             // the category of a family type, the unit type of a number
    int m_allowedValues = 0;       // AllowedValues, for numbers
    int m_flags = 0;

    bool operator==(const ParamTypeSpec& other) const {
        return m_type == other.m_type && m_detail == other.m_detail && m_allowedValues == other.m_allowedValues &&
               m_flags == other.m_flags;
    }
    bool operator!=(const ParamTypeSpec& other) const { return !(*this == other); }
};

extern const ParamTypeSpec invalidParamTypeSpec;

// Inverses of each other. A definition that the four words cannot express gives the invalid one.
ParamTypeSpec paramDefToParamType(const ParamDef* definition);
Err paramTypeToParamDef(const ParamTypeSpec& type, Owner<ParamDef>* definition);

bool paramTypeSpecsAreStrictlyCompatible(const ParamDef* a, const ParamDef* b);  // all four words agree
bool isParamTypeForUserParams(const ParamTypeSpec& type);

// Reads a column header of a type catalog or size table: "Name [kind unit]". Without the bracket the column holds plain
// numbers: the type is 0. Non-zero when the bracket names no known kind, or a unit of another kind. The display unit is
// the unit's symbol, empty when the document's is meant.
Err parseColumnHeader(const AString& header, AString* name, int* paramType, int* unitType, AString* displayUnit,
                      bool flag);
