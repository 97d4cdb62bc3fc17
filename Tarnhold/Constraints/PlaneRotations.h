// Rotates the reference planes of a family so that the angles between them have their values.
//
// Each angle rotates one of its planes, together with all planes at a fixed distance from it. The hinge is a line on
// the other plane, usually where a third one crosses it. The dimension remembers these planes, and the hinge stays
// where they intersect. What is drawn on the rotating plane keeps its distance from the hinge, even while planes
// coincide. Angles are solved outwards from the planes that stay: a forearm is carried by its upper arm before it
// rotates itself.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Trf.h"

#include <vector>

class ADocument;
class AngularDim;
class DatumPlane;

// A plane after all distances have been solved.
struct SolvedPlane {
    const DatumPlane* datum;
    int group;            // the planes that distances connect with it
    bool isTied;          // there are others in its group, or something fixed
    bool isFixed;         // it stays in place, or its group is connected with something that does
    bool isAtJoint;       // its distance to another plane is computed from an angle
    double offset = 0.0;  // how far it moves along its normal
    Trf rotation = {};    // applied after the offset
};

// A segment of an angular dimension. The id of a reference to another element is invalid.
struct PlaneAngle {
    const AngularDim* dimension;
    int segment;
    bool isHeld;  // labelled or locked
    ElementId planes[2];
    bool isOtherKnown[2];  // whether the other element has a known position
};

// Finds the hinges of angles that have none yet, before anything moves.
void findHinges(ADocument* doc, std::vector<PlaneAngle> angles, kvo::Map<ElementId, SolvedPlane>* planes);

void rotatePlanes(ADocument* doc, std::vector<PlaneAngle> angles, kvo::Map<ElementId, SolvedPlane>* planes);
