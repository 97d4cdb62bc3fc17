// Steps that every element has by itself: the finish, the work of each geometry step, and the appearance, which passes
// changes on without being a step that anybody can ask for.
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
// Nothing when the element's appearance depends on nobody.
// The states of an element's solids that the geometry step of this atom contributes to.
std::vector<Atom> getSnapshotsAfter(const ADocument& doc, const Atom& geomStep);
void addAppearanceStep(Element& element, Arr<RegenStep*>* steps);
bool isAppearanceStep(const RegenStep& step);
