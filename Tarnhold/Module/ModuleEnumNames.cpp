// Names of the module's enumerations: public operations refuse a value that has none.
#include "Ostrel/EnumNames.h"

#include "Ostrel/AString.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Document/Enumerations.h"

// A value added to one of these enumerations needs its name added to the list here as well,
// otherwise it has none and is refused. The names are enumerators of the given type, so the same
// word, such as None or Center, can occur in several lists.
A_ENUM_NAMES(ColumnAttachmentCutStyle, CutColumn, CutTarget, None)
A_ENUM_NAMES(ColumnAttachmentJustification, Minimum, Midpoint, Maximum, Tangent)
A_ENUM_NAMES(FamilyInstanceReferenceType, Left, CenterLeftRight, Right, Front, CenterFrontBack, Back, Bottom,
             CenterElevation, Top, StrongReference, WeakReference, NotAReference)
A_ENUM_NAMES(FamilyPlacementType, OneLevelBased, OneLevelBasedHosted, TwoLevelsBased, ViewBased, WorkPlaneBased,
             CurveBased, CurveBasedDetail, CurveDrivenStructural, Adaptive, Invalid)
A_ENUM_NAMES(FamilySurfaceConnectorIndex, SurfaceConnectorBase)
A_ENUM_NAMES(LocationLineOffsetType, Disabled, Local, JoinedElem, Global)
A_ENUM_NAMES(OffsetYReferenceType, Disabled, Left, Center, Right, Max)
A_ENUM_NAMES(OffsetZReferenceType, Disabled, Top, Center, Bottom, Max)
A_ENUM_NAMES(StructuralFramingJoinStatus, BothJoinsEnabled, NotBothJoinsEnabled)
A_ENUM_NAMES(YJustification, Left, Center, Origin, Right)
A_ENUM_NAMES(YZJustificationOption, Uniform, Independent)
A_ENUM_NAMES(ZJustification, Top, Center, Origin, Bottom)

template <>
AString Enum::getText<StructuralFramingJoinStatus::Enum>(StructuralFramingJoinStatus::Enum value) {
    // Starts without loaded text, and at most one of the two branches below fills it.
    AString text;
    if (value == StructuralFramingJoinStatus::BothJoinsEnabled)
        text.loadString({"String_Generated_Enum_StructuralFramingJoinStatus_BothJoinsEnabled", 6466});
    else if (value == StructuralFramingJoinStatus::NotBothJoinsEnabled)
        text.loadString({"String_Generated_Enum_StructuralFramingJoinStatus_NotBothJoinsEnabled", 6467});
    // A number cast to the enumeration that is neither of the two values reaches this point with
    // nothing loaded, and no error is reported.
    return text;
}
