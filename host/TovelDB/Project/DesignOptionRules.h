// Which elements may refer to one another when a document holds alternatives.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/ElemRecAccess.h"

class ADocument;
class DBView;

// An element may refer to the main model, and to what belongs to its own option. By elements also: both are there, and
// no group type that stands nowhere has only one of them.
bool canReferenceOneWayGivenDesignOptionRules_(const ADocument* doc, ElementId fromOption, ElementId toOption);
bool canReferenceOneWayGivenDesignOptionRules(const ADocument* doc, const ElemRecAccess& from, const ElemRecAccess& to);
// Each to the other: both belong to one option, or both to the main model.
bool canReferenceTwoWayGivenDesignOptionRules(const ADocument* doc, ElementId option, ElementId otherOption);
// The options in which something in the view can stand: the main model, -2, alone.
Arr<ElementId> getOrderedListOfPotentialOptions(const Element* element, const DBView* view);
