// Tests of what callers hand in.
#pragma once

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

struct DocumentValidation {
    static bool documentContainsElement(const ADocument* doc, const Element* element) {
        return doc && element && doc->getElement(element->getId()) == element;
    }
};

// Whether nobody else works on the elements at the moment. A document has one user: all are answered.
struct EditabilityUtil {
    static bool establishEditability(const ADocument*, const Arr<ElementId>& ids, Arr<ElementId>* editable,
                                     bool = true) {
        if (editable)
            *editable = ids;
        return true;
    }
};
