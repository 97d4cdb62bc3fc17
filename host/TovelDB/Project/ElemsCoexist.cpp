/*
 * Compares two elements by design option and phase to tell whether they can exist together. One
 * may rely on the other only if the reference rules for options allow it as well.
 */
#include "TovelDB/Project/ElemsCoexist.h"

#include "TovelDB/Document/Element.h"
#include "TovelDB/Project/DesignOptionRules.h"
#include "TovelDB/Views/Presence.h"

namespace {

bool isGoneBefore(const Element& first, const Element& second) {
    return getPresence(first, second.getCreatedPhaseId()) == Presence::Demolished;
}

}  // namespace

bool elemsCoexist(const Element* a, const Element* b) {
    if (!a || !b)
        return false;
    const ElementId optionA = a->getDesignOptionId(), optionB = b->getDesignOptionId();
    if (optionA.isValid() && optionB.isValid() && optionA != optionB)
        return false;
    // Each element is looked at in the phase in which the other was created. If either is already
    // demolished there, they don't meet.
    return !isGoneBefore(*a, *b) && !isGoneBefore(*b, *a);
}

bool mayRelyOn(const Element* element, const Element* other) {
    // elemsCoexist has to come first, because it rules out null before the pointers are used.
    return elemsCoexist(element, other) &&
           canReferenceOneWayGivenDesignOptionRules_(element->getDocument(), element->getDesignOptionId(),
                                                     other->getDesignOptionId());
}

void takePhasesOf(Element* element, const Element& other) {
    element->setPhaseCreated_(other.getCreatedPhaseId());
    element->setPhaseDemolished_(other.getDemolishedPhaseId());
}
