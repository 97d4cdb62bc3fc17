// Chooses the elements that another one may refer to: by its design option, and by the type of group that it is part of
// when that stands nowhere.
#pragma once

#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Search/ElemRecIterTest.h"

class RefIterTest : public ElemRecIterTest {
public:
    bool testId(const ADocument* doc, ElementId id) const;
    bool operator()(const ElemRecAccess* record) const override;

protected:
    // Without an element: for what stands in the main model.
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

// They also refer back.
class TwoWayRefIterTest : public RefIterTest {
public:
    explicit TwoWayRefIterTest(const Element* from);
};

// The same by a flag.
class ElementDesignOptionReferenceFilter : public RefIterTest {
public:
    ElementDesignOptionReferenceFilter(const Element* from, bool oneWay);
};
