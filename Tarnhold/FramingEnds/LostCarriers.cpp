// If the post under a beam or joist is deleted or moved and the member can't follow, it stays where it is and is joined
// to whatever else is there, such as the girder on that post.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"

#include <algorithm>

namespace {

// If the post hasn't changed, the end was detached on purpose and stays free.
bool hasLostCarrier(const FamilyInstance& member, const FamilyInstance& before, int end, const FormerElements& former) {
    const FamInstCurveDriver &driver = *member.getFamInstCurveDriver(), &driverBefore = *before.getFamInstCurveDriver();
    return !driver.hasCarrier(end) && !driver.isJoinedAtControl(end) &&
           std::ranges::any_of(FamInstCurveDriver::getCarrierSlots(end), [&](int slot) {
               return driverBefore.getStructRef(slot).isValid() && former.count(driverBefore.getStructRef(slot));
           });
}

void rejoinUnsupportedMembers(ADocument* doc) {
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    Arr<ElementId> left;
    for (const auto& [id, element] : former) {
        const auto *before = asKindOf<FamilyInstance>(element), *member = doc->getElementAs<FamilyInstance>(id);
        if (before && member && before->getFamInstCurveDriver() && member->getFamInstCurveDriver() &&
            (hasLostCarrier(*member, *before, 0, former) || hasLostCarrier(*member, *before, 1, former)))
            left.push_back(id);
    }
    if (!left.empty())
        autoJoinLater(doc, left);
}
const RegisterSettledCheck kJoin(rejoinUnsupportedMembers, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
