#include "Subjects.h"

const std::vector<Subject>& getSubjects() {
    static const std::vector<Subject> all{
        {"furniture", tryFurniture, 5},
    };
    return all;
}
