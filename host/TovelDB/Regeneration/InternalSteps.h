// Steps that every element has: the finish, one per geometry step, and the appearance step, which only passes changes
// on and is otherwise invisible.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/Atom.h"

#include <vector>

class ADocument;
class Element;
class GeomStep;
class RegenStep;

RegenStep* makeFinishStep(const Element& element);
RegenStep* makeGeomRegenStep(const Element& element, const GeomStep& step);
// Call this when a geometry step was removed, before touching its atom.
void noteRemovedGeomStep(const Element& element, const GeomStep& step);
// The list of the geometry step of this atom, also if it was removed since the last regeneration; otherwise 0.
int findGeomStepList(const Element& element, const Atom& geomStep);
// The snapshots of an element's solids that the geometry step of this atom contributes to.
std::vector<Atom> getSnapshotsAfter(const ADocument& doc, const Atom& geomStep);
void addAppearanceStep(Element& element, Arr<RegenStep*>* steps);
bool isAppearanceStep(const RegenStep& step);
