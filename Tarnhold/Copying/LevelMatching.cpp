/*
 * Orders levels by height and finds the one that best fits an elevation. findExistingLevels
 * collects the eligible levels of a document into a set, and findBestLevelMatch scans such a set
 * upwards once, which relies on its order. The remaining functions are entry points that build the
 * set if the caller has none.
 */
#include "Copying/LevelMatching.h"

#include "Kernova/Datums/DatumTracking.h"
#include "Kernova/Datums/Level.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Project/RefIterTest.h"

#include <algorithm>
#include <cmath>

LevelCutLevelInfo::LevelCutLevelInfo(const Level* level, bool isFromCut)
    : m_levelId(level->getId()), m_elevation(level->getElevation()), m_bFromCut(isFromCut) {}

// Elevations within the tolerance count as equal and the id decides, so two levels at the same
// height can both be in the set.
bool LevelCutLevelInfo::operator<(const LevelCutLevelInfo& other) const {
    const double above = m_elevation - other.m_elevation;
    return std::abs(above) > kVecTolerance ? above < 0 : m_levelId < other.m_levelId;
}

LevelCutLevelInfoSet::const_iterator LevelCutLevelInfoSet::findId(ElementId levelId) const {
    return std::find_if(begin(), end(), [&](const LevelCutLevelInfo& info) { return info.m_levelId == levelId; });
}

// Picks the nearest usable level, and the upper one on a tie. For elevation 4, levels at 3 and 6
// give 3 with offset 1, while levels at 3 and 5 give 5 with offset -1.
Err LevelCutLevelInfoSet::findBestLevelMatch(ADocument* doc, double elevation, ElementId preferredLevelId,
                                             ElementId* levelId, double* offset, ElementId unplacedOwnerId) const {
    if (empty())
        return Err_NotFound;
    const auto isUsable = [&](ElementId id) {
        const Element* level = doc->getElement(id);
        return level && level->getUnplacedOwnerId_() == unplacedOwnerId;
    };
    const LevelCutLevelInfo* below = nullptr;
    const LevelCutLevelInfo* chosen = nullptr;
    for (const LevelCutLevelInfo& level : *this) {
        if (!isUsable(level.m_levelId))
            continue;
        const double above = level.m_elevation - elevation;
        if (above < -kVecTolerance) {
            // Overwritten on the way up, so it ends as the highest usable level below the
            // elevation.
            below = &level;
            continue;
        }
        const bool isBelowNearer = above > kVecTolerance && below && above > elevation - below->m_elevation;
        chosen = isBelowNearer ? below : &level;
        break;
    }
    if (!chosen)
        chosen = below;
    if (!chosen) {
        // No level has the requested owner, so the lowest one that still exists is used, whatever
        // its owner.
        const auto existing = std::find_if(begin(), end(), [&](const LevelCutLevelInfo& level) {
            return doc->getElement(level.m_levelId) != nullptr;
        });
        if (existing == end())
            return Err_NotFound;
        chosen = &*existing;
    }
    if (offset)
        *offset = elevation - chosen->m_elevation;
    if (!levelId)
        return Err_Success;
    *levelId = chosen->m_levelId;
    const auto preferred = preferredLevelId.isValid() ? findId(preferredLevelId) : end();
    // The preferred level only replaces one at the same height, so the offset computed above still
    // holds.
    if (preferred != end() && almostEqual(preferred->m_elevation, chosen->m_elevation) && isUsable(preferredLevelId))
        *levelId = preferredLevelId;
    return Err_Success;
}

// Adds to the set without clearing it. A family that isn't in-place lists its own contents;
// otherwise the tracked datums are used, and without tracking nothing is added.
Err findExistingLevels(ADocument* doc, LevelCutLevelInfoSet* levels) {
    kvo::Set<ElementId> candidates;
    const FamilyBase* family = doc->getOwnerFamilyBase();
    if (family && !family->isInPlace())
        family->getContents().appendIds(&candidates);
    else if (const auto* tracking = asKindOf<const DatumTracking>(AppInfo::getAppInfo(doc, AppInfoType::DatumTracking)))
        candidates = tracking->getElemIdSet();
    const OneWayRefIterTest mayReferTo(doc);
    for (const ElementId id : candidates) {
        const auto* level = doc->getElementAs<Level>(id);
        if (level && !level->isPlaceholder() && !level->isUnplaced_() && mayReferTo.testId(doc, id) &&
            !level->isInUserInaccessibleFamily())
            levels->insert(LevelCutLevelInfo(level, false));
    }
    return Err_Success;
}

Err findBestMatchingLevel(ADocument* doc, double elevation, ElementId* levelId, double* offset) {
    LevelCutLevelInfoSet levels;
    findExistingLevels(doc, &levels);
    return levels.findBestLevelMatch(doc, elevation, ElementId(), levelId, offset, ElementId());
}

Err DLLAccess_TarnholdImpl::findBestLevelMatch(ADocument* doc, const LevelCutLevelInfoSet* levels, double elevation,
                                               ElementId preferredLevelId, ElementId* levelId, double* offset,
                                               ElementId unplacedOwnerId) {
    LevelCutLevelInfoSet all;
    // The document is searched only if the caller passes no set; an empty set is used as it is and
    // gives Err_NotFound.
    if (!levels)
        findExistingLevels(doc, &all);
    return (levels ? *levels : all)
        .findBestLevelMatch(doc, elevation, preferredLevelId, levelId, offset, unplacedOwnerId);
}
Err DLLAccess_TarnholdImpl::findBestMatchingLevel(ADocument* doc, double elevation, ElementId* levelId,
                                                  double* offset) {
    // The leading :: selects the free function; without it the method would call itself endlessly.
    return ::findBestMatchingLevel(doc, elevation, levelId, offset);
}
