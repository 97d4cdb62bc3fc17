// What an element gets when it has to name its parents (Element::addDeletionParents), and when parents have gone
// (Element::updateForDeletion).
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class DeletionParentsArgs {
public:
    DeletionParentsArgs() = default;
    explicit DeletionParentsArgs(bool requiredElements) : m_requiredElements(requiredElements) {}

    // Set by callers that gather everything a copy of the element needs: references that the element could live
    // without are then reported as true parents.
    bool areRequiredElementsAsked() const { return m_requiredElements; }

private:
    bool m_requiredElements = false;
};

class UpdateForDeletionArgs {
public:
    DeletionParentsArgs* getDeletionParentsArgs() { return &m_deletionParentsArgs; }

    // Components for which a part was chosen whose type is deleted, and types for all of whose components it was.
    void noteLostPart(ElementId chooser) { m_losePart.insert(chooser); }
    const kvo::Set<ElementId>& getWhoLosesPart() const { return m_losePart; }

private:
    DeletionParentsArgs m_deletionParentsArgs;
    kvo::Set<ElementId> m_losePart;
};
