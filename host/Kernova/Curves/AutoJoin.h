// Joins what meets, after it was drawn or moved to new neighbours. Copies of joined elements join by themselves.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class CDAutoJoin;

// Looks at the given elements, and the members of groups, or at all, as DocumentJoinHandler::forceAutojoin does.
Err autoJoin(ADocument* doc, bool all, const Arr<ElementId>& ids, bool = false);

// The same once the regeneration has laid them. Those that are gone by then are left out.
void autoJoinLater(ADocument* doc, const Arr<ElementId>& ids);

// The part of it that joins driving curves. Ends within the vertex tolerance of each other become one join; an end that
// lies on another curve, within half its width, is joined to that curve's side. The drivers decide who is joined to:
// the higher priority first, then the lower id. Joins that exist keep their order; new members come last, lower ids
// first, but a curve comes before those that end on its side. The family module may refuse new pairs.
Err joinCurves(ADocument* doc, const Arr<ElementId>& ids, Arr<CDAutoJoin>* made);

// Asks an element whether it is joined by the regeneration itself, for all kinds of joins or for none in particular.
class NeedAutoJoinData {
public:
    void setNeedAllAutoJoins() { m_all = true; }

private:
    bool m_all = false;
};
