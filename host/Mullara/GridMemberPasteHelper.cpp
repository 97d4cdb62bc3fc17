/*
 * Looks up the host of a grid line, or of a wall that fills a cell, and allows the copy only if
 * that host is picked too.
 */
#include "Mullara/GridMemberPasteHelper.h"

#include "Mullara/CurtainGridLine.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Helpers/PickPredicate.h"
#include "Wallix/VWall.h"

bool GridMemberPasteHelper::canCopyInternal(const PickPredicate& picked, ResourceId* message,
                                            const ElementCuttingOptions&, CanCopyArgs*) const {
    ElementId hostId;
    if (const auto* line = asKindOf<CurtainGridLine>(getElement()))
        hostId = line->getHostId();
    else if (const auto* wall = asKindOf<VWall>(getElement()))
        wall->isHostPanel_(true, &hostId);
    // Other elements, such as ordinary walls, leave the id invalid and can be copied freely.
    if (!hostId.isValid() || picked(hostId))
        return true;
    *message = ResourceId("IDS_CANT_COPY_MULLIONS", 190);
    return false;
}
