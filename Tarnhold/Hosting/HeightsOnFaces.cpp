// Checks instances on the sides of columns and walls when the column or wall changes height or moves away.
#define A_SOURCE "Elem\\FamInstHelpers\\CheckPositionWRTHostStep"
#include "Hosting/CarryingFaces.h"
#include "Hosting/HostCheckSteps.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/Err.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>

namespace {

struct Heights {
    double low, high;
    bool isWithin(const Heights& other) const {
        return low > other.low - kVecTolerance && high < other.high + kVecTolerance;
    }
};

Heights getHeights(const FamilyInstance& instance, const FamilySymbol& type) {
    Outline span = type.getOutline();
    span.transform(instance.getTrf());
    return {span.getMin().z, span.getMax().z};
}
Heights getHeights(const FamilyInstance& instance) { return getHeights(instance, *instance.getComputedSymbol()); }

// How far this change has raised the base and the top.
struct Rise {
    double foot = 0.0, top = 0.0;
    bool isOfWhole() const { return std::fabs(foot) > kVecTolerance && std::fabs(top - foot) <= kVecTolerance; }
};

Rise getRise(const FormerElements& all, const FamilyInstance& column) {
    const auto* former = findFormer<FamilyInstance>(all, *column.getDocument(), column.getId());
    if (!former || !isColumn(&column) || !column.getComputedSymbol())
        return {};
    const auto* type = findFormer<FamilySymbol>(all, *column.getDocument(), former->getComputedSymbolId());
    if (!type)  // slaves come and go
        return {};
    const Heights before = getHeights(*former, *type), now = getHeights(column);
    return {now.low - before.low, now.high - before.high};
}

// The distance of the instance from the face of its wall; 0 if it isn't on a wall.
double getDistanceFromWall(const FamilyInstance& instance, const XYZ& place, const SketchPlane* plane) {
    return isOnPlane(instance) && plane && asKindOf<VWall>(plane->getRefElem_())
               ? vecDot(place - plane->getOrigin(), plane->getZVector())
               : 0.0;
}

// Warns about signs that were moved off their wall, which is never intended. Lamps may hang below their ceiling.
void warnAboutInstancesOffTheirWall(ADocument* doc) {
    constexpr double kNear = 0.02;
    const FormerElements all = doc->getTransactions().getFirstStates();  // including signs that were just drawn
    for (const auto& [id, before] : all) {
        const auto *instance = doc->getElementAs<FamilyInstance>(id), *was = asKindOf<const FamilyInstance>(before);
        const SketchPlane* plane = instance && was ? getWorkPlane(*instance) : nullptr;
        if (!plane || instance->isInAFamily() || instance->getSuperInstanceId().isValid())
            continue;
        const XYZ place = getPlaceOnPlane(*instance),
                  placeBefore = was->getTrf().mapPoint(instance->getTrf().invert().mapPoint(place));
        const auto* planeBefore = findFormer<SketchPlane>(all, *doc, plane->getId());
        if (std::fabs(getDistanceFromWall(*instance, place, plane)) > kNear &&
            std::fabs(getDistanceFromWall(*instance, placeBefore, planeBefore ? planeBefore : plane)) < kVecTolerance &&
            !isBesideFace(*instance))
            doc->postFailure(makeOutsideMessage(*instance));
    }
}
const RegisterSettledCheck kWarnAboutInstancesOffTheirWall(warnAboutInstancesOffTheirWall,
                                                           RegisterSettledCheck::Changes::Nothing,
                                                           RegisterSettledCheck::Turn::Last);

}  // namespace

bool isBeyondColumnHeight(const FamilyInstance& instance, const FamilyInstance& column) {
    const auto isEmpty = [](const FamilyInstance& each) {
        return !each.getComputedSymbol() || each.getComputedSymbol()->getOutline().isEmpty();
    };
    if (isEmpty(instance) || isEmpty(column))
        return false;
    const Heights own = getHeights(instance), theirs = getHeights(column);
    const Rise rise = getRise(CommitRounds::getFormerElements(*column.getDocument()), column);
    if (own.isWithin(theirs) || (rise.isOfWhole() && !instance.isElementGroupMember()))
        return false;  // it is still there, or will follow
    if (own.high < theirs.low - kVecTolerance || own.low > theirs.high + kVecTolerance)
        return true;
    return own.isWithin({theirs.low - std::max(rise.foot, 0.0), theirs.high - std::min(rise.top, 0.0)});
}
