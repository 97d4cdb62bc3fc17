/*
 * Lists the subjects of the random trials by name, each with its trial function and a number. Some
 * entries share one name among several kinds of trial and let the seed choose between them.
 */
#include "Subjects.h"

// Each tries several kinds of stories in turn.
static TrialOutcome tryMembers(int seed) {
    // Seed 7 leaves 1 and tries columns. The whole seed is passed on, so tryFrames only gets
    // multiples of 3 from here.
    return seed % 3 == 0 ? tryFrames(seed) : seed % 3 == 1 ? tryColumns(seed) : tryBeams(seed);
}
static TrialOutcome tryPanels(int seed) {
    return seed % 3 == 0 ? tryTiledPanels(seed) : seed % 3 == 1 ? tryCurtainPanels(seed) : tryPointPanels(seed);
}
static TrialOutcome tryAnyRows(int seed) { return seed % 2 == 0 ? tryRowsOfGroups(seed) : tryRows(seed); }

const std::vector<Subject>& getSubjects() {
    // Built on the first call and kept, so the returned reference stays valid.
    static const std::vector<Subject> all{
        {"faces", tryFaces, 5},         {"furniture", tryFurniture, 5},
        {"families", tryFamilies, 5},   {"loadedFamilies", tryLoadedFamilies, 5},
        {"members", tryMembers, 6},     {"panels", tryPanels, 6},
        {"buildings", tryBuildings, 5}, {"hosted", tryHosted, 2},
        {"calls", tryCalls, 5},         {"pasted", tryPasted, 5},
        {"pictures", tryPictures, 8},   {"locks", tryLocks, 6},
        {"groups", tryGroups, 5},       {"rows", tryAnyRows, 6},
    };
    return all;
}
