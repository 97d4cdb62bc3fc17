/*
 * Keeps freely placed furniture assigned to the floor or other ground that it stands on.
 * moveToStoreyLevel serves callers that choose a new level, while findOtherFloors runs as a
 * registered check on changed elements and compares them with their former states. Both ask
 * findGroundAt for the nearest ground on a vertical line, then store it as the free host, adjust
 * the height where needed and touch the transform. changeStorey overwrites the level, so whatever
 * depends on the old level has to be read before it is called.
 */
#include "Placement/GroundBelow.h"

#include "Hosting/HostRay.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/CarriedElements.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Project/RefIterTest.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/SlabIndex.h"

#include <cmath>

// The line runs up as well as down, so ground above the point counts too. Ground exactly 3.0 away
// is already out of reach.
ElementId findGroundAt(const FamilyInstance& instance, const XYZ& point, ElementId former,
                       const RefIterTest& mayRefer) {
    const ADocument* doc = instance.getDocument();
    constexpr double kReach = 3.0;
    ElementId nearest;
    double distance = kReach;
    const auto look = [&](const Element* ground) {
        Outline box;
        XYZ hit, normal;
        const bool isBeside = ground && ground->getBBox(&box) &&  // a site's ground may have no bounding box
                              (point.x < box.getMin().x || point.x > box.getMax().x || point.y < box.getMin().y ||
                               point.y > box.getMax().y);
        if (!ground || isBeside || ground->isPlaceholder() || !mayRefer.testId(doc, ground->getId()) ||
            !elemsCoexist(&instance, ground) ||
            !intersectHostWithRay(ground, GLine::unbounded(point, {0, 0, 1}), &hit, &normal) ||
            std::fabs(hit.z - point.z) >= distance)
            return;
        nearest = ground->getId();
        // With the point at z = 10 and a first hit at 9.5, the limit becomes 0.5 less the
        // tolerance: ground at 10.5 is refused, ground at 9.8 still wins.
        distance = std::fabs(hit.z - point.z) - kVecTolerance;  // the first one wins if others are equally near
    };
    const Element* ofKind = doc->getElement(former);
    // Has to come before the loops, because a tie goes to the ground examined first.
    look(ofKind);
    if (!ofKind || asKindOf<SketchedHost>(ofKind)) {
        // Floors are searched if there is no former element. Classes must match exactly, so a
        // derived class is another kind.
        const ARuntimeClass* kind = ofKind ? ofKind->getRuntimeClass() : Floor::s_GetARunTimeClass();
        for (const SketchedHost* slab : findSlabsAt(doc, point))
            if (slab->getRuntimeClass() == kind)
                look(slab);
    } else {
        for (const ElementId id : doc->getElementTable().getIds(ofKind->getRuntimeClass()))
            look(doc->getElement(id));
    }
    return nearest;
}

// ---- Another level -------------------------------------------------------------------------------------------------

void changeStorey(FamilyInstance* instance, ElementId former, ElementId levelId) {
    instance->setAssocLevelId(levelId);
    // Guests scheduled on some other level keep it. `former` is a copy, so it still names the old
    // level after the line above has replaced it.
    for (Element* carried :
         findAttachedElements(instance->getDocument(), {instance->getId()}, MembersOfGroups::GoAlong))
        if (auto* guest = asKindOf<FamilyInstance>(carried); guest && guest->getScheduleOnlyLevelId() == former)
            guest->setScheduleOnlyLevelId(levelId, true);
}

void moveToStoreyLevel(FamilyInstance* instance, ElementId levelId) {
    const ADocument* doc = instance->getDocument();
    const ElementId former = instance->isWorkPlaneBasedInst() ? ElementId() : instance->getFreeFamilyHostId();
    const Element* ground = doc->getElement(former);
    const auto* level = doc->getElementAs<Level>(levelId);
    // The rise is measured from the ground's level, and from the instance's own only if the ground
    // has none. Read before changeStorey, which replaces the latter.
    const auto* below = ground ? doc->getElementAs<Level>(ground->getAssocLevelId()) : nullptr;
    if (!below)
        below = instance->getAssocLevel();
    changeStorey(instance, instance->getAssocLevelId(), levelId);
    if (!ground || !level || !below)
        return;
    XYZ place;
    instance->getInstanceOrigin(&place);
    // Shifts the search to the new storey: with the origin 2 above a level at 0 and the new level
    // at 10, it starts at 2 + 10 - 2 = 10.
    const double height = instance->getHeightAboveLevel(), rise = level->getElevation() - below->getElevation();
    const ElementId found =
        findGroundAt(*instance, place + XYZ(0, 0, rise - height), former, OneWayRefIterTest(instance));
    if (found == former)
        return;
    instance->setFreeFamilyHostId(found);
    // Without a host, the height has to count from the level, not from the floor: an origin at z =
    // 0.5 over a level at 0 gives 0.5, even if the furniture stood directly on a raised floor.
    if (!found.isValid())
        instance->setHeightAboveLevel(place.z - below->getElevation());
    instance->markAtomTouched(AtomType::InstanceTransform);
}

