// What random trials are about. To add a subject, write a function that rolls a RandomStory from a seed and tries it,
// declare it here, and add a row to getSubjects. Furniture.cpp is the simplest example.
#pragma once

#include "RandomStory.h"

TrialOutcome tryBeams(int seed);
TrialOutcome tryCalls(int seed);
TrialOutcome tryColumns(int seed);
TrialOutcome tryFaces(int seed);
TrialOutcome tryFrames(int seed);
TrialOutcome tryFurniture(int seed);
TrialOutcome tryGroups(int seed);
TrialOutcome tryHosted(int seed);
TrialOutcome tryFamilies(int seed);
TrialOutcome tryLoadedFamilies(int seed);
TrialOutcome tryLocks(int seed);
TrialOutcome tryCurtainPanels(int seed);
TrialOutcome tryPointPanels(int seed);
TrialOutcome tryTiledPanels(int seed);
TrialOutcome tryBuildings(int seed);
TrialOutcome tryPasted(int seed);
TrialOutcome tryPictures(int seed);
TrialOutcome tryRows(int seed);
TrialOutcome tryRowsOfGroups(int seed);

struct Subject {
    const char* name;
    TrialOutcome (*tryOut)(int seed);
    int numSeedsInTests;  // how many ./test tries, in a few seconds; 0 if only tools/random does
};
const std::vector<Subject>& getSubjects();
