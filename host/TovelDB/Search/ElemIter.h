// Iterates over the elements of a document in ascending order of id. Elements added during the iteration are skipped,
// as are deleted ones.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Search/ElemRecIterTest.h"

#include <vector>

class ADocument;
class ARuntimeClass;
class Element;
class GRep;

struct ElemIterOption {
    enum Enum : int {
        Plain = 0,                     // no options
        Bit1 = 1,                      // passed by upgrades; no effect
        SlaveTypes = 8,                // includes slave types
        Bit1SlaveTypes = 9,            // 1 and 8 together
        WholeDocument = 33,            // 1 and 32 together: all elements
        Grids = 35,                    // 1, 2 and 32 together: the grids of a document
        WholeDocumentSlaveTypes = 41,  // 1, 8 and 32 together: all elements, including slave types
    };
};

struct ElementIterationOptions {
    ElementIterationOptions(int bits = 0) : bits(bits) {}
    bool withSlaveTypes() const { return bits & 8; }
    int bits;  // all other bits are only stored
};

// Names the code that iterates.
struct ElemIterTestCoverageContext {
    explicit ElemIterTestCoverageContext(const char* name = "") : name(name) {}
    const char* name;
};

class ElemIter {
public:
    explicit ElemIter(const ADocument& doc, const ElementIterationOptions& options = {},
                      const ElemRecIterTest* test = nullptr);
    ElemIter(const ADocument& doc, const ElemIterTestCoverageContext&, const ElementIterationOptions& options = {},
             const ElemRecIterTest* test = nullptr)
        : ElemIter(doc, options, test) {}
    // Only visits elements of the class and its derived classes, using the index.
    ElemIter(const ADocument& doc, const ARuntimeClass* elementClass, const ElementIterationOptions& options = {});

    bool isDone() const { return m_index == m_ids.size(); }
    void increment();
    ElementId elementId() const;
    Element* getElement() const;

    // Removes the current element, or its graphics, from the document.
    Owner<Element> relinquishElement();
    Owner<GRep> relinquishGRep();

private:
    void skipUnwanted();

    const ADocument& m_doc;
    std::vector<ElementId> m_ids;
    size_t m_index = 0;
    bool m_withSlaveTypes;
    const ElemRecIterTest* m_test;
};

// Accepts elements of a class and its derived classes. The second template argument repeats the iteration options used
// with the test.
template <class ElementClass, int iterationOptions = 0, int kind = 1>
class RestrictedElemIterTest : public ElemRecIterTest {
public:
    bool operator()(const ElemRecAccess* record) const override {
        return record->isElementKindOf(ElementClass::s_GetARunTimeClass());
    }
    const ARuntimeClass* getRestrictingClass() const override { return ElementClass::s_GetARunTimeClass(); }
};
