// Deletes elements with everything that depends on them, and lets the remaining elements update their references.
// Called by ADocument's delete operations.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;

class ElementDeletion {
public:
    explicit ElementDeletion(ADocument* doc) : m_doc(doc) {}

    // Everything that would be deleted with these ids, including the elements themselves. Negative and unused ids are
    // skipped.
    kvo::Set<ElementId> getAllToDelete(const Arr<ElementId>& ids) const;
    // The remaining elements are updated first, while the deleted ones can still be read.
    Err exec(const Arr<ElementId>& ids, kvo::Set<ElementId>* deleted = nullptr);

private:
    void updateSurvivors(const kvo::Set<ElementId>& going);

    ADocument* m_doc;
};
