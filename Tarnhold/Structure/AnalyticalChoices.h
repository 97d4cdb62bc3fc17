// The analysis settings that a structural member stores itself.
#pragma once

#include "Loadwise/AnalyticalEnumerations.h"
#include "Ostrel/ElementId.h"

class FamilyInstance;
class SketchPlane;

// The plane that the analytical line is projected to: a beam has one for its height, a column one for each end. Either
// a datum plane or a value of AnalyticalPlaneCode. False if the member stores none for this direction.
bool getStoredPlane(const FamilyInstance* member, AnalyticalDirection::Enum direction, ElementId* plane);
bool setStoredPlane(FamilyInstance* member, AnalyticalDirection::Enum direction, ElementId plane);
// The code for "the member's own plane".
ElementId getOwnPlaneCode(const FamilyInstance* member, AnalyticalDirection::Enum direction);
// If the beam is analysed in the level that it was drawn on, it is analysed in the new one from now on.
void moveAnalysisToLevel(FamilyInstance* beam, const SketchPlane* from, const SketchPlane* to);

// Whether rigid links connect the member's line to the members it meets. A beam can leave this to its column; members
// of other kinds have no choice and no links.
bool hasRigidLinksOption(const FamilyInstance* member, AnalyticalRigidLinksOption::Enum option);
AnalyticalRigidLinksOption::Enum getRigidLinksOption(const FamilyInstance* member);
void setRigidLinksOption(FamilyInstance* member, AnalyticalRigidLinksOption::Enum option);
