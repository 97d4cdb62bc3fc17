/*
 * Runs the placement routine of `DBPlaceAnInstanceHelper` without any view, then compares the
 * point that was asked for with the point that resulted. The helper carries the instance, its
 * level and the source host, and reports the resulting point through `placed`. If the first insert
 * belongs to an element group, that comparison decides whether its position check is suspended.
 */
#include "Placement/InsertableInstCreator.h"

#include "Gathra/DLLAccess_Gathra.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Views/Controls.h"
#include "Placement/PlaceAnInstanceHelper.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"

// Normally, group members must have the same position in all groups of the type. An instance that was kept in its place
// may differ until the next regeneration.
static void allowToDiffer(const DBPlaceAnInstanceHelper& helper, const XYZ& wanted, const XYZ& placed) {
    ADocument* doc = helper.getADoc();
    const Arr<ElementId>& ids = helper.getInsertIds();
    const Element* instance = ids.empty() ? nullptr : doc->getElement(ids[0]);
    const DLLAccess_Gathra& groups = DLLAccess_Gathra::getInstance();
    ElementId groupId;
    // Only x and y are compared, so an instance that has changed its height alone still counts as
    // kept in its place.
    if (instance && instance->isElementGroupMember(false, &groupId, nullptr) && !groups.isPlacementKept(doc, groupId) &&
        almostEqual(placed.x, wanted.x) && almostEqual(placed.y, wanted.y))
        SuspendAtomVerification::untilNextRegeneration(doc, instance->getId());
}

Err InsertableInstCreator::placeAnInstance(const double* point, ADocument* doc, ElementId levelId,
                                           FamilyInstance* instance, ElementId sourceHostId, bool useDefaultElevation,
                                           FindNewHostArgs* args, const double* viewDirection) {
    DBPlaceAnInstanceHelper helper(doc, nullptr, nullptr, levelId, instance, sourceHostId, useDefaultElevation, args);
    // Without a view direction, the third basis vector is used.
    const XYZ wanted(point), direction = viewDirection ? XYZ(viewDirection) : vecGetBasis(2);
    PlaceAnInstanceHelper::HostHolder host;
    Owner<TempDimDataCache> dimensions;
    XYZ placed;
    bool isHosted = false;
    const Err err = helper.placeAnInstanceInternal(wanted, direction, &host, &dimensions, &placed, &isHosted);
    // This needs `placed`, which the placement fills in, so it can't come earlier.
    allowToDiffer(helper, wanted, placed);
    return err;
}
