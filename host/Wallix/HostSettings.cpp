// Settings of individual walls, floors, ceilings and roofs that copies take over from their originals.
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

namespace {

bool takeOverType(const RegisterSettings::Comparison& comparison, Element* target) {
    const ElementId own = comparison.own.getTypeId();
    if (!asKindOf<const HostObj>(&comparison.own) || own == comparison.twinOf(comparison.original.getTypeId()))
        return false;
    if (target)
        target->changeTypeIdInternal(own, nullptr, false);
    return true;
}
const RegisterSettings kType(takeOverType);

bool takeOverWall(const RegisterSettings::Comparison& comparison, Element* target) {
    const auto *original = asKindOf<const VWall>(&comparison.original), *own = asKindOf<const VWall>(&comparison.own);
    if (!original || !own)
        return false;
    const bool isAsHigh = own->getHeight() == original->getHeight(),
               isTurnedAlike = own->isFlipped_() == original->isFlipped_();
    if (auto* wall = asKindOf<VWall>(target)) {
        if (!isAsHigh)
            wall->setHeight(own->getHeight());
        if (!isTurnedAlike && wall->isFlipped_() != own->isFlipped_())
            wall->flip_(wall->getDocument());
    }
    return !isAsHigh || !isTurnedAlike;
}
const RegisterSettings kWall(takeOverWall);

const SketchPlane* getPlane(const SketchedHost& host) {
    return host.getSketch() ? host.getSketch()->getSketchPlane() : nullptr;
}
bool isSloping(const SketchedHost& host) {
    const SketchPlane* plane = getPlane(host);
    return plane && !vecsAreParallel(plane->getZVector(), {0.0, 0.0, 1.0});
}
bool slopeAlike(const SketchedHost& one, const SketchedHost& other) {
    const SketchPlane *plane = getPlane(one), *otherPlane = getPlane(other);
    return plane && otherPlane && vecsAreParallel(plane->getZVector(), otherPlane->getZVector());
}

// The height before the current change.
double getFormerHeight(const FormerElements& former, const SketchedHost& host) {
    const Element* const* before = kvo::find(former, host.getId());
    double height = 0.0;
    (before && *before ? static_cast<const SketchedHost&>(**before) : host).getHeightAboveLevel(&height);
    return height;
}

// Moving a sloping host sideways changes its height.
double getRiseOnSlope(const SketchedHost& host) {
    return isSloping(host) ? host.getSketch()->getMotionInPlane().getOrigin().z : 0.0;
}

bool takeOverHeight(const RegisterSettings::Comparison& comparison, Element* target) {
    const auto *original = asKindOf<const SketchedHost>(&comparison.original),
               *own = asKindOf<const SketchedHost>(&comparison.own);
    double due = 0.0, height = 0.0;
    if (!original || !own || !original->getHeightAboveLevel(&due) || !own->getHeightAboveLevel(&height) ||
        almostEqual(height, isSloping(*own) ? due : due + comparison.rise))
        return false;
    auto* host = asKindOf<SketchedHost>(target);
    if (isSloping(*own)) {
        const FormerElements former = CommitRounds::getFormerElements(*own->getDocument());
        const Element* const* before = kvo::find(former, own->getId());
        const bool isNew = before && !*before;  // it may have been moved differently along its slope
        if (!target && isNew && almostEqual(due + getRiseOnSlope(*original), height + getRiseOnSlope(*own)))
            return false;
        // Copies also move sideways, and keep their height difference from the original. In a ring, they slope in
        // different directions: a copy that is recreated with its group gets the height of the first one, even if its
        // own was changed.
        const auto* first = host ? host->getDocument()->getElementAs<SketchedHost>(original->getId()) : nullptr;
        const double difference =
            isNew ? height - due : getFormerHeight(former, *own) - getFormerHeight(former, *original);
        if (double now = 0.0; first && first->getHeightAboveLevel(&now))
            height = isNew && !slopeAlike(*first, *host) ? now : now + difference;
    }
    if (host && host->getAssocLevelId() == own->getAssocLevelId())
        host->setHeightAboveLevel(height);
    return true;
}
const RegisterSettings kHeight(takeOverHeight);

}  // namespace
