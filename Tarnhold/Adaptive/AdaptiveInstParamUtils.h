// Adaptive instances with one placement point can have a level and a height, as instances on a work plane do: the
// offset of the point from the sketch plane that carries it, or its elevation on a face. That is switched off as a
// rule.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class FamilyInstance;
class Level;
class ParameterValue;
class Plane;
class PointElement;
struct XYZ;

bool adaptiveInstBehavesLikeWPB(const FamilyInstance* instance);

struct AdaptiveInstParamUtils {
    // The one point that places the instance, whose values are its own, too; null when there are more.
    static PointElement* getDrivingPoint(const FamilyInstance* instance);
    // A value of that point. Where the point moves, the instance goes along as it is.
    static Err setValueOfPoint(FamilyInstance* instance, ElementId paramId, const ParameterValue* value);
    static bool hasSinglePlacementPoint(const FamilyInstance* instance);
    // Fails when the point lies on neither.
    static Err getPlacementPointHostType(const FamilyInstance* instance, bool* isOnSketch);
    static Level* getLevel(const FamilyInstance* instance);
    static ElementId getSketchPlaneId(const FamilyInstance* instance);  // that carries the point
    static double getSignedDistanceToPlane(const Plane& plane, const XYZ& point);
    // The outputs may be null. An elevation can be changed where the point lies on an upright plane.
    static Err getOffsetOrElevation(const FamilyInstance* instance, bool offset, double* value,
                                    bool* isEditable = nullptr);
    static Err setOffsetOrElevation(FamilyInstance* instance, bool offset, double value);
};
