#include "TovelDB/Project/DesignOptionRules.h"

bool canReferenceOneWayGivenDesignOptionRules(const ADocument*, const ElemRecAccess& from, const ElemRecAccess& to) {
    return !to.getDesignOptionId().isValid() || to.getDesignOptionId() == from.getDesignOptionId();
}

Arr<ElementId> getOrderedListOfPotentialOptions(const Element*, const DBView*) { return {ElementId(-2)}; }
