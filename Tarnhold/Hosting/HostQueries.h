// Queries about hosts and levels of instances: which kind of host an in-place family is, whether an offset leaves a
// component any height, and which of several walls is the host of an insert.
#pragma once

#include "Family/FamilyEnumerations.h"
#include "Ostrel/ElementId.h"

class ADocument;
class Element;
class FamilyInstance;

// The kind of host that an in-place family is for its inserts.
FamHost::FamilyHosts getHostTypeForFamilyInstance(const Element* host);
bool insertInInplaceHostUsesAssocLevel(FamHost::FamilyHosts hostType, const FamilyInstance* instance);

// Whether the instance still has a height if its offset from the base (0) or top (1) level is changed to `offset`. If
// not, posts an error.
bool levelOffsetChangeIsValid(const FamilyInstance* instance, int end, double offset);
// Warns if the levels of a column have passed each other, so that its base is above its top.
void warnIfUpsideDown(const FamilyInstance* instance);
bool familyLoadedBefore1053(const FamilyInstance* instance);

// The height in the model, not above the instance's level.
double getHeightInModel(const FamilyInstance& instance);

// The element that the instance is built and demolished with: its host, the owner of its face, or the handrail that it
// supports. Levels and planes don't count.
ElementId findPhasedHostId(const FamilyInstance& instance);

// An insert may go through several walls. One of them is its host, the others are its extra hosts. This makes the
// preferred wall the host, otherwise the first one that completely contains the insert, otherwise one that it overlaps.
// The insert doesn't move. With `wouldChange`, only reports whether the host would change.
void updateMultiHostData(ADocument* doc, FamilyInstance* insert, ElementId preferredId = ElementId(),
                         bool* wouldChange = nullptr);
