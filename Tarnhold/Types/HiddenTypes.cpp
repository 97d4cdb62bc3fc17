#include "Types/HiddenTypes.h"

#include "Family/Family.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

bool isHiddenTypeInUse(const FamilySymbol& type) {
    const ADocument* doc = type.Element::getADocument();
    const ElementId id = type.getId();
    const auto uses = [&](ElementId childId) {
        const Element* child = doc->getElement(childId);
        const auto* other = asKindOf<const FamilySymbol>(child);
        return child && childId != id && !(other && other->getStretchPrototypeId() == id) &&
               !asKindOf<const FamilyBase>(child) && !asKindOf<const FamilySlaveTrackerElem>(child);
    };
    const ElementDependencies& dependencies = *doc->getElementDependencies();
    const auto total = dependencies.getTotalChildren(id), partial = dependencies.getPartialChildren(id);
    return std::any_of(total.begin(), total.end(), uses) || std::any_of(partial.begin(), partial.end(), uses);
}
