// Adaptive instances with one placement point can have a level and a height, as instances on a work plane do: the
// offset of the point from the sketch plane that carries it, or its elevation on a face. That is switched off as a
// rule.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class FamilyInstance;
class Level;
class Plane;
struct XYZ;

bool adaptiveInstBehavesLikeWPB(const FamilyInstance* instance);

struct AdaptiveInstParamUtils {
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
