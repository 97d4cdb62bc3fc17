#include "TovelDB/Project/ElemsCoexist.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Project/AllProjectPhases.h"

namespace {

// Whether the first element is gone before the second is built.
bool isGoneBefore(const Element& first, const Element& second) {
    const ElementId demolished = first.getDemolishedPhaseId(), created = second.getCreatedPhaseId();
    return demolished.isValid() && created.isValid() &&
           AllProjectPhases::isOrderCorrect(first.getDocument(), demolished, created);
}

}  // namespace

bool elemsCoexist(const Element* a, const Element* b) {
    if (!a || !b)
        return false;
    const ElementId optionA = a->getDesignOptionId(), optionB = b->getDesignOptionId();
    if (optionA.isValid() && optionB.isValid() && optionA != optionB)
        return false;
    return !isGoneBefore(*a, *b) && !isGoneBefore(*b, *a);
}
