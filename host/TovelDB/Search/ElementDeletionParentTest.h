// What must be there for an element to live, as a question for sorting elements by dependency.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;

// Whether a parent counts for an element.
class ParentAdmissibilityTest {
public:
    virtual ~ParentAdmissibilityTest() = default;
    virtual bool isAdmissible(ElementId element, ElementId parent) const = 0;
};

// What the element's family helper does not leave out.
class FamilyHelperBasedParentAdmissibilityTest : public ParentAdmissibilityTest {
public:
    explicit FamilyHelperBasedParentAdmissibilityTest(const ADocument* doc) : m_doc(doc) {}
    bool isAdmissible(ElementId element, ElementId parent) const override;

private:
    const ADocument* m_doc;
};

class ElementDeletionParentTest : public kvo::Closure2<ElementId, Arr<ElementId>*, Err> {
public:
    // Only parents among these ids count, and only those that the test admits. Both may be null.
    explicit ElementDeletionParentTest(const ADocument* doc, const kvo::Set<ElementId>* among = nullptr,
                                       const ParentAdmissibilityTest* admits = nullptr)
        : m_doc(doc), m_among(among), m_admits(admits) {}
    Err operator()(ElementId element, Arr<ElementId>* parents) const override;

private:
    const ADocument* m_doc;
    const kvo::Set<ElementId>* m_among;
    const ParentAdmissibilityTest* m_admits;
};
