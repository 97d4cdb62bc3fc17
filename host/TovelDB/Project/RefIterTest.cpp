/*
 * Decides whether a given element may refer to another one. The constructor copies the design
 * option and unplaced owner of the given element, and each test compares a record with these
 * copies. The derived classes only choose between the one-way and the two-way rule.
 */
#include "TovelDB/Project/RefIterTest.h"

#include "TovelDB/Document/Element.h"
#include "TovelDB/Project/DesignOptionRules.h"

RefIterTest::RefIterTest(const ADocument* doc, const Element* from, bool bothWays) : m_doc(doc), m_bothWays(bothWays) {
    if (from) {
        m_designOptionId = from->getDesignOptionId();
        m_unplacedOwnerId = from->getUnplacedOwnerId_();
    }
}

bool RefIterTest::operator()(const ElemRecAccess* record) const {
    const ElementId option = record->getDesignOptionId();
    // The owners must be equal, so a member of one unplaced group type can't refer to a member of
    // another.
    return *record && record->getDocument() == m_doc && record->unplacedOwnerId() == m_unplacedOwnerId &&
           (m_bothWays ? canReferenceTwoWayGivenDesignOptionRules(m_doc, m_designOptionId, option)
                       : canReferenceOneWayGivenDesignOptionRules_(m_doc, m_designOptionId, option));
}

bool RefIterTest::testId(const ADocument* doc, ElementId id) const {
    const ElemRecAccess record(doc, id);
    return (*this)(&record);
}

OneWayRefIterTest::OneWayRefIterTest(const Element* from) : RefIterTest(from->getDocument(), from, false) {}
TwoWayRefIterTest::TwoWayRefIterTest(const Element* from) : RefIterTest(from->getDocument(), from, true) {}
ElementDesignOptionReferenceFilter::ElementDesignOptionReferenceFilter(const Element* from, bool oneWay)
    : RefIterTest(from->getDocument(), from, !oneWay) {}
