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
bool isMainModelOrPrimaryOption(const ADocument* doc, ElementId option);
// The options beside which the element stands: its own, then the main model, -2, then those that the view shows of the
// other sets; without a view the primary ones.
Arr<ElementId> getOrderedListOfPotentialOptions(const Element* element, const DBView* view);
