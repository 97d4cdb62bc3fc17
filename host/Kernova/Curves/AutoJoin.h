// Joins elements that meet, after they were drawn or moved. Copying handles the joins of copies itself.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class CDAutoJoin;

// Joins the given elements (members of groups included), or every element if `all` is set.
Err autoJoin(ADocument* doc, bool all, const Arr<ElementId>& ids, bool = false);

// The same after the next regeneration has positioned them. Elements that have been deleted by then are skipped.
void autoJoinLater(ADocument* doc, const Arr<ElementId>& ids);
// The same at the end of the transaction, whose next calls may change other members in the same way.
void autoJoinAtEnd(ADocument* doc, const Arr<ElementId>& ids);

// Joins driving curves. Ends within the vertex tolerance of each other become one join. An end that lies on another
// curve, within half its width, is joined to that curve's side. Where several curves qualify, the drivers decide:
// higher priority first, then lower id. Existing joins keep their order; new members are appended in order of id, but a
// curve precedes the ones that end on its side. The family module may refuse new pairs.
Err joinCurves(ADocument* doc, const Arr<ElementId>& ids, Arr<CDAutoJoin>* made);

// Asks an element whether the regeneration joins it automatically, either for all kinds of joins or for none in
// particular.
class NeedAutoJoinData {
public:
    void setNeedAllAutoJoins() { m_all = true; }

private:
    bool m_all = false;
};
