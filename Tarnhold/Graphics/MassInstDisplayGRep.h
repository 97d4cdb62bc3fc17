// Displays masses only if the view or the user requires it.
#pragma once

#include "Ostrel/Owner.h"

class DBView;
class Element;
class GRep;

namespace MassInstDisplayGRep {
// Updates the graphics of a mass for the view's mass settings. If `graphics` is empty, it starts with the element's
// stored graphics, and only returns a copy if something differs.
void processMassInst(const Element* element, const DBView* view, Owner<GRep>* graphics);
// The same for masses of energy analysis: removes faces that must not be visible. If given, `drawn` is set to false if
// nothing is displayed.
void processMassEAM(const Element* element, const DBView* view, Owner<GRep>* graphics, bool* drawn);
}  // namespace MassInstDisplayGRep
