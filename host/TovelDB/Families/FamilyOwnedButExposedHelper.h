// Elements that belong to a loaded family but are visible in the project: its subcategories with their styles, and its
// text types.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class Element;

class FamilyOwnedButExposedHelper {
public:
    virtual ~FamilyOwnedButExposedHelper() = default;
    // Null if elements of this class are never exposed.
    static Owner<FamilyOwnedButExposedHelper> createHelper(const Element* element);

    virtual bool isFamilyOwnedButExposed() const = 0;
    virtual void getExposedIds(kvo::Set<ElementId>* ids) const = 0;  // the element and everything that belongs to it
};
