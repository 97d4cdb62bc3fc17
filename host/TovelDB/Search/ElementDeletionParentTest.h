// Lists the elements that an element requires, so that elements can be sorted by dependency.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;

// Whether a parent is considered.
class ParentAdmissibilityTest {
public:
    virtual ~ParentAdmissibilityTest() = default;
    virtual bool isAdmissible(ElementId element, ElementId parent) const = 0;
};

// Accepts all parents except those ignored by the element's family helper.
class FamilyHelperBasedParentAdmissibilityTest : public ParentAdmissibilityTest {
public:
    explicit FamilyHelperBasedParentAdmissibilityTest(const ADocument* doc) : m_doc(doc) {}
    bool isAdmissible(ElementId element, ElementId parent) const override;

private:
    const ADocument* m_doc;
};

class ElementDeletionParentTest : public kvo::Closure2<ElementId, Arr<ElementId>*, Err> {
public:
    // Only considers parents in `among` that `admits` accepts. Both may be null.
    explicit ElementDeletionParentTest(const ADocument* doc, const kvo::Set<ElementId>* among = nullptr,
                                       const ParentAdmissibilityTest* admits = nullptr)
        : m_doc(doc), m_among(among), m_admits(admits) {}
    Err operator()(ElementId element, Arr<ElementId>* parents) const override;

private:
    const ADocument* m_doc;
    const kvo::Set<ElementId>* m_among;
    const ParentAdmissibilityTest* m_admits;
};
