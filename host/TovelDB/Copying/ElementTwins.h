// Keeps copies in step with their originals, in groups of the same type and in arrays.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Atom;
class Element;
class Trf;

// The elements and everything that belongs to them, such as the sketch of a form or the members of a family.
kvo::Set<ElementId> withCopyChildren(const ADocument& doc, const Arr<ElementId>& ids);

// True if one of the elements can't be copied; posts an error with the reason.
bool refuseTwins(ADocument* doc, const Arr<ElementId>& ids);

// If groups are among the twins, adds the pairs of corresponding members.
void addTwinsInGroups(const ADocument& doc, kvo::Map<ElementId, ElementId>* twins);

// Updates each original's twin, and creates missing twins. Twins keep their ids and are at the position of their
// originals; their references lead to the twins of the elements that the originals refer to. Twins stay joined to other
// elements, unless their original has left the corresponding ones. `former` holds the originals as they were before.
Err updateTwins(ADocument* doc, const kvo::Set<ElementId>& originals, kvo::Map<ElementId, ElementId>* twins,
                const kvo::Map<ElementId, const Element*>& former);

// Moves elements that a selection couldn't move because they are held by a group or array. With `atoms`, only reports
// the changes. `allMoved` lists everything that moves in the same operation: elements that follow one of these are
// skipped.
Err transformTwins(ADocument* doc, const kvo::Set<ElementId>& ids, const Trf& trf, Arr<Atom>* atoms = nullptr,
                   const kvo::Set<ElementId>* allMoved = nullptr);
