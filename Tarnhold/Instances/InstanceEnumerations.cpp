/*
 * Registers the enumerator names of the framing enumerations and supplies the display text of the
 * join status from string resources.
 */
#include "Instances/InstanceEnumerations.h"

#include "Ostrel/AString.h"
#include "Ostrel/EnumNames.h"
#include "Ostrel/ResourceId.h"

// Each list gives the enumerators in the order of their values in the header, so a new enumerator
// belongs at the same place in both.
A_ENUM_NAMES(LocationLineOffsetType, Disabled, Local, JoinedElem, Global)
A_ENUM_NAMES(OffsetYReferenceType, Disabled, Left, Center, Right, Max)
A_ENUM_NAMES(OffsetZReferenceType, Disabled, Top, Center, Bottom, Max)
A_ENUM_NAMES(StructuralFramingJoinStatus, BothJoinsEnabled, NotBothJoinsEnabled)
A_ENUM_NAMES(YJustification, Left, Center, Origin, Right)
A_ENUM_NAMES(YZJustificationOption, Uniform, Independent)
A_ENUM_NAMES(ZJustification, Top, Center, Origin, Bottom)

template <>
AString Enum::getText<StructuralFramingJoinStatus::Enum>(StructuralFramingJoinStatus::Enum value) {
    AString text;
    // Each status has its own string resource. Any other value leaves the text as constructed,
    // with nothing loaded.
    if (value == StructuralFramingJoinStatus::BothJoinsEnabled)
        text.loadString({"String_Generated_Enum_StructuralFramingJoinStatus_BothJoinsEnabled", 6466});
    else if (value == StructuralFramingJoinStatus::NotBothJoinsEnabled)
        text.loadString({"String_Generated_Enum_StructuralFramingJoinStatus_NotBothJoinsEnabled", 6467});
    return text;
}
