// User operations on single elements: dragging them within their constraints, and pinning them.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "TovelDB/Document/Atom.h"

class ADocument;
class Pick;
struct XYZ;

// Moves the picked part within the constraints of its element. Err_NotApplicable if it can't be moved. With `atoms`,
// only reports the changes.
Err dragPick(ADocument* doc, const Pick& pick, const XYZ& vector, Arr<Atom>* atoms = nullptr);

// Some elements have their own kind of lock instead of a pin. Panels and mullions of curtain walls must be unlocked
// before their type can be changed or they can be deleted.
Err lockElement(ADocument* doc, ElementId id, bool lock);
