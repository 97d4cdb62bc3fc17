// What is set on single walls, floors, ceilings and roofs.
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

bool isSloping(const SketchedHost& host) {
    const SketchPlane* plane = host.getSketch() ? host.getSketch()->getSketchPlane() : nullptr;
    return plane && !vecsAreParallel(plane->getZVector(), {0.0, 0.0, 1.0});
}

// Before the change that is going on.
double getFormerHeight(const FormerElements& former, const SketchedHost& host) {
    const Element* const* before = kvo::find(former, host.getId());
    double height = 0.0;
    (before && *before ? static_cast<const SketchedHost&>(**before) : host).getHeightAboveLevel(&height);
    return height;
}

// What goes aside on a slope gets higher or lower.
double getRiseOnSlope(const SketchedHost& host) {
    return isSloping(host) ? host.getSketch()->getMotionInPlane().getOrigin().z : 0.0;
}

bool takeOverHeight(const RegisterSettings::Comparison& comparison, Element* target) {
    const auto *original = asKindOf<const SketchedHost>(&comparison.original),
               *own = asKindOf<const SketchedHost>(&comparison.own);
    double due = 0.0, height = 0.0;
    if (!original || !own || !original->getHeightAboveLevel(&due) || !own->getHeightAboveLevel(&height) ||
        due == height)
        return false;
    if (!target)
        return !almostEqual(due + getRiseOnSlope(*original), height + getRiseOnSlope(*own));
    auto* host = asKindOf<SketchedHost>(target);
    const auto* first = target->getDocument()->getElementAs<SketchedHost>(original->getId());
    // Copies on a slope go aside, too, and keep their difference.
    if (double now = 0.0; host && first && isSloping(*host) && first->getHeightAboveLevel(&now)) {
        const FormerElements former = CommitRounds::getFormerElements(*host->getDocument());
        height = now + getFormerHeight(former, *own) - getFormerHeight(former, *original);
    }
    if (host)
        host->setHeightAboveLevel(height);
    return true;
}
const RegisterSettings kHeight(takeOverHeight);

}  // namespace
