// Questions about the parameters of a whole family.
#pragma once

#include "Ostrel/ElementId.h"

class ControlledConstDocAccess;
class FamilyBase;

// Dimension segments and arrays that the parameter labels, and, unless only labels count, element properties bound to it.
int countAllFamParamUses(const FamilyBase* family, ElementId paramId, bool onlyLabels);

// One metre or four feet, by the document's units.
double getDefaultElevParamVal2WPBFams(const ControlledConstDocAccess& doc);
