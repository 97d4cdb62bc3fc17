// Which elements may refer to each other when a document has design options.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/ElemRecAccess.h"

class ADocument;
class DBView;

// Elements may refer to the main model and to elements in their own option. The second version also requires that both
// exist and belong to the same group type if it has no instances.
bool canReferenceOneWayGivenDesignOptionRules_(const ADocument* doc, ElementId fromOption, ElementId toOption);
bool canReferenceOneWayGivenDesignOptionRules(const ADocument* doc, const ElemRecAccess& from, const ElemRecAccess& to);
// Whether they may refer to each other: both are in the same option or both in the main model.
bool canReferenceTwoWayGivenDesignOptionRules(const ADocument* doc, ElementId option, ElementId otherOption);
bool isMainModelOrPrimaryOption(const ADocument* doc, ElementId option);
// The options visible together with the element: its own, the main model (-2), and the options of the other sets that
// are displayed in the view, or the primary ones if `view` is null.
Arr<ElementId> getOrderedListOfPotentialOptions(const Element* element, const DBView* view);
