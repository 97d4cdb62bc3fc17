/*
 * Registers the enumerator names for the constraint, orientation and point type enums;
 * AdaptiveElementType has none here.
 */
#include "Kernova/FamilyContent/AdaptiveEnumerations.h"

#include "Ostrel/EnumNames.h"

A_ENUM_NAMES(AdaptivePointConstraintType, None, PlaneXY, PlaneYZ, PlaneZX, AxisX, AxisY, AxisZ)
A_ENUM_NAMES(AdaptivePointOrientationType, PointFrame, PointFrameUpward, VerticalInProject, ProjectAxes,
             VerticalInInstance, InstanceAxes)
A_ENUM_NAMES(AdaptivePointType, ReferencePoint, PlacementPoint, ShapeHandlePoint)
