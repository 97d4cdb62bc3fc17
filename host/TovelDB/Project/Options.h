// Application-wide user settings.
#pragma once

#include "Ostrel/AString.h"

struct CategoryDiscipline {
    enum Enum : int { Architecture = 1, Structure = 2, Systems = 4 };
};

struct Options {
    // Folders; empty if not set.
    AString m_lookupTableFolder;
    AString m_conduitSizeFolder;
    AString m_photometricFolder;
    AString m_failureDumpFolder;

    int m_hiddenDisciplines = 0;            // bits of CategoryDiscipline; their categories are hidden in lists
    bool m_sharesInstanceParams = false;    // new instances get the values of the last one, even of another type
    bool m_offersBalusterFamilies = false;  // in the list of family categories
};

Options& getOptions();

namespace AutoName {
// The folder for families that failed to regenerate; empty to disable this.
AString getFamilyDumpDirectory();
}  // namespace AutoName
