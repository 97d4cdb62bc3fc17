// Reads the family of a type from its record, without depending on family classes.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Document/ElemRecAccess.h"

struct RestrictedSymbolAccess {
    static ElementId getSymbolFamilyId(const ElemRecAccess& type);  // -1 if it isn't a family type
    static AString getSymbolFamilyName(const ElemRecAccess& type);
    static AString getSymbolName(const ElemRecAccess& type);
};
