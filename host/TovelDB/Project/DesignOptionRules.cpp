/*
 * Decides which elements may refer to each other, given their design options, and lists the
 * options seen together with an element. The other reference checks build on the one-way rule for
 * two option ids.
 */
#include "TovelDB/Project/DesignOptionRules.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Views/Presence.h"

bool canReferenceOneWayGivenDesignOptionRules_(const ADocument*, ElementId fromOption, ElementId toOption) {
    // An element in option 5 may refer to the main model and to option 5, but not to option 6. One
    // in the main model may not refer to option 5.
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

bool isMainModelOrPrimaryOption(const ADocument* doc, ElementId optionId) {
    const auto* option = doc->getElementAs<DesignOption>(optionId);
    // Negative ids cover both kMainModel and the invalid id that elements of the main model have.
    return optionId.getInt() < 0 || (option && option->isPrimary());
}

Arr<ElementId> getOrderedListOfPotentialOptions(const Element* element, const DBView* view) {
    const ADocument* doc = element->getDocument();
    const auto* own = doc->getElementAs<DesignOption>(element->getDesignOptionId());
    Arr<ElementId> options;
    if (own)
        options.push_back(own->getId());
    options.push_back(DesignOptionMgr::kMainModel);
    // The element's own set is skipped, as its option is already in the list. For an element in
    // option 5 of set 3, the list is 5, -2 and then one entry for each set other than 3.
    for (ElemIter it(*doc, DesignOptionSet::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (!own || own->getSetId() != it.elementId())
            options.push_back(view ? getShownOption(*view, it.elementId())
                                   : static_cast<const DesignOptionSet*>(it.getElement())->getPrimaryOptionId());
    return options;
}
