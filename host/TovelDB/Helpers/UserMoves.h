// What users do with single elements: drag them, as far as they let themselves be dragged, and pin them down.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "TovelDB/Document/Atom.h"

class ADocument;
class Pick;
struct XYZ;

// The picked part goes along the direction, or stays on the surface or curve, that its element says. Err_NotApplicable
// for what does not move. With an atom array it only reports.
Err dragPick(ADocument* doc, const Pick& pick, const XYZ& vector, Arr<Atom>* atoms = nullptr);

// Some elements have a lock of their own kind; it counts instead of that of all elements. Without it, panels and bars
// of curtain walls may have another type, or be deleted.
Err lockElement(ADocument* doc, ElementId id, bool lock);
