#include "Placement/GroundBelow.h"

#include "Hosting/HostRay.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Project/RefIterTest.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/SlabIndex.h"

#include <cmath>

ElementId findGroundAt(const FamilyInstance& instance, const XYZ& point, ElementId former,
                       const RefIterTest& mayRefer) {
    const ADocument* doc = instance.getDocument();
    constexpr double kReach = 3.0;
    ElementId nearest;
    double distance = kReach;
    const auto look = [&](const Element* ground) {
        Outline box;
        XYZ hit, normal;
        if (!ground || !ground->getBBox(&box) || point.x < box.getMin().x || point.x > box.getMax().x ||
            point.y < box.getMin().y || point.y > box.getMax().y || ground->isPlaceholder() ||
            !mayRefer.testId(doc, ground->getId()) || !elemsCoexist(&instance, ground) ||
            !intersectHostWithRay(ground, GLine::unbounded(point, {0, 0, 1}), &hit, &normal) ||
            std::fabs(hit.z - point.z) >= distance)
            return;
        nearest = ground->getId();
        distance = std::fabs(hit.z - point.z) - kVecTolerance;  // the first of those that are as near
    };
    const Element* ofKind = doc->getElement(former);
    look(ofKind);
    if (asKindOf<SketchedHost>(ofKind)) {
        for (const SketchedHost* slab : findSlabsAt(doc, point))
            if (slab->getRuntimeClass() == ofKind->getRuntimeClass())
                look(slab);
    } else if (ofKind) {
        for (const ElementId id : doc->getElementTable().getIds(ofKind->getRuntimeClass()))
            look(doc->getElement(id));
    }
    return nearest;
}

// ---- Another floor below its feet ----------------------------------------------------------------------------------

namespace {

// What was moved up or down, or copied there, until it stood on another floor, belongs to that.
void findOtherFloors(ADocument* doc) {
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc)) {
        auto* instance = doc->getElementAs<FamilyInstance>(id);
        const ElementId former = instance && !instance->isWorkPlaneBasedInst() && !instance->isInAFamily()
                                     ? instance->getFreeFamilyHostId()
                                     : ElementId();
        if (!doc->getElementAs<Floor>(former) || instance->getSuperInstanceId().isValid() ||
            std::fabs(instance->getHeightAboveLevel()) < kVecTolerance)
            continue;
        const auto* last = asKindOf<const FamilyInstance>(before);
        const XYZ foot = instance->getTrf().getOrigin();
        if (last && std::fabs(last->getTrf().getOrigin().z - foot.z) < kVecTolerance)
            continue;
        const ElementId ground = findGroundAt(*instance, foot, former, OneWayRefIterTest(instance));
        XYZ top = foot;
        if (ground == former || getHostElevationAtPoint(instance, ground, false, &top, nullptr) ||
            std::fabs(top.z - foot.z) > kVecTolerance)
            continue;
        instance->setFreeFamilyHostId(ground);
        instance->setHeightAboveLevel(0.0);
        instance->setAssocLevelId(doc->getElement(ground)->getAssocLevelId());
        instance->markAtomTouched(AtomType::InstanceTransform);
    }
}
const RegisterSettledCheck kFindOtherFloors(findOtherFloors, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
