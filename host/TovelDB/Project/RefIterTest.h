// Accepts the elements that a given element may refer to, depending on its design option and, for members of group
// types without instances, on the group type.
#pragma once

#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Search/ElemRecIterTest.h"

class RefIterTest : public ElemRecIterTest {
public:
    bool testId(const ADocument* doc, ElementId id) const;
    bool operator()(const ElemRecAccess* record) const override;

protected:
    // Without an element, uses the rules for the main model.
    RefIterTest(const ADocument* doc, const Element* from, bool bothWays);

private:
    const ADocument* m_doc;
    ElementId m_designOptionId;
    ElementId m_unplacedOwnerId;
    bool m_bothWays;
};

class OneWayRefIterTest : public RefIterTest {
public:
    explicit OneWayRefIterTest(const ADocument* doc) : RefIterTest(doc, nullptr, false) {}
    explicit OneWayRefIterTest(const Element* from);
};

// Accepts only elements that may also refer back.
class TwoWayRefIterTest : public RefIterTest {
public:
    explicit TwoWayRefIterTest(const Element* from);
};

// The same, selected by a flag.
class ElementDesignOptionReferenceFilter : public RefIterTest {
public:
    ElementDesignOptionReferenceFilter(const Element* from, bool oneWay);
};
