// Which elements may refer to one another when a document holds alternatives.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/ElemRecAccess.h"

class ADocument;
class DBView;

// An element may refer to the main model, and to what belongs to its own option.
bool canReferenceOneWayGivenDesignOptionRules(const ADocument* doc, const ElemRecAccess& from, const ElemRecAccess& to);
// The options in which something in the view can stand: the main model, -2, alone.
Arr<ElementId> getOrderedListOfPotentialOptions(const Element* element, const DBView* view);
