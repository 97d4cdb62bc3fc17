// Keeps instances at a constant distance from nearby walls, grids and edges; see OffsetPosInfo.
#pragma once

class Atom;
class Element;
class RegenStep;
class RegenStepRepository;

// The step for an OffsetPositionStep atom. It moves the instance when the element in the record has moved. Null if
// there is no such record.
RegenStep* createConstraintKickerStep(const Element* instance, int index);

// Makes everything wait for the step that the step may move. True if steps were added.
bool propagateOffsetPosSteps(const Element* instance, const Atom& atom, RegenStepRepository* repository);
