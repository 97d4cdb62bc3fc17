#include "Subjects.h"

const std::vector<Subject>& getSubjects() {
    static const std::vector<Subject> all{
        {"furniture", tryFurniture, 5},
        {"families", tryFamilies, 5},
        {"loadedFamilies", tryLoadedFamilies, 5},
    };
    return all;
}
