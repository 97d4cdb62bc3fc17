// Dragging a shape handle changes the instance's values, and the instance then moves to match its handles. Also
// contains the steps that follow a change of type: connectors, and the handles of in-place families.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class Atom;
class FamilyInstance;
class RegenStep;
class RegenStepRepository;

// Adds the steps that every instance has.
void addTypeFollowUpSteps(const FamilyInstance& instance, Arr<RegenStep*>* steps);
// Adds the steps needed for a changed handle and returns whether there were any. Handles of parts have no effect,
// because a part gets its values from its component.
bool propagateHandleSteps(const FamilyInstance* instance, const Atom& atom, RegenStepRepository* repository,
                          bool secondPass);
