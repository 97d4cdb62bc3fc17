// Joins copied beams and columns to whatever they meet, like their originals.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CopiedJoins.h"
#include "Kernova/Curves/StructuralJoins.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"

namespace {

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
        joinCopyLater(*copy);
}
const RegisterCopyRepair kJoinLikeOriginal(nullptr, nullptr, nullptr, nullptr, joinLikeOriginal);

}  // namespace

void joinMovedCopy(const FamilyInstance& column) {
    if (isStructuralMember(column))
        joinCopyWhenMoved(column);
}
