// What the user has set for the whole application.
#pragma once

#include "Ostrel/AString.h"

struct CategoryDiscipline {
    enum Enum : int { Architecture = 1, Structure = 2, Systems = 4 };
};

struct Options {
    // Folders; empty: there is none.
    AString m_lookupTableFolder;
    AString m_conduitSizeFolder;
    AString m_photometricFolder;
    AString m_failureDumpFolder;

    int m_hiddenDisciplines = 0;            // bits of CategoryDiscipline, whose categories are left out of lists
    bool m_sharesInstanceParams = false;    // new instances start with the values of the last one, whatever its type
    bool m_offersBalusterFamilies = false;  // in the list of family categories
};

Options& getOptions();

namespace AutoName {
// Where a family is written that could not be regenerated; empty when nobody wants it.
AString getFamilyDumpDirectory();
}  // namespace AutoName
