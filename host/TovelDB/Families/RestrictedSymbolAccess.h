// Reads from the record of a type which family it belongs to, for those who know no families.
#pragma once

#include "Ostrel/AString.h"
#include "TovelDB/Document/ElemRecAccess.h"

struct RestrictedSymbolAccess {
    static ElementId getSymbolFamilyId(const ElemRecAccess& type);  // -1 if it isn't a type of a family
    static AString getSymbolFamilyName(const ElemRecAccess& type);
    static AString getSymbolName(const ElemRecAccess& type);
};
