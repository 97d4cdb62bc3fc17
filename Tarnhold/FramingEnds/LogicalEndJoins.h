// The joints of framing, and the changes to them when members are moved, copied or changed.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class FamilyInstance;
class MovePickPredicate;
class Trf;

// The maximum distance between an end and what it is joined to: 1 1/4 inches (in feet).
inline constexpr double kJoinReach = 0.10416666666666666;

// Whether the first element may be joined to the second automatically. If it can't be edited, a warning reports the
// missing join.
bool canJoinGivenDesignOptions(const ADocument* doc, ElementId first, ElementId second);
bool checkEditableForStructJoin(ADocument* doc, ElementId first, ElementId second);
// Removes supports and cuts by elements that never exist at the same time as the member, and cuts by walls that are no
// longer bearing.
void unjoinElementsThatNeverCoexist(FamilyInstance* member);
// Called before regeneration for a beam or brace that was moved on its own. The member stays joined to neighbours it
// can follow by sliding along them or changing its length. It is unjoined from those out of reach, or further away
// along its own line than half its length. If there were any, it is joined to whatever is at its new position, and the
// function returns true.
bool unjoinStationaryElements(FamilyInstance* member, const Trf& trf, const MovePickPredicate& moved);
// Joins the member and those it supports again, because concrete is joined differently from timber and steel.
void rejoinAfterMaterialChange(const FamilyInstance& member);
// Unjoins a former beam that is now in a category that has no joins, such as furniture.
void unjoinAfterCategoryChange(const FamilyInstance& former);
// Called when a column is moved. If it was copied in place first, joins it to whatever it meets once it is off its
// original.
void joinMovedCopy(const FamilyInstance& column);
// For a brace that was pasted into another project, where its levels can be further apart: its free ends follow them.
void followLevelsOfPastedBrace(const FamilyInstance& original, FamilyInstance* copy);
// For a brace that was moved or copied: each free end is assigned the level at the corresponding height. A brace copied
// to an upper storey then belongs there, and no longer depends on the storey of its original.
void changeLevelsOfBrace(FamilyInstance* brace, const Trf& trf, const kvo::Set<ElementId>& moved);

// Caches the joints found by getLogicalEndJoins during its lifetime, so that each joint is searched only once when many
// members are processed. Nothing may change in the meantime. Scopes can't be nested.
class BuildBeamJoinsCache {
public:
    BuildBeamJoinsCache();
    ~BuildBeamJoinsCache();
    BuildBeamJoinsCache(const BuildBeamJoinsCache&) = delete;
    BuildBeamJoinsCache& operator=(const BuildBeamJoinsCache&) = delete;
};
