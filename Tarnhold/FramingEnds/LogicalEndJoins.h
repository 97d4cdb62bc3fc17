// The joints of framing.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class FamilyInstance;
class MovePickPredicate;
class Trf;

// How far an end may be from what it is joined to: an inch and a quarter.
inline constexpr double kJoinReach = 0.10416666666666666;

// Whether the first element may be joined to the second by itself. When nobody may edit it, a warning tells of the
// joint that it does not get.
bool canJoinGivenDesignOptions(const ADocument* doc, ElementId first, ElementId second);
bool checkEditableForStructJoin(ADocument* doc, ElementId first, ElementId second);
// What is never there with the member neither carries nor cuts it. Nor does a wall cut it any more that has stopped
// bearing.
void leaveWhatIsNeverThere(FamilyInstance* member);
// For a beam or a brace that was moved by itself, before the regeneration. It follows what it is joined to by sliding
// along it, and by getting longer or shorter. What is out of reach, or half its length away along itself, it leaves
// behind. Then it joins what it meets at its new place, and the answer is true.
bool leaveWhatStays(FamilyInstance* member, const Trf& trf, const MovePickPredicate& moved);
// Concrete is joined in another way than timber and steel, also by those that it carries.
void joinAsOtherMaterial(const FamilyInstance& member);
// Furniture is joined to nothing, also when it was a beam.
void joinAsOtherCategory(const FamilyInstance& former);
// For a column that is moved, and may have been copied in its place before.
void joinWhenOffOriginal(const FamilyInstance& column);
// For a brace that was moved or repeated: each free end goes over to the level that lies about as much higher. A brace
// upstairs belongs there, whatever becomes of the storey of its original.
void changeLevelsOfBrace(FamilyInstance* brace, const Trf& trf, const kvo::Set<ElementId>& moved);

// While it lives, the joints that getLogicalEndJoins finds are kept, so that work on many members walks each joint
// once. Nothing may change meanwhile. These scopes do not nest.
class BuildBeamJoinsCache {
public:
    BuildBeamJoinsCache();
    ~BuildBeamJoinsCache();
    BuildBeamJoinsCache(const BuildBeamJoinsCache&) = delete;
    BuildBeamJoinsCache& operator=(const BuildBeamJoinsCache&) = delete;
};
