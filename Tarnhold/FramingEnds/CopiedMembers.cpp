// Joins copied beams and columns to whatever they meet, like their originals. Joins among the copies have been copied
// already.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Curves/StructuralJoins.h"
#include "Ostrel/Outline.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CallLater.h"

#include <algorithm>

namespace {

bool standsInAnother(const FamilyInstance& member) {
    const ADocument* doc = member.getDocument();
    const Outline place = DocumentJoinHandler::getPlace(member);
    kvo::Set<ElementId> near;
    DocumentJoinHandler::get(member.getDocument())->findNear(place, &near);
    return std::ranges::any_of(near, [&](ElementId id) {
        const auto* other = doc->getElementAs<FamilyInstance>(id);
        return other && other != &member && other->getCategoryId() == member.getCategoryId() &&
               other->getTrf().isEqual(member.getTrf()) &&
               almostEqual(DocumentJoinHandler::getPlace(*other).getMin().z,
                           place.getMin().z);  // columns are placed on levels
    });
}

Err joinTouchingElements(const FamilyInstance* member) {
    return standsInAnother(*member) ? Err_Success : autoJoin(member->getDocument(), false, {member->getId()});
}

bool isJoined(const FamilyInstance& member) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    for (const int end : {0, 1})
        if (driver && (driver->isJoinedAtEnd(end) || driver->hasCarrier(end)))
            return true;
    Arr<EndInfo> carried;
    FamInstCurveDriver::getStructJoinChildren(member.getDocument(), &member, carried);
    return !carried.empty();
}

void joinLikeOriginal(const Element* before, const Element& original, Element* copy) {
    const auto* member = asKindOf<const FamilyInstance>(&original);
    if (!before && member && isStructuralMember(*member) && !member->isInAFamily() && !member->isTrussMember() &&
        isJoined(*member))
        callBeforeNextCall<joinTouchingElements>(*copy);
}
const RegisterCopyRepair kJoinLikeOriginal(nullptr, nullptr, nullptr, RegisterCopyRepair::For::NewCopies,
                                           joinLikeOriginal);

}  // namespace

void joinMovedCopy(const FamilyInstance& column) {
    if (isStructuralMember(column) && standsInAnother(column))
        callBeforeNextCall<joinTouchingElements>(column);
}
