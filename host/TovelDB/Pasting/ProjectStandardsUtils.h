// Elements that define appearance or naming rather than being part of the model: types, materials, categories. Copies
// use existing ones in the target.
#pragma once

class Element;

struct ProjectStandardsUtils {
    static bool isProjectStandardsElementForPaste(const Element* element);
};

// Options for transferring project standards to another project.
class TransferProjectStandardsOptions {
public:
    bool getIncludeWhenCopyingSettings() const { return m_includeWhenCopyingSettings; }

private:
    bool m_includeWhenCopyingSettings = true;
};
