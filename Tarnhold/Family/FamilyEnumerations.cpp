/*
 * Lists the enumerator names of two enums in the order of their values, 0 to 11 and 0 to 9 without
 * gaps.
 */
#include "Family/FamilyEnumerations.h"

#include "Ostrel/EnumNames.h"

A_ENUM_NAMES(FamilyInstanceReferenceType, Left, CenterLeftRight, Right, Front, CenterFrontBack, Back, Bottom,
             CenterElevation, Top, StrongReference, WeakReference, NotAReference)
A_ENUM_NAMES(FamilyPlacementType, OneLevelBased, OneLevelBasedHosted, TwoLevelsBased, ViewBased, WorkPlaneBased,
             CurveBased, CurveBasedDetail, CurveDrivenStructural, Adaptive, Invalid)
