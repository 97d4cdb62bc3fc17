// Arguments for listing an element's parents (Element::addDeletionParents) and for updating it after some of them were
// deleted (Element::updateForDeletion).
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class DeletionParentsArgs {
public:
    DeletionParentsArgs() = default;
    explicit DeletionParentsArgs(bool requiredElements) : m_requiredElements(requiredElements) {}

    // Set by callers that need everything for a copy of the element: references that the element could do without are
    // then reported as true parents.
    bool includesRequiredElements() const { return m_requiredElements; }

private:
    bool m_requiredElements = false;
};

class UpdateForDeletionArgs {
public:
    DeletionParentsArgs* getDeletionParentsArgs() { return &m_deletionParentsArgs; }

    // Records components whose chosen part loses its type, and types for which the part was chosen for all components.
    void noteLostPart(ElementId chooser) { m_elementsLosingParts.insert(chooser); }
    const kvo::Set<ElementId>& getElementsLosingParts() const { return m_elementsLosingParts; }

private:
    DeletionParentsArgs m_deletionParentsArgs;
    kvo::Set<ElementId> m_elementsLosingParts;
};
