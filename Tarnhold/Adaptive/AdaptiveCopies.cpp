// Copied adaptive instances have their own points; see FamilyInstance::addCopyChildren. This file removes a copy's
// links to elements that were not copied.
#include "Adaptive/FlexGeomFamRef.h"
#include "Adaptive/TilePatternTileFamRef.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/GroupMembership.h"
#include "Kernova/Datums/PointElement.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"

#include <algorithm>

namespace {

// A corner copied without its instance becomes an ordinary point. A point copied without its host becomes free.
void freePoint(PointElement* point, const kvo::Set<ElementId>& copies) {
    const auto* membership = PointAdaptiveInstanceMembershipBase::findInElement(point);
    if (membership && !copies.count(membership->getMemberOfId()))
        point->removeCell(membership);
    Arr<ElementId> hosts;
    if (const PointElementReference* carrier = point->getPointElementReference())
        carrier->getHosts(&hosts);
    if (std::any_of(hosts.begin(), hosts.end(), [&](ElementId host) { return !copies.count(host); }))
        point->setPointElementReference(nullptr, nullptr, true);
}

// A copy without its own points gets new ones at its current position.
void removeForeignPoints(FamilyInstance* instance, const kvo::Set<ElementId>& copies) {
    Arr<ElementId> points;
    ElementId csysId, surfaceId;
    if (isTilePatternFamRef(instance->getFamilyRef(0), &surfaceId) && !copies.count(surfaceId))
        instance->getDocument()->deleteElementDeferred(instance->getId());  // its tile already has a panel
    if (!hasFlexGeomPointElems(instance, &points, &csysId))
        return;
    points.push_back(csysId);
    const auto isForeign = [&](ElementId id) {
        const auto* point = instance->getDocument()->getElementAs<PointElement>(id);
        ElementId ownerId;
        return id.isValid() && !copies.count(id) &&
               !(point && point->isFlexGeomRefMember(&ownerId) && ownerId == instance->getId());
    };
    if (std::none_of(points.begin(), points.end(), isForeign))
        return;
    instance->preTouch();
    instance->clearFamilyRefs();
}

void repairCopies(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (ElementId id : copies)
        if (auto* instance = doc->getElementAs<FamilyInstance>(id))
            removeForeignPoints(instance, copies);
        else if (auto* point = doc->getElementAs<PointElement>(id); point && point->isFlexGeomRefMember())
            freePoint(point, copies);
}

// A copy with a different type may have points that its original lacks. They are deleted when it gets the original's
// type back.
void dropOwnPoints(const Element& former, Element* copy, const kvo::Set<ElementId>&) {
    const auto* instance = asKindOf<const FamilyInstance>(&former);
    Arr<ElementId> before, now;
    if (!instance || !hasFlexGeomPointElems(instance, &before, nullptr))
        return;
    hasFlexGeomPointElems(asKindOf<const FamilyInstance>(copy), &now, nullptr);
    for (ElementId id : before)
        if (!now.contains(id))
            former.getDocument()->deleteElementDeferred(id);
}

const RegisterCopyRepair kRepair(&repairCopies, nullptr, &dropOwnPoints);

}  // namespace
