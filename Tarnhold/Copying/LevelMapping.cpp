// Finds a destination level for the levels of a cut by keeping, matching or creating them.
// mapLevelsOfCut keeps the ids if it can; otherwise LevelMatcher assigns existing levels, and if
// some remain without one, they are created at the shifted height or a failure is posted. The
// results are stored in m_mappedLevelId of the entries in the passed set, where addLevelMappings
// reads them, so mapLevelsOfCut has to run first. A LevelMatcher carries its scan position from
// level to level and serves for one call of match.
#define A_SOURCE "CopyPaste\\LevelBasedCutEnv"
#include "Copying/LevelMapping.h"

#include "Copying/ViewMapping.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/NameEquivalenceClass.h"
#include "TovelDB/Pasting/ParentMappingForPaste.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Search/DebugTexts.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/DBView.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// Counted separately because mapLevelsOfCut chooses the failure message by them.
struct NumMissing {
    int exact = 0;
    int above = 0;
    int below = 0;
};

// Assigns each target level only once, first upwards from the reference elevation, then downwards.
class LevelMatcher {
public:
    LevelMatcher(const LevelCutLevelInfoSet& targets, double shift, double reference)
        : m_targets(targets.begin(), targets.end()), m_shift(shift), m_reference(reference) {}

    // For example, levels at -3, 0 and 4 with shift 3 and reference 3 become 0, 3 and 7. Against
    // targets at 0, 3, 6 and 9, the second takes 3 exactly, the third takes 6 as the nearest
    // above, and the first then takes 0.
    NumMissing match(const LevelCutLevelInfoSet& levels) {
        // Held back until the upward pass is done, because the downward pass starts from m_first.
        // They arrive lowest first but are matched from the top, nearest to the reference first.
        std::vector<const LevelCutLevelInfo*> below;
        for (const LevelCutLevelInfo& level : levels) {
            if (!level.m_bFromCut)
                continue;
            const double elevation = level.m_elevation + m_shift;
            // Tested first, so that a level a rounding error below the reference doesn't end up
            // among those below.
            if (almostEqual(elevation, m_reference))
                matchExactly(level);
            else if (elevation < m_reference)
                below.push_back(&level);
            else
                matchAbove(level, elevation);
        }
        // Starts just under the first target assigned so far, or at the topmost if there is none;
        // the bound then keeps out targets above the reference.
        int next = (m_first < 0 ? static_cast<int>(m_targets.size()) : m_first) - 1;
        double bound = m_reference;
        for (auto level = below.rbegin(); level != below.rend(); ++level)
            matchBelow(**level, &next, &bound);
        return m_missing;
    }

private:
    void take(const LevelCutLevelInfo& level, int target) {
        // Writing to an entry of the set leaves its order intact, as operator< looks only at
        // elevation and id.
        level.m_mappedLevelId = m_targets[target].m_levelId;
        if (m_first < 0)
            m_first = target;
    }

    // Each call uses up one target. With targets at 0, 3 and 3 and reference 3, the first call
    // skips 0 and takes index 1, the second takes index 2.
    void matchExactly(const LevelCutLevelInfo& level) {
        while (m_next < static_cast<int>(m_targets.size())) {
            const double elevation = m_targets[m_next].m_elevation;
            if (almostEqual(elevation, m_reference))
                return take(level, m_next++);
            // This target isn't consumed, so it remains available to matchAbove.
            if (elevation > m_reference)
                break;
            ++m_next;
        }
        dbgPasteLine("not foundExact");
        ++m_missing.exact;
    }

    // The closest candidate; if two are equally close, the first one.
    template <class IsCandidate>
    int findNearest(int from, int step, double elevation, IsCandidate isCandidate) const {
        int best = -1;
        double bestDistance = 0.0;
        for (int i = from; i >= 0 && i < static_cast<int>(m_targets.size()); i += step) {
            if (!isCandidate(m_targets[i].m_elevation))
                continue;
            const double distance = std::abs(m_targets[i].m_elevation - elevation);
            // A later target must be nearer by more than the tolerance, so rounding can't decide
            // between two equally close ones.
            if (best < 0 || distance < bestDistance - kVecTolerance) {
                best = i;
                bestDistance = distance;
            }
            if (distance <= kVecTolerance)
                break;
        }
        return best;
    }

    // Searches only from m_next, so a higher level of the cut never gets a lower target than the
    // one before it. With reference 0 and targets at 0, 4.5 and 9, a level at 4 takes 4.5, and one
    // at 5 is left with 9, although 4.5 is closer.
    void matchAbove(const LevelCutLevelInfo& level, double elevation) {
        const int found =
            findNearest(m_next, 1, elevation, [&](double z) { return z >= m_lowerBound - kVecTolerance; });
        if (found < 0) {
            dbgPasteLine("not foundAbove");
            ++m_missing.above;
            // No target from here upwards qualified, so none will for the higher levels that
            // follow either.
            m_next = static_cast<int>(m_targets.size());
            return;
        }
        take(level, found);
        m_lowerBound = m_targets[found].m_elevation;
        if (!almostEqual(elevation, m_lowerBound))
            dbgPasteLine("Above elev differs");
        m_next = found + 1;
    }

