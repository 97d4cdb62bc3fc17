// Keeps copies like the elements that they were made of: in the other groups of a type, in an array.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Atom;
class Element;
class Trf;

// The elements with what belongs to them, such as the sketch of a form or the members of a family.
kvo::Set<ElementId> withCopyChildren(const ADocument& doc, const Arr<ElementId>& ids);

// True when one of them can't be copied. A message says why.
bool refuseTwins(ADocument* doc, const Arr<ElementId>& ids);

// Makes the twin of each original like it, and enters new ones for those that have none. A twin keeps its id, names the
// twins of what its original names, and stands where its original does. It stays joined to others of its own,
// but where its original has left such ones. `former` has the originals as they were before.
Err updateTwins(ADocument* doc, const kvo::Set<ElementId>& originals, kvo::Map<ElementId, ElementId>* twins,
                const kvo::Map<ElementId, const Element*>& former);

// Moves what a selection could not, since its group or array holds it. With an atom array it only reports. Others may
// move too: what follows one of them is left alone.
Err transformTwins(ADocument* doc, const kvo::Set<ElementId>& ids, const Trf& trf, Arr<Atom>* atoms = nullptr,
                   const kvo::Set<ElementId>* allMoved = nullptr);
