/*
 * Rolls a move, a turn or a mirroring in plan and carries it out on elements or on copies of them.
 * getTransform gives the motion as a transform and apply makes the matching call on the document,
 * both from the same point, angle and frame, so they have to agree.
 */
#include "Motion.h"

#include "Formex/Plane.h"
#include "Pictal/GLine.h"
#include "Site.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/MoveHelper.h"

#include <cmath>
#include <numbers>

namespace {

XYZ directionAt(double angle) { return {std::cos(angle), std::sin(angle), 0}; }

}  // namespace

Motion Motion::roll(Dice* dice, double reach) {
    constexpr double kDegree = std::numbers::pi / 180;
    constexpr double kAngles[] = {90, 180, 270, 30, 45, 217};
    Motion motion;
    motion.kind = static_cast<Kind>(dice->roll(3));
    // The fractions keep both coordinates off zero, so that no move is empty: a roll of 20 gives x
    // = -0.5 at a reach of 20.
    motion.point = reach / 20 * XYZ(dice->roll(40) - 20.5, dice->roll(40) - 20.25, 0);
    motion.angle = dice->pick(kAngles) * kDegree;
    return motion;
}

std::string Motion::getName() const {
    const int degrees = static_cast<int>(std::lround(angle * 180 / std::numbers::pi));
    return kind == Moved    ? AString::format("moved by (%g %g)", point.x, point.y).c_str()
           : kind == Turned ? AString::format("turned by %d° about (%g %g)", degrees, point.x, point.y).c_str()
                            : AString::format("mirrored at (%g %g), normal at %d°", point.x, point.y, degrees).c_str();
}

Motion Motion::within(const Trf& face) const {
    Motion motion = *this;
    motion.frame = face;
    return motion;
}

Trf Motion::getTransform() const {
    Trf trf = Trf::translation(point);
    if (kind == Turned)
        trf.setToRotationAtPoint(point, {0, 0, 1}, angle);
    else if (kind == Mirrored)
        trf.setMirrorTrf(point, directionAt(angle));
    // Read from the right: into the frame, the motion there, and back out.
    return frame * trf * frame.invert();
}

Err Motion::apply(ADocument* doc, const std::vector<ElementId>& ids) const {
    const kvo::Set<ElementId> all(ids.begin(), ids.end());
    const XYZ at = frame.mapPoint(point);
    // A mirrored frame reverses the sense of a turn about its mapped Z axis, so 90° become -90°.
    // Without this, apply would differ from getTransform.
    const double turn = frame.det() < 0 ? -angle : angle;
    return kind == Moved    ? transformElements(doc, all, getTransform())
           : kind == Turned ? rotateElements(doc, all, GLine(at, at + frame.getZ()), turn)
                            : mirrorElements(doc, all, Plane(frame.mapVector(directionAt(angle)), at));
}

std::vector<ElementId> Motion::applyToCopies(ADocument* doc, const std::vector<ElementId>& ids) const {
    kvo::Map<ElementId, ElementId> map;
    std::vector<ElementId> copies;
    // An Err counts as true if something failed.
    if (copyElementsInPlace(doc, nullptr, Arr<ElementId>(ids.begin(), ids.end()), &map))
        return {};
    for (const ElementId id : ids)
        copies.push_back(map[id]);
    return apply(doc, copies) ? std::vector<ElementId>() : copies;
}
