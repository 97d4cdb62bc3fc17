#include "Wallix/CopiedWalls.h"

#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Transactions/CallLater.h"
#include "Wallix/VWall.h"

#include <algorithm>

namespace {

bool standsInAnother(const VWall& wall) {
    const GCurve* curve = wall.getCurve();
    kvo::Set<ElementId> near;
    if (curve)
        DocumentJoinHandler::get(wall.getDocument())->findNear(DocumentJoinHandler::getPlace(wall), &near);
    return std::ranges::any_of(near, [&](ElementId id) {
        const auto* other = wall.getDocument()->getElementAs<VWall>(id);
        return other && other != &wall && other->getCurve() && other->getBaseLevelId() == wall.getBaseLevelId() &&
               vecAlmostEqual(other->getCurve()->getPoint(0.5), curve->getPoint(0.5)) &&
               vecAlmostEqual(other->getCurve()->getEnd(0), curve->getEnd(0));
    });
}

Err joinTouchingElements(const VWall* wall) {
    return standsInAnother(*wall) ? Err_Success : autoJoin(wall->getDocument(), false, {wall->getId()});
}

bool isJoined(const VWall& wall, int end) { return wall.getCurveDriver()->isJoinedAtEnd(end); }

// New copies are already joined to walls copied with them. There may be other walls at the new position, for instance
// on another storey. A recreated copy is only joined to new neighbours if its original has been.
void joinLikeOriginal(const Element* before, const Element& original, Element* copy) {
    const auto *former = asKindOf<VWall>(before), *wall = asKindOf<VWall>(&original), *other = asKindOf<VWall>(copy);
    if (!wall || !other || other->isHostPanel_())
        return;
    for (const int end : {0, 1})
        if (isJoined(*wall, end) && (!former || !(isJoined(*former, end) || isJoined(*other, end))))
            return callBeforeNextCall<joinTouchingElements>(*other);
}
const RegisterCopyRepair kJoinLikeOriginal(nullptr, nullptr, nullptr, RegisterCopyRepair::For::AllCopies,
                                           joinLikeOriginal);

}  // namespace

void joinMovedCopy(const VWall& wall) {
    const bool isPlaced = FreePlacementScope::isOpen();  // positioned by a row or group
    if (!isPlaced && wall.getDocument() && !(isJoined(wall, 0) && isJoined(wall, 1)) && standsInAnother(wall))
        callBeforeNextCall<joinTouchingElements>(wall);
}
