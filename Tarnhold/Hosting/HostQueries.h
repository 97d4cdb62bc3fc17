// Decisions about the hosts and levels of instances: which kind of host an in-place family stands for, whether an
// offset leaves a component any height, and in which of several walls an insert stands.
#pragma once

#include "Family/FamilyEnumerations.h"
#include "Ostrel/ElementId.h"

class ADocument;
class Element;
class FamilyInstance;

// The kind of host that a family drawn in place is to its inserts.
FamHost::FamilyHosts getHostTypeForFamilyInstance(const Element* host);
bool insertInInplaceHostUsesAssocLevel(FamHost::FamilyHosts hostType, const FamilyInstance* instance);

// Whether the instance keeps a height between its levels when its offset from the base (0) or the top (1) becomes the
// value. If not, a warning says so.
bool levelOffsetChangeIsValid(const FamilyInstance* instance, int end, double offset);
// The levels of a column may have passed each other, so that its base is above its top.
void warnIfUpsideDown(const FamilyInstance* instance);
bool familyLoadedBefore1053(const FamilyInstance* instance);

// In the model, not above its level.
double getHeightInModel(const FamilyInstance& instance);

// What the instance stands in, or on whose face, or which handrail it holds: it is built and demolished with that.
// Levels and planes are nothing of the kind.
ElementId findPhasedHostId(const FamilyInstance& instance);

// An insert may go through several walls; one of them is its host, the others its extra hosts. Makes the host the one
// that is asked for, else the first that holds the insert whole, else one that it overlaps. The insert stays where it
// is. With a query nothing changes; it returns whether the host would.
void updateMultiHostData(ADocument* doc, FamilyInstance* insert, ElementId preferredId = ElementId(),
                         bool* wouldChange = nullptr);