    void matchBelow(const LevelCutLevelInfo& level, int* next, double* bound) {
        const double elevation = level.m_elevation + m_shift;
        // Mirrors matchAbove: next and bound only move down, which keeps the order of the levels
        // below the reference.
        const int found = findNearest(*next, -1, elevation, [&](double z) { return z <= *bound + kVecTolerance; });
        if (found < 0) {
            dbgPasteLine("not foundBelow");
            ++m_missing.below;
            return;
        }
        level.m_mappedLevelId = m_targets[found].m_levelId;
        *bound = m_targets[found].m_elevation;
        if (!almostEqual(elevation, *bound))
            dbgPasteLine("Below elev differs");
        *next = found - 1;
    }

    const std::vector<LevelCutLevelInfo> m_targets;
    const double m_shift;
    const double m_reference;
    // Initialized from m_reference, so it must stay declared after it.
    double m_lowerBound = m_reference;
    int m_next = 0;
    int m_first = -1;
    NumMissing m_missing;
};

// Creates a level like the source level, with plans if that one has any. Returns -1 if the source no longer exists.
ElementId createLevelForPaste(const ADocument* source, ADocument* destination, ElementId sourceId, double shift) {
    const auto* original = source->getElementAs<Level>(sourceId);
    if (!original)
        return ElementId();
    const AString name = getNewItemNumber(destination, NameEquivalenceClass(OST_Levels, 1),
                                          AString::loadStr(ResourceId("IDS_FIRST_LEVEL_NAME_NEW", 39043)));
    const SymbolIdMgr* defaults = getSymbolIdMgr(destination);
    const ElementId typeId = defaults ? defaults->getDefaultElementTypeId(ElementTypeGroup::LevelType) : ElementId();
    // Both end points get the same rise, so the new level keeps its position in plan and only its
    // height changes.
    const XYZ rise(0, 0, shift);
    Plane plane;
    XYZ from, to, across;
    original->getDatumPlane(&plane, &from, &to);
    plane.getVecs(nullptr, &across, nullptr, nullptr);
    Level* level = Level::create(destination, ElementId(), typeId, across, from + rise, to + rise, name,
                                 annotationSetting(destination, AnnotationSetting::LevelAndTextSetting), true);
    destination->markAtomTouched(AtomType::DatumPlane, level->getId());
    if (!original->hasViews())
        return level->getId();
    level->setHasViews(true);
    // The scale is taken from the floor plan of the source level, or is 0.01 if there is none, and
    // applies to both the floor and the ceiling plan created below.
    const auto* shown = source->getElementAs<DBView>(findDBViewByLevel(source, ViewType::FloorPlan, sourceId));
    const double scale = shown ? shown->getViewScale_() : 0.01;
    for (const bool isCeilingPlan : {false, true})
        addPlan(destination, level->getId(), isCeilingPlan, name, scale);
    return level->getId();
}

// Returns the error it was given, so that a caller can post the message and leave in one
// statement.
Err fail(ADocument* doc, const FailureDefinitionId& failure, Err err) {
    doc->postError(Owner<FailureMessage>(new FailureMessage(failure)));
    return err;
}

}  // namespace

Err mapLevelsOfCut(ADocument* source, ADocument* destination, unsigned mode, double shift, double reference,
                   LevelCutLevelInfoSet* levels, bool* areKept) {
    *areKept = (mode & LevelMappingMode::SameDocument) && std::abs(shift) <= kVecTolerance &&
               std::all_of(levels->begin(), levels->end(), [&](const LevelCutLevelInfo& level) {
                   return destination->getElement(level.m_levelId) != nullptr;
               });
    // Clears results of an earlier run, because an invalid id is what marks a level as unmatched
    // further down.
    for (const LevelCutLevelInfo& level : *levels)
        level.m_mappedLevelId = *areKept ? level.m_levelId : ElementId();
    if (*areKept)
        return Err_Success;

    LevelCutLevelInfoSet targets;
    if (findExistingLevels(destination, &targets))
        return A_WARNED(Err_Failure, "Should not happen");
    if (mode & LevelMappingMode::AnchorToLowest) {
        // Without this check begin() would be dereferenced on an empty set.
        if (targets.empty())
            return fail(destination, LevelMappingFailures::NoLevelAtOrAbove, Err_Failure);
        // Must precede the next line, which overwrites the reference used here.
        shift = targets.begin()->m_elevation - reference;
        reference = targets.begin()->m_elevation;
    }
    const NumMissing missing = LevelMatcher(targets, shift, reference).match(*levels);
    if (missing.exact + missing.above + missing.below == 0)
        return Err_Success;
    // The message about levels below appears only if nothing else is missing; with one missing
    // above and two below, the user gets NoLevelAtOrAbove.
    if (!(mode & LevelMappingMode::CreateMissing))
        return fail(destination,
                    missing.exact + missing.above == 0 ? LevelMappingFailures::NoLevelBelow
                                                       : LevelMappingFailures::NoLevelAtOrAbove,
                    Err_Cancelled);
    for (const LevelCutLevelInfo& level : *levels) {
        if (level.m_mappedLevelId.isValid())
            continue;
        level.m_mappedLevelId = createLevelForPaste(source, destination, level.m_levelId, shift);
        // Happens when the source level no longer exists. Levels created in earlier rounds stay in
        // the destination.
        if (!level.m_mappedLevelId.isValid())
            return Err_Failure;
    }
    return Err_Success;
}

Err addLevelMappings(const kvo::Set<ElementId>& parents, const LevelCutLevelInfoSet& levels,
                     ParentMappingForPaste* mapping) {
    // Parents that aren't levels of the cut are skipped and get no mapping here.
    for (const ElementId id : parents)
        if (const auto level = levels.findId(id); level != levels.end())
            mapping->addMapping(id, level->m_mappedLevelId);
    return Err_Success;
}
