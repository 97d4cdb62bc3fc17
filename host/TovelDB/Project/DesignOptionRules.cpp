#include "TovelDB/Project/DesignOptionRules.h"

bool canReferenceOneWayGivenDesignOptionRules_(const ADocument*, ElementId fromOption, ElementId toOption) {
    return !toOption.isValid() || toOption == fromOption;
}

bool canReferenceOneWayGivenDesignOptionRules(const ADocument* doc, const ElemRecAccess& from,
                                              const ElemRecAccess& to) {
    return from && to && from.getDocument() == to.getDocument() && from.unplacedOwnerId() == to.unplacedOwnerId() &&
           canReferenceOneWayGivenDesignOptionRules_(doc, from.getDesignOptionId(), to.getDesignOptionId());
}

bool canReferenceTwoWayGivenDesignOptionRules(const ADocument* doc, ElementId option, ElementId otherOption) {
    return canReferenceOneWayGivenDesignOptionRules_(doc, option, otherOption) &&
           canReferenceOneWayGivenDesignOptionRules_(doc, otherOption, option);
}

Arr<ElementId> getOrderedListOfPotentialOptions(const Element*, const DBView*) { return {ElementId(-2)}; }
