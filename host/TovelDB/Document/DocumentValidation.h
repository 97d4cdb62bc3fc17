// Checks for arguments.
#pragma once

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

struct DocumentValidation {
    static bool documentContainsElement(const ADocument* doc, const Element* element) {
        return doc && element && doc->getElement(element->getId()) == element;
    }
};

// Whether the elements can be edited, rather than being in use by someone else. Always true, because documents have a
// single user.
struct EditabilityUtil {
    static bool establishEditability(const ADocument*, const Arr<ElementId>& ids, Arr<ElementId>* editable,
                                     bool = true) {
        if (editable)
            *editable = ids;
        return true;
    }
};
