// Masses show only where views or the user ask for them.
#pragma once

#include "Ostrel/Owner.h"

class DBView;
class Element;
class GRep;

namespace MassInstDisplayGRep {
// Marks the graphics of a mass by how the view shows masses. Without graphics it starts from those that the element
// keeps, and hands out a copy only when something is different in it.
void processMassInst(const Element* element, const DBView* view, Owner<GRep>* graphics);
// The same for the masses of energy analysis: faces that are not to be seen are taken out. The flag, when given,
// becomes false when nothing is drawn.
void processMassEAM(const Element* element, const DBView* view, Owner<GRep>* graphics, bool* drawn);
}  // namespace MassInstDisplayGRep
