// Access to all stored parameter values of a family.
#pragma once

#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"

// Changes the defaults, and then all rows of the type table.
template <class Change>
void changeValues(FamilyBase& family, Change change) {
    change(*family.getDefaultParamsForWrite());
    FamilyTypeTable& rows = *family.getFamilyTypeTableForWrite();
    for (int i = 0; i < rows.size(); ++i)
        change(rows[i].m_params);
}

// Removes those of the parameters that the family has.
template <size_t N>
void removeParams(FamilyBase& family, const ElementId (&ids)[N]) {
    for (const ElementId id : ids)
        if (family.getDefaultParams()->lookup(id))
            family.removeUserParam(id);
}
