// Deletes elements together with everything that cannot live without them, and lets the others repair themselves.
// ADocument's delete operations call this.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;

class ElementDeletion {
public:
    explicit ElementDeletion(ADocument* doc) : m_doc(doc) {}

    // All that would go with these ids, themselves included. Ids without element and negative ones are left out.
    kvo::Set<ElementId> getAllThatGoes(const Arr<ElementId>& ids) const;
    // Survivors are updated first, while the deleted elements can still be read.
    Err exec(const Arr<ElementId>& ids, kvo::Set<ElementId>* deleted = nullptr);

private:
    void updateSurvivors(const kvo::Set<ElementId>& going);

    ADocument* m_doc;
};
