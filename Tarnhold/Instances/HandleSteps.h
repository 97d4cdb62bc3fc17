// A dragged shape handle changes the values of its instance, and the instance follows its handles. With them the steps
// that follow a new type: connectors, and the handles of families drawn in place.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class Atom;
class FamilyInstance;
class RegenStep;
class RegenStepRepository;

// Those that an instance always has.
void addTypeFollowUpSteps(const FamilyInstance& instance, Arr<RegenStep*>* steps);
// Those that a changed handle calls for. True when any was added. Handles of parts drive nothing: the values of a part
// are those of its component.
bool propagateHandleSteps(const FamilyInstance* instance, const Atom& atom, RegenStepRepository* repository,
                          bool secondPass);
