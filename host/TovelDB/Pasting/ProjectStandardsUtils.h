// Elements that say how things look and are called, and are no things themselves: types, materials, categories. Copies
// use those that the target has.
#pragma once

class Element;

struct ProjectStandardsUtils {
    static bool isProjectStandardsElementForPaste(const Element* element);
};
