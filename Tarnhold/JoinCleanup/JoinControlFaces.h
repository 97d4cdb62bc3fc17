// The faces that close a member at an end, as its type has made them: they give way to where the end really stops.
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

// For each solid that has any, in the order of the solids. Fails without a curve.
Err findEndFaces(FamilyInstance* member, int end, std::vector<EndFaces>* found);
// The flat face that closes the end now, whichever step has made it; null: none is square to the member there.
const Face* findClosingFace(const FamilyInstance& member, int end);
bool isFaceBeforeJoins(const Element& element, const Face& face);  // it was there before the element was joined
void addToControlFaces(const std::vector<EndFaces>& found, kvo::Map<Geometry*, Arr<Face*>>* controlFaces);

// Gives the solids other ends. New faces belong to the step and look like those that they replace. When one fails, all
// solids are as they were.
Err changeEnds(const std::vector<EndFaces>& ends, GeomStep* step,
               const std::function<Err(const EndFaces& end, Arr<Face*>* newFaces)>& change);
