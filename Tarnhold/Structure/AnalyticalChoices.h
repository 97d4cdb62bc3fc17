// What a member itself keeps of the choices for its analysis.
#pragma once

#include "Loadwise/AnalyticalEnumerations.h"
#include "Ostrel/ElementId.h"

class FamilyInstance;
class SketchPlane;

// The planes into which its line is moved: a beam has one for its height, a column one for each end.
// A datum plane, or a value of AnalyticalPlaneCode. False when the member keeps none for the direction.
bool getStoredPlane(const FamilyInstance* member, AnalyticalDirection::Enum direction, ElementId* plane);
bool setStoredPlane(FamilyInstance* member, AnalyticalDirection::Enum direction, ElementId plane);
// What says that it lies in its own.
ElementId getOwnPlaneCode(const FamilyInstance* member, AnalyticalDirection::Enum direction);
// A beam that is analysed in the level on which it lies is so on its new one.
void takeAnalysisToPlane(FamilyInstance* beam, const SketchPlane* from, const SketchPlane* to);

// Whether links as rigid as the members lead to what it meets. Beams may leave that to their column; a member of
// another kind has no choice, and no links.
bool hasRigidLinksOption(const FamilyInstance* member, AnalyticalRigidLinksOption::Enum option);
AnalyticalRigidLinksOption::Enum getRigidLinksOption(const FamilyInstance* member);
void setRigidLinksOption(FamilyInstance* member, AnalyticalRigidLinksOption::Enum option);
