// The faces that close the end of a member, as created by its type. They are replaced by the faces where the end really
// stops.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"

#include <functional>
#include <vector>

class Element;
class FamilyInstance;
class Face;
class Geometry;
class GeomStep;

struct EndFaces {
    Geometry* solid;
    Arr<Face*> faces;
};

// One entry per solid that has such faces, in the order of the solids. Fails if the member has no curve.
Err findEndFaces(FamilyInstance* member, int end, std::vector<EndFaces>* found);
// The flat face that closes the end now, whichever step created it; null if no face there is perpendicular to the
// member.
const Face* findClosingFace(const FamilyInstance& member, int end);
bool isFaceBeforeJoins(const Element& element, const Face& face);  // it existed before the element was joined
void addToControlFaces(const std::vector<EndFaces>& found, kvo::Map<Geometry*, Arr<Face*>>* controlFaces);

// Replaces the ends of the solids. New faces belong to the step and look like those they replace. If one solid fails,
// all are unchanged.
Err changeEnds(const std::vector<EndFaces>& ends, GeomStep* step,
               const std::function<Err(const EndFaces& end, Arr<Face*>* newFaces)>& change);
