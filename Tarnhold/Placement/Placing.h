// The ways in which a component can be placed. They decide how its position is computed, and what moving it means.
#pragma once

class FamilyInstance;

enum class Placing {
    InWhole,    // a knob belongs to its door
    AlongLine,  // a beam follows a line
    ByPoints,   // a canopy hangs on points
    InGrid,     // a panel or mullion has its place in a curtain grid
    InWall,     // a door sits in a wall
    OnShape,    // a window sits on a face of a wall that was drawn in place
    OnHost,     // a skylight lies on a roof
    OnPlane,    // a lamp hangs on a face or a work plane
    Freely,     // a desk stands on a floor, a column between levels, and a symbol lies in a view
};

Placing getPlacing(const FamilyInstance& instance);

// Panels and mullions. Panels that are placed by their points don't belong to a grid.
bool isGridMember(const FamilyInstance& instance);
// Whether the instance is a joist or part of a truss. Users can unlock a joist and move it; it is then no longer held
// in its place.
bool isInBeamSystemOrTruss(const FamilyInstance& instance);
bool isHeldInBeamSystemOrTruss(const FamilyInstance& instance);
