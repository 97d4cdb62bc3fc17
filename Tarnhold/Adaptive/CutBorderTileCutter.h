// Makes the solid that a border panel of a divided surface is intersected with. Its base is the part of the face inside
// the panel's tile, and it is taller than the panel.
#pragma once

#include "Formex/TessEpsCntrl.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Owner.h"

class Element;
class GeomStep;
class Geometry;

struct BorderTileCutter {
    Owner<Geometry> solid;    // null if it could not be made
    bool isTileGone = false;  // no part of the face is inside the tile
};
// For the tile of the step's element. `panel` is the bounding box of the solids to cut.
BorderTileCutter makeBorderTileCutter(const GeomStep& step, const Outline& panel, const TessEpsCntrl& eps);

// The solids of a panel or one of its parts, ordered by their lowest faces, and their bounding box.
Arr<Geometry*> getPanelGeometries(const GeomStep& step, Element* element, Outline* box);

void reportTrimmingProblem(const GeomStep& step, const char* text, bool isWarning = false);