// ---- A different floor after a move --------------------------------------------------------------------------------

namespace {

// Furniture that returns from a level without a floor is placed on its floor again.
bool hasOtherLevel(const FamilyInstance& instance, const FamilyInstance* last) {
    return last && last->getAssocLevelId() != instance.getAssocLevelId() && mayHaveFreeHost(&instance) &&
           !hasLevelRefs(&instance, true);
}

double getRawHeight(const FamilyInstance& instance) {
    XYZ origin;
    instance.getInstanceOrigin(&origin, true);
    return origin.z;
}

// Furniture that was moved or copied to the surface of another floor is assigned to it. If it was only moved
// horizontally, off its own floor, it keeps its height above the new one. A floor drawn after the move isn't
// considered.
void findOtherFloors(ADocument* doc) {
    const FormerElements formerStates = CommitRounds::getFormerElements(*doc);
    for (const auto& [id, before] : formerStates) {
        auto* instance = doc->getElementAs<FamilyInstance>(id);
        if (!instance || instance->isWorkPlaneBasedInst() || instance->isInAFamily() ||
            instance->getSuperInstanceId().isValid())
            continue;
        const auto* last = asKindOf<const FamilyInstance>(before);
        const ElementId former = instance->getFreeFamilyHostId();
        const auto* floor = doc->getElementAs<Floor>(former);
        const XYZ foot = instance->getTrf().getOrigin();
        // Without a floor, only furniture that has no host and has changed its level goes on; a
        // host of another kind ends the search here. An unchanged origin means that there was no
        // move.
        if ((!floor && (former.isValid() || !hasOtherLevel(*instance, last))) ||
            (last && vecAlmostEqual(last->getTrf().getOrigin(), foot)))
            continue;
        const double height = instance->getHeightAboveLevel();
        XYZ top, normal;
        const bool isOff = floor && !intersectHostWithRay(floor, GLine::unbounded(foot, {0, 0, 1}), &top, &normal,
                                                          nullptr, nullptr, true);
        if (floor && !isOff && std::fabs(height) < kVecTolerance)
            continue;
        // A copy made in this transaction has no previous position: it was placed on its floor.
        const double rise = last ? getRawHeight(*instance) - getRawHeight(*last) : height;
        // A lamp that slides off its floor at height 2 has a rise of 0, so it may be reassigned
        // and keeps the 2.
        const bool movedSideways = isOff && std::fabs(rise) < kVecTolerance;
        const ElementId ground = findGroundAt(*instance, foot, former, OneWayRefIterTest(instance));
        top = foot;
        const bool isDrawnLater = last && !findFormer(formerStates, *doc, ground);
        // findGroundAt accepts gaps of almost 3.0, but furniture that wasn't just moved sideways
        // must touch the surface. With the foot at 10 and the surface at 9.5, only a sideways move
        // goes on.
        if (ground == former || isDrawnLater || getHostElevationAtPoint(instance, ground, false, &top, nullptr) ||
            (!movedSideways && std::fabs(top.z - foot.z) > kVecTolerance))
            continue;
        instance->setFreeFamilyHostId(ground);
        if (!movedSideways)
            instance->setHeightAboveLevel(0.0);
        if (const ElementId storey = doc->getElement(ground)->getAssocLevelId(); storey.isValid())  // ramps have none
            changeStorey(instance, instance->getAssocLevelId(), storey);
        instance->markAtomTouched(AtomType::InstanceTransform);
    }
}
const RegisterSettledCheck kFindOtherFloors(findOtherFloors, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
