// What random trials are about. To add a subject, write a function that rolls a Story from a seed and tries it, declare
// it here, and add a row to getSubjects.
#pragma once

#include "Story.h"

Outcome tryFurniture(int seed);
Outcome tryFamilies(int seed);
Outcome tryLoadedFamilies(int seed);

struct Subject {
    const char* name;
    Outcome (*tryOut)(int seed);
    int numSeedsInTests;  // how many ./test tries, in a few seconds
};
const std::vector<Subject>& getSubjects();
