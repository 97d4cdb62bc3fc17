#include "Wallix/CopiedWalls.h"

#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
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

Err joinWhatItMeets(const VWall* wall) {
    return standsInAnother(*wall) ? Err_Success : autoJoin(wall->getDocument(), false, {wall->getId()});
}

// Those that were copied with it are joined already. Others may stand there, or reach there from another storey.
void joinLikeOriginal(const Element*, const Element& original, Element* copy) {
    const auto *wall = asKindOf<VWall>(&original), *other = asKindOf<VWall>(copy);
    if (wall && other && !other->isHostPanel_() &&
        (wall->getCurveDriver()->isJoinedAtEnd(0) || wall->getCurveDriver()->isJoinedAtEnd(1)))
        callLater<joinWhatItMeets>(*other);
}
const RegisterCopyRepair kJoinLikeOriginal(nullptr, nullptr, nullptr, RegisterCopyRepair::For::AllCopies,
                                           joinLikeOriginal);

}  // namespace

void joinWhenOffOriginal(const VWall& wall) {
    const CurveDriver& driver = *wall.getCurveDriver();
    if (wall.getDocument() && !(driver.isJoinedAtEnd(0) && driver.isJoinedAtEnd(1)) && standsInAnother(wall))
        callLater<joinWhatItMeets>(wall);
}
