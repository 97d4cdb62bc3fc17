// The faces that close a member at an end, as its type has made them: they give way to where the end really stops.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"

#include <vector>

class FamilyInstance;
class Face;
class GCurve;
class Geometry;

struct EndFaces {
    Geometry* solid;
    Arr<Face*> faces;
};

// For each solid that has any, in the order of the solids. `middle` is the curve that the member follows.
std::vector<EndFaces> findEndFaces(FamilyInstance* member, int end, const GCurve& middle, const XYZ& outward);
// Of a member whose ends are cleaned up by ConcreteJoinGSteps. Fails without a curve.
Err findConcreteEndFaces(FamilyInstance* member, int end, std::vector<EndFaces>* found);
void addToControlFaces(const std::vector<EndFaces>& found, kvo::Map<Geometry*, Arr<Face*>>* controlFaces);
