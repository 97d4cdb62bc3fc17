// Adaptive instances with a single placement point can have a level and a height, like instances on a work plane: the
// offset of the point from its sketch plane, or its elevation on a face. This is disabled by default.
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
    // The only placement point, whose parameters the instance shares; null if there are several.
    static PointElement* getDrivingPoint(const FamilyInstance* instance);
    // Sets a parameter of that point. If the point moves, the instance moves with it unchanged.
    static Err setValueOfPoint(FamilyInstance* instance, ElementId paramId, const ParameterValue* value);
    static bool hasSinglePlacementPoint(const FamilyInstance* instance);
    // Fails if the point is on neither a sketch plane nor a face.
    static Err getPlacementPointHostType(const FamilyInstance* instance, bool* isOnSketch);
    static Level* getLevel(const FamilyInstance* instance);
    static ElementId getSketchPlaneId(const FamilyInstance* instance);  // the sketch plane that hosts the point
    static double getSignedDistanceToPlane(const Plane& plane, const XYZ& point);
    // The outputs may be null. An elevation is editable if the point is on a vertical plane.
    static Err getOffsetOrElevation(const FamilyInstance* instance, bool offset, double* value,
                                    bool* isEditable = nullptr);
    static Err setOffsetOrElevation(FamilyInstance* instance, bool offset, double value);
};
