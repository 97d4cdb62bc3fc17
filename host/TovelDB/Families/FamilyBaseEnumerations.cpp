#include "TovelDB/Families/FamilyBaseEnumerations.h"

#include "Ostrel/AString.h"
#include "Ostrel/EnumNames.h"

A_ENUM_NAMES(ProfileFamilyUsage, Any)
A_ENUM_NAMES(StructuralInstanceUsage, Undefined, Column, Rank3, Rank4, Rank5, Other, Brace, Dominant, BraceOther,
             Unset, TrussBeam, TrussBrace)
A_ENUM_NAMES(StructuralMaterialType, Undefined, Material1, Concrete, Wood, Material4, Material5, Material6, Material7)
A_ENUM_NAMES(StructuralSectionShape, Other)
A_ENUM_NAMES(StructuralType, NonStructural, Beam, Brace, Column, Footing, UnknownFraming)

template <>
AString Enum::getText<StructuralSectionShape::Enum>(StructuralSectionShape::Enum value) {
    const char* name = getNameAsConstChar(value);
    return name ? name : "";
}
