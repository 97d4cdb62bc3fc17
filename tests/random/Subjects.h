// What random trials are about. To add a subject, write a function that rolls a Story from a seed and tries it, declare
// it here, and add a row to getSubjects.
#pragma once

#include "Story.h"

Outcome tryBeams(int seed);
Outcome tryColumns(int seed);
Outcome tryFaces(int seed);
Outcome tryFrames(int seed);
Outcome tryFurniture(int seed);
Outcome tryHosted(int seed);
Outcome tryFamilies(int seed);
Outcome tryLoadedFamilies(int seed);
Outcome tryCurtainPanels(int seed);
Outcome tryPointPanels(int seed);
Outcome tryTiledPanels(int seed);
Outcome tryBuildings(int seed);

struct Subject {
    const char* name;
    Outcome (*tryOut)(int seed);
    int numSeedsInTests;  // how many ./test tries, in a few seconds; 0 if only tools/random does
};
const std::vector<Subject>& getSubjects();
