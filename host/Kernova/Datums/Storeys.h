// Elements of a storey move up and down with its level, are deleted with it and show it in schedules. Their level is
// the one on which they were drawn (`Element::getAssocLevelId`) or one found automatically (`LevelTie.h`). Components
// in a host follow the host instead.
//
// Elements repeated higher up, by a group or an array, belong to the levels there.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Helpers/MoveHelper.h"

class Level;
class Sketch;
class SketchPlane;

// -1 if the element belongs to no storey.
ElementId getStoreyId(const Element& element);

// The levels from which the element's height is measured: that of the plane in which it was drawn, its own, and those
// of its ends and of the members that it places. Some may be -1.
Arr<ElementId> listLevels(const Element& element);
ElementId getBaseLevelId(const Element& element);  // the first of them

// What a part of an in-place component was drawn in, such as a level or a face of a wall, or the level that it was
// placed on. -1 if it is neither a plane nor a component.
ElementId getGroundOfPart(const Element* part);

// If the level is being moved as well, it already lifts the element, so only the horizontal part remains.
Trf withoutRiseOfLevel(const Element& element, const MovePickPredicate& moved, const Trf& trf);

// Planes that were created for the sketch, and that move and are deleted with it. The sketch may currently be in
// another plane.
Arr<SketchPlane*> getOwnPlanes(const Sketch& sketch);
// Puts the sketch on its own plane on the level. Returns false if the frame isn't at the height of the level.
bool putSketchOnLevel(Sketch* sketch, const Level& level, const Trf& frame);

// For elements that depend on nothing but their level.
class StoreyMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override = 0;  // applies the transform as given
    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override;

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override;
};

// Maps the levels of originals to those of their twins. Originals may have changed levels since; `former` contains them
// as they were when their twins matched.
using LevelPartners = kvo::Map<ElementId, ElementId>;
LevelPartners findLevelPartners(const ADocument& doc, const kvo::Map<ElementId, ElementId>& twins,
                                const kvo::Map<ElementId, const Element*>& former);

// The levels that correspond to those around `level` if its storey is repeated higher up by `rise`: levels at exactly
// the right height or, if storeys differ in height, the nearest ones. Empty if no level corresponds to `level` itself,
// which may be -1, and for elements that stay on their storey.
LevelPartners findStoreyAbove(const ADocument& doc, ElementId level, double rise);

// The height difference between two levels; 0 if either id isn't a level.
double getRise(const ADocument& doc, ElementId from, ElementId to);
// The height difference between levels and their partners on another storey; 0 if there are none.
double getRise(const ADocument& doc, const LevelPartners& partners);

struct StoreyTransform {
    Trf trf;  // for elements whose level has no partner
    LevelPartners partners{};
    double aboveLevels = 0.0;  // added to the rise from a level to its partner
    // Elements that stay in place but carry others.
    kvo::Set<ElementId> unchanged{};
    kvo::Map<ElementId, double> rises{};  // of single elements, whatever their level
};
// Like transformTwins, but for other storeys. Elements that refer to a level are assigned to its partner, if there is
// one, and keep their offset from it; for elements between two levels, this applies to both ends. Fails with a message
// if new walls have no level there, because they can't be placed above theirs.
Err transformToStorey(ADocument* doc, const kvo::Set<ElementId>& ids, StoreyTransform way,
                      const kvo::Set<ElementId>& allMoved);

// What an element rests on, such as the wall below a beam. If several rest on each other, the lowest one counts.
struct CarrierBelow {
    ElementId id;
    double above = 0.0;  // how much higher the element is
};
using CarriedElements = kvo::Map<ElementId, CarrierBelow>;
CarriedElements findCarriedElements(const ADocument& doc, const kvo::Set<ElementId>& ids);

// Elements may have been copied to levels that are further apart. Moves those that are carried to the same height above
// the copies of their carriers. `originals` is by copy.
Err riseWithCarriers(ADocument* doc, const CarriedElements& carried, const kvo::Map<ElementId, ElementId>& originals);
