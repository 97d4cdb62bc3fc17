// Keeps instances at their distances from walls, grids and edges near them: see OffsetPosInfo.
#pragma once

class Atom;
class Element;
class RegenStep;
class RegenStepRepository;

// The step on (8, instance, index): when what the record refers to has moved, the instance follows. Null without such a
// record.
RegenStep* createConstraintKickerStep(const Element* instance, int index);

// When such a step is to run, what it may move waits for it. True when steps were added.
bool propagateOffsetPosSteps(const Element* instance, const Atom& atom, RegenStepRepository* repository);
