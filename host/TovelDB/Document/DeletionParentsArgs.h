// What an element is told when it is asked for its parents (Element::addDeletionParents), and when parents have gone
// (Element::updateForDeletion).
#pragma once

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

private:
    DeletionParentsArgs m_deletionParentsArgs;
};
