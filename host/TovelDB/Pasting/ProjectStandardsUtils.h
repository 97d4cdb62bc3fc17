// Elements that say how things look and are called, and are no things themselves: types, materials, categories. Copies
// use those that the target has.
#pragma once

class Element;

struct ProjectStandardsUtils {
    static bool isProjectStandardsElementForPaste(const Element* element);
};

// What a partition of the system says of its members when the standards of a project are taken to another one.
class TransferProjectStandardsOptions {
public:
    bool getIncludeWhenCopyingSettings() const { return m_includeWhenCopyingSettings; }

private:
    bool m_includeWhenCopyingSettings = true;
};
