/*
 * Collects the direct deletion parents of an element, leaving out those the caller's restrictions
 * exclude. The element itself reports its parents; this code only filters them.
 */
#include "TovelDB/Search/ElementDeletionParentTest.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Helpers/FamilyHelper.h"

// Only a family helper can reject a parent. A missing element or one without a helper admits it.
bool FamilyHelperBasedParentAdmissibilityTest::isAdmissible(ElementId id, ElementId parent) const {
    const Element* element = m_doc->getElement(id);
    const FamilyHelper* helper = element ? element->getFamilyHelper() : nullptr;
    return !helper || !helper->skipMyParentInFamilySort(parent);
}

// Appends to the array without clearing it, and leaves it untouched on failure.
Err ElementDeletionParentTest::operator()(ElementId id, Arr<ElementId>* parents) const {
    const Element* element = m_doc->getElement(id);
    if (!element)
        return Err_InvalidInput;
    kvo::Set<ElementId> all;
    DeletionParentsArgs args;
    element->addDeletionParents(&args, &all, nullptr, nullptr);
    // If element 7 reports 3, 7 and 9 and the permitted set holds 3 and 7, only 3 is added: 7 is
    // the element itself.
    for (const ElementId parent : all)
        if (parent != id && (!m_among || m_among->count(parent)) && (!m_admits || m_admits->isAdmissible(id, parent)))
            parents->push_back(parent);
    return Err_Success;
}
