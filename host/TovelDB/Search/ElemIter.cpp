/*
 * Reads element properties through null-tolerant records and walks a document's elements with
 * them. An iterator takes its list of ids once, when it is constructed, and then looks up each
 * element as it reaches it. Both constructors and increment() end in skipUnwanted(), so between
 * calls the iterator rests either on an acceptable element or at the end. The optional test is
 * held by pointer and must outlive the iterator.
 */
#include "TovelDB/Search/ElemIter.h"

#include "Ostrel/ARuntimeClass.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Search/ElemDepFunctions.h"

// ---- Records -----------------------------------------------------------------------------------------------------

ElemRecAccess::ElemRecAccess(const ADocument* doc, ElementId id)
    : m_doc(doc), m_id(id), m_element(doc ? doc->getElement(id) : nullptr) {}
// The record keeps a non-const pointer, hence the cast; a null element gives a record with no
// document and an invalid id.
ElemRecAccess::ElemRecAccess(const Element* element)
    : m_doc(element ? element->getDocument() : nullptr),
      m_id(element ? element->getId() : ElementId()),
      m_element(const_cast<Element*>(element)) {}

// Like the accessors below, this gives a neutral answer (false, null or an invalid id) if the
// record has no element, so tests needn't check first.
bool ElemRecAccess::isElementKindOf(const ARuntimeClass* elementClass) const {
    return m_element && m_element->isKindOf(elementClass);
}
ElementId ElemRecAccess::categoryId() const { return m_element ? m_element->getCategoryId() : ElementId(); }
ElementId ElemRecAccess::familyId() const { return m_element ? m_element->getFamilyId() : ElementId(); }
ElementId ElemRecAccess::unplacedOwnerId() const { return m_element ? m_element->getUnplacedOwnerId_() : ElementId(); }
ElementId ElemRecAccess::getDesignOptionId() const { return m_element ? m_element->getDesignOptionId() : ElementId(); }
bool ElemRecAccess::isTransient() const { return m_element && m_element->isTransient(); }
const GRep* ElemRecAccess::getGRep() const { return m_element ? m_element->getGRep() : nullptr; }
bool ElemRecAccess::getBBox(Outline* box) const { return m_element && m_element->getBBox(box); }
bool ElemRecAccess::grepObjectTypeIsModel() const { return m_element && !m_element->isElementViewSpecific(); }

bool ElemRecAccess::isSlaveSymbol() const {
    const auto* type = asKindOf<ElementType>(m_element);
    return type && type->isASlave();
}

// Replaces the contents of the array rather than appending to it. No test is passed, so the
// children aren't narrowed down.
void ElemRecAccess::getChildren(Arr<ElementId>* ids) const { *ids = ElemDepFunctions::getChildren(m_doc, m_id); }

// ---- Iteration ---------------------------------------------------------------------------------------------------

ElemIter::ElemIter(const ADocument& doc, const ElementIterationOptions& options, const ElemRecIterTest* test)
    : m_doc(doc), m_withSlaveTypes(options.withSlaveTypes()), m_test(test) {
    // A test that names a class lets the iteration start from the index of that class instead of
    // all ids. The test still runs on each candidate, so the class only has to cover what the test
    // accepts.
    const ARuntimeClass* onlyClass = test ? test->getRestrictingClass() : nullptr;
    m_ids = onlyClass ? doc.getElementTable().getIds(onlyClass) : doc.getAllElementIds();
    skipUnwanted();
}

ElemIter::ElemIter(const ADocument& doc, const ARuntimeClass* elementClass, const ElementIterationOptions& options)
    : m_doc(doc),
      m_ids(doc.getElementTable().getIds(elementClass)),
      m_withSlaveTypes(options.withSlaveTypes()),
      m_test(nullptr) {
    // Needed here too, because the first id of the class may belong to a slave type.
    skipUnwanted();
}

// Call this only while isDone() is false. The end is recognized by equality with the list size, so
// a step beyond it would not count as done.
void ElemIter::increment() {
    ++m_index;
    skipUnwanted();
}

// Stays put if the current element is acceptable. With ids 3, 5 and 8 where 5 has been deleted,
// incrementing from 3 moves the index to 1, the loop rejects 5, and the iterator stops at 8.
void ElemIter::skipUnwanted() {
    for (; !isDone(); ++m_index) {
        const ElemRecAccess record(&m_doc, elementId());
        // The cheap checks come first, and the test only sees records that passed them.
        if (record.isElementValid() && (m_withSlaveTypes || !record.isSlaveSymbol()) && (!m_test || (*m_test)(&record)))
            return;
    }
}

ElementId ElemIter::elementId() const { return isDone() ? ElementId() : m_ids[m_index]; }
Element* ElemIter::getElement() const { return m_doc.getElement(elementId()); }

// The index doesn't move, so elementId() still returns the same id afterwards, and increment()
// continues with the next one.
Owner<Element> ElemIter::relinquishElement() { return const_cast<ADocument&>(m_doc).relinquishElement(elementId()); }
Owner<GRep> ElemIter::relinquishGRep() { return const_cast<ADocument&>(m_doc).relinquishGRep(elementId()); }
