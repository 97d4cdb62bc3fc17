/*
 * Supplies the name tables for the family enumerations and turns a section shape into text.
 */
#include "TovelDB/Families/FamilyBaseEnumerations.h"

#include "Ostrel/AString.h"
#include "Ostrel/EnumNames.h"

A_ENUM_NAMES(ProfileFamilyUsage, Any, Division1, Usage2, Usage3, Usage4, Usage5, OneLoop6, OneLoop7, Usage8, Usage9,
             Usage10, OneLoop11, OneLoop12)
A_ENUM_NAMES(StructuralInstanceUsage, Undefined, Column, Rank3, Rank4, Rank5, Other, Brace, Dominant, BraceOther, Unset,
             TrussBeam, TrussBrace)
A_ENUM_NAMES(StructuralMaterialType, Undefined, Material1, Concrete, Wood, Material4, Material5, Material6, Material7)
A_ENUM_NAMES(StructuralSectionShape, Other)
A_ENUM_NAMES(StructuralType, NonStructural, Beam, Brace, Column, Footing, UnknownFraming)

template <>
AString Enum::getText<StructuralSectionShape::Enum>(StructuralSectionShape::Enum value) {
    // The list above names only Other, so a value such as Invalid (-1) has no entry there; a null
    // name becomes an empty string.
    const char* name = getNameAsConstChar(value);
    return name ? name : "";
}
