/*
 * Registers the filter classes and implements the class test and the record accessors that filters
 * use. A record forwards its questions to the element it wraps, so that element must not be null.
 * The document is only consulted to tell the owner family from other families.
 */
#include "TovelDB/Search/ElementFilter.h"

#include "Ostrel/ADDTable.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

A_CLASS_DEF(ElementFilter, AObject, A_KIND_ONLY)
A_CLASS_DEF(ElementQuickFilter, ElementFilter, A_KIND_ONLY)
A_CLASS_DEF(ElementSlowFilter, ElementFilter, A_KIND_ONLY)
A_CLASS_DEF(TypedElementSlowFilter, ElementSlowFilter, A_KIND_ONLY)
A_CLASS_DEF(ElementMulticlassFilter, ElementQuickFilter, A_KIND_ONLY)
A_CLASS_DEF(ElementClassFilter, ElementMulticlassFilter, A_KIND_ONLY)
A_CLASS_DEF(ElementMulticategoryFilter, ElementQuickFilter, A_KIND_ONLY)
A_CLASS_DEF(ElementQuickFilterCustom, ElementQuickFilter, A_KIND_ONLY)
A_CLASS_DEF(ElementSlowFilterCustom, ElementSlowFilter, A_KIND_ONLY)

ElementFilter::~ElementFilter() = default;

// One matching class is enough. An empty list matches nothing, so an inverted filter with an empty
// list accepts everything.
bool ElementMulticlassFilter::filterElementImpl_(const ElementRecord& record) const {
    for (const ARuntimeClass* elementClass : m_classes)
        if (record.isOfType(elementClass))
            return true;
    return false;
}

// --- Records

ElementId ElementRecord::getId() const { return m_element->getId(); }

ElementId ElementRecord::getCategoryId() const { return m_element->getCategoryId(); }

ElementId ElementRecord::getFamilyId() const { return m_element->getFamilyId(); }

bool ElementRecord::isOfType(const ARuntimeClass* elementClass) const { return m_element->isKindOf(elementClass); }

// False both for elements without a family and for those of the family that the document itself
// defines.
bool ElementRecord::isFromNonOwnerFamily_() const {
    return getFamilyId().isValid() && getFamilyId() != m_doc->getOwnerFamilyId();
}

// The presence of a curve driver decides this; the driver itself isn't examined.
bool ElementRecord::isCurveDriven() const { return m_element->getCurveDriver() != nullptr; }
