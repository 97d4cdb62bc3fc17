// The solid that a panel at the border of a divided surface is intersected with: it stands on the part of the face that
// lies in the panel's tile, and is higher than the panel.
#pragma once

#include "Formex/TessEpsCntrl.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Owner.h"

class Element;
class GeomStep;
class Geometry;

struct BorderTileCutter {
    Owner<Geometry> solid;    // null when it could not be made
    bool isTileGone = false;  // nothing of the face lies in the tile
};
// For the tile of the step's element, around solids that fill the box.
BorderTileCutter makeBorderTileCutter(const GeomStep& step, const Outline& panel, const TessEpsCntrl& eps);

// The solids of a panel or of one of its parts, in the order of their lowest faces, and the box round them.
Arr<Geometry*> getPanelGeometries(const GeomStep& step, Element* element, Outline* box);

void reportTrimmingProblem(const GeomStep& step, const char* text, bool isWarning = false);
