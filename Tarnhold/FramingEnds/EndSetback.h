// How far the solid of a beam or brace stays back from an end of its curve, so that it ends at what it meets. A
// negative set-back makes it longer.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

class FamilyInstance;

// Where the end of a member meets the outline of what it is joined to. The stick set-back is that of the single line
// that stands for the member; it is written only when there is one. Err_NotApplicable for what cuts nothing back.
struct EndSetback {
    double solid = 0.0;
    double stick = -1.0;
};

// The end of the other with which it takes part in the joint at an end of a member; -1: none.
int getOtherEndAtJoin(const FamilyInstance* inst, int end, ElementId other);

// Where two go on almost straight, as rafters at a low ridge, the far side of the other is a long way off: both end at
// the joint. The directions lead out of them.
bool goAlmostStraightOn(const XYZ& own, const XYZ& theirs);

// For a beam that ends at one whose own end is mitred. Err_NotApplicable where both end at the joint.
Err computeSetbackAtMiterJoin(const FamilyInstance* inst, const FamilyInstance* other, int end, int otherEnd,
                              EndSetback* setback);

// The one that leads at a joint reaches the far side of the others. Err_NotApplicable for ends that don't lead.
Err computeSetbackAtJoinForExtension(const FamilyInstance* inst, int end, EndSetback* setback);

// A beam on top of its post, or a rafter on its plate: one of them lies wholly above the other, and may touch it.
// Struts and hangers end against the other instead, and are held back by it.
bool passesAboveOrBelow(const FamilyInstance& member, int end, const FamilyInstance& other);
