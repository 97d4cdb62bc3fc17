// Finds the levels of a document that correspond to the original levels of copies. They are matched by height, not by
// name.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Level;

struct LevelCutLevelInfo {
    explicit LevelCutLevelInfo(ElementId levelId) : m_levelId(levelId) {}
    LevelCutLevelInfo(const Level* level, bool isFromCut);
    // Orders by height, then by id.
    bool operator<(const LevelCutLevelInfo& other) const;

    ElementId m_levelId;
    double m_elevation = 0.0;
    bool m_bFromCut = false;            // copies depend on it
    mutable ElementId m_mappedLevelId;  // corresponding level in the target, ignored by the order; -1 if not known yet
};

// Insert levels one at a time: the comparison has a tolerance, which is not valid for sorting a range.
class LevelCutLevelInfoSet : public kvo::Set<LevelCutLevelInfo> {
public:
    // The level closest to an elevation, and the distance from the level up to it. At equal height, the preferred level
    // is chosen. Levels in other unplaced groups are ignored. Err_NotFound for an empty set; the outputs may be null.
    Err findBestLevelMatch(ADocument* doc, double elevation, ElementId preferredLevelId, ElementId* levelId,
                           double* offset, ElementId unplacedOwnerId) const;
    const_iterator findId(ElementId levelId) const;
};

// Adds the levels of a document that can carry copies.
Err findExistingLevels(ADocument* doc, LevelCutLevelInfoSet* levels);
// Searches these levels; Err_NotFound if there are none.
Err findBestMatchingLevel(ADocument* doc, double elevation, ElementId* levelId, double* offset);
