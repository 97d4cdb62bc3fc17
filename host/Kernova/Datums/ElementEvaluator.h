// Callers use it to read what an element refers to; it records which elements were read. All variants are the same
// class and differ only in the code passed to the constructor.
#pragma once
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class Element;

struct ElementEvaluatorKind {
    enum Enum : int {
        Alignment = 8,   // Reads an alignment when in-place editing ends (ElementEvaluator)
        ForUpdate = 11,  // Reads a dimension in order to change it (ElementEvaluatorForUpdate)
        Nested = 32,     // Reads a dimension from within another evaluation (ElementEvaluatorNested)
    };
};

class ElementEvaluator {
public:
    explicit ElementEvaluator(const Element* element = nullptr) { addElementToTrack(element); }
    explicit ElementEvaluator(int code, const Element* element = nullptr) : m_code(code) { addElementToTrack(element); }

    void addElementToTrack(const Element* element);
    kvo::Set<ElementId> getTrackedIds() const;

private:
    int m_code = 0;
    ElementId m_first;  // usually the only one, because families read their dimensions one at a time
    kvo::Set<ElementId> m_others;
};

using ElementEvaluatorNested = ElementEvaluator;
using ElementEvaluatorForUpdate = ElementEvaluator;
using ElementEvaluatorNoAccess = ElementEvaluator;
