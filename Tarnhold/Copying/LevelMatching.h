// Finds the levels of a document that stand for those on which copies stood. Heights decide; names play no part.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Level;

struct LevelCutLevelInfo {
    explicit LevelCutLevelInfo(ElementId levelId) : m_levelId(levelId) {}
    LevelCutLevelInfo(const Level* level, bool isFromCut);
    // By height; those at the same one by id.
    bool operator<(const LevelCutLevelInfo& other) const;

    ElementId m_levelId;
    double m_elevation = 0.0;
    bool m_bFromCut = false;            // copies depend on it
    mutable ElementId m_mappedLevelId;  // what stands for it in the target, no part of the order; -1 until it is known
};

// Levels are put in one by one: their order has a tolerance, which no sorting of many at once can bear.
class LevelCutLevelInfoSet : public kvo::Set<LevelCutLevelInfo> {
public:
    // The level that best carries an elevation, and how far that lies above it: the nearest one, or one that is
    // preferred to another at the same height. Levels that stand in other unplaced groups don't count. Err_NotFound for
    // an empty set; the outputs may be null.
    Err findBestLevelMatch(ADocument* doc, double elevation, ElementId preferredLevelId, ElementId* levelId,
                           double* offset, ElementId unplacedOwnerId) const;
    const_iterator findId(ElementId levelId) const;
};

// Adds the levels of a document on which copies may stand.
Err findExistingLevels(ADocument* doc, LevelCutLevelInfoSet* levels);
// Among these; Err_NotFound when there is none.
Err findBestMatchingLevel(ADocument* doc, double elevation, ElementId* levelId, double* offset);
