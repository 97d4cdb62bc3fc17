// Elements that a loaded family owns and the project sees all the same: the subcategories that it brought, with their
// styles, and the types of its texts.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class Element;

class FamilyOwnedButExposedHelper {
public:
    virtual ~FamilyOwnedButExposedHelper() = default;
    // Null for elements of which no kind is ever exposed.
    static Owner<FamilyOwnedButExposedHelper> createHelper(const Element* element);

    virtual bool isFamilyOwnedButExposed() const = 0;
    virtual void getExposedIds(kvo::Set<ElementId>* ids) const = 0;  // the element and what belongs to it
};
