// What belongs to a storey goes up and down with its level, is deleted with it, and names it in lists. Its level is
// that on which it was drawn (`Element::getAssocLevelId`), or one that it has found by itself (`LevelTie.h`).
// Components that stand in a host go with that.
//
// What is repeated higher up, by a group or an array, stands on the levels there.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Helpers/MoveHelper.h"

class Level;
class Sketch;
class SketchPlane;

// -1 for what belongs to none.
ElementId getStoreyId(const Element& element);

// -1 also for planes on the faces of walls and the like, which name the level on which these stood at first.
ElementId getOwnLevelId(const Element& element);

// Above which it keeps its height: its own, that in which its line was drawn, or that from which this counts.
ElementId getBaseLevelId(const Element& element);

// On which a component that was drawn in place stands.
kvo::Set<ElementId> findLevelsOfContent(const Element& component);
// From which its line counts at its ends, or the lines of the members that it places.
kvo::Set<ElementId> findLevelsOfLines(const Element& element);

// A level that is moved as well takes its storey up: here that is moved in plan alone.
Trf leaveRiseToLevel(const Element& element, const MovePickPredicate& moved, const Trf& trf);

// Planes that were made for the sketch, and go and are deleted with it. It need not lie in them.
Arr<SketchPlane*> getOwnPlanes(const Sketch& sketch);
// On a plane of the level that is the sketch's own, and goes with it alone. False when the level lies elsewhere than
// the frame.
bool putSketchOnLevel(Sketch* sketch, const Level& level, const Trf& frame);

// For elements that have nothing else to go along with.
class StoreyMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override = 0;  // as told
    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override;

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override;
};

// For the levels of some elements those on which their twins stand. Originals may have gone over to others meanwhile:
// `former` has them as they were when their twins were like them.
using LevelPartners = kvo::Map<ElementId, ElementId>;
LevelPartners findLevelPartners(const ADocument& doc, const kvo::Map<ElementId, ElementId>& twins,
                                const kvo::Map<ElementId, const Element*>& former);

// From one level to another. 0 when one of them is none.
double getRise(const ADocument& doc, ElementId from, ElementId to);
// From levels to their partners on another storey. 0 when there are none.
double getRise(const ADocument& doc, const LevelPartners& partners);

struct WayToStorey {
    Trf trf;                   // of what belongs to no storey
    double rise = 0.0;         // as it was given, whatever has become of the levels since
    LevelPartners partners;    // where twins have a level, they stay on that, wherever it is by now,
    double aboveLevels = 0.0;  // and as much above it
    // What doesn't go, and carries others where they are now.
    kvo::Set<ElementId> unchanged;
};
// As transformTwins. What stands on a level, lies in it or counts from it goes over to the one that lies as much
// higher, if there is one, and keeps its height above it; so does each end of what stands between two. Refused, with a
// reason, for new walls where there is no level: they can't stand above theirs.
Err transformToStorey(ADocument* doc, const kvo::Set<ElementId>& ids, const WayToStorey& way,
                      const kvo::Set<ElementId>* allMoved = nullptr);
