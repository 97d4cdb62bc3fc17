// Copies of adaptive instances have points of their own; see FamilyInstance::addCopyChildren. What a copy leaves behind
// it must no longer hang on.
#include "Adaptive/FlexGeomFamRef.h"
#include "Adaptive/TilePatternTileFamRef.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/GroupMembership.h"
#include "Kernova/Datums/PointElement.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"

#include <algorithm>

namespace {

// A corner that was copied alone is a point like others. One whose carrier was not copied can go anywhere.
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

// Without points of its own the copy gets new ones, where it stands.
void leaveForeignPoints(FamilyInstance* instance, const kvo::Set<ElementId>& copies) {
    Arr<ElementId> points;
    ElementId csysId, surfaceId;
    if (isTilePatternFamRef(instance->getFamilyRef(0), &surfaceId) && !copies.count(surfaceId))
        instance->getDocument()->deleteElementDeferred(instance->getId());  // its tile has a panel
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
            leaveForeignPoints(instance, copies);
        else if (auto* point = doc->getElementAs<PointElement>(id); point && point->isFlexGeomRefMember())
            freePoint(point, copies);
}

// A copy that had another type may have points that its original lacks. Nothing needs them once it is like that again.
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
