// How far the solid of a beam or brace is set back from the end of its curve, so that it stops at the element it meets.
// A negative set-back extends it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

class FamilyInstance;

// The set-back at one joined element. The stick set-back is for the single line that represents the member in coarse
// views; it is only written if there is one. Err_NotApplicable if the element doesn't cut the member back.
struct EndSetback {
    double solid = 0.0;
    double stick = -1.0;
};

// Which end of `other` takes part in the joint at this end of the member; -1 if neither does.
int getOtherEndAtJoin(const FamilyInstance* inst, int end, ElementId other);

// Whether two members continue each other almost straight on, like rafters at a low ridge. The far side of the other is
// then a long way off, so both end at the joint. The directions point outwards from each member.
bool areAlmostCollinear(const XYZ& own, const XYZ& theirs);

// For a beam that ends at a mitred one. Err_NotApplicable if both end at the joint.
Err computeSetbackAtMiterJoin(const FamilyInstance* inst, const FamilyInstance* other, int end, int otherEnd,
                              EndSetback* setback);

// Extends the leading member at a joint to the far side of the others. Err_NotApplicable for ends that don't lead.
Err computeSetbackAtJoinForExtension(const FamilyInstance* inst, int end, EndSetback* setback);

// Whether one of them is entirely above the other, possibly touching it, like a beam on top of its post or a rafter on
// its plate. Struts and hangers don't count: they end at the other member and are cut back by it.
bool passesAboveOrBelow(const FamilyInstance& member, int end, const FamilyInstance& other);
