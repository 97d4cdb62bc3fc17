// Joins copied beams and columns to whatever they meet, like their originals.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Curves/CopiedJoins.h"
#include "Kernova/Curves/StructuralJoins.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"

namespace {

// Looks both ways: at what the member's own ends rest on or join, then at what it carries. A beam
// with two free ends still counts as joined if another member rests on it.
bool isJoined(const FamilyInstance& member) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    for (const int end : {0, 1})
        if (driver && (driver->isJoinedAtEnd(end) || driver->hasCarrier(end)))
            return true;
    Arr<EndInfo> carried;
    FamInstCurveDriver::getStructJoinChildren(member.getDocument(), &member, carried);
    return !carried.empty();
}

// Acts only if there is no earlier state; members in families or trusses and unjoined originals
// are left out.
void joinLikeOriginal(const Element* before, const Element& original, Element* copy) {
    const auto* member = asKindOf<const FamilyInstance>(&original);
    if (!before && member && isStructuralMember(*member) && !member->isInAFamily() && !member->isTrussMember() &&
        isJoined(*member))
        joinCopyLater(*copy);
}
const RegisterCopyRepair kJoinLikeOriginal(nullptr, nullptr, nullptr, nullptr, joinLikeOriginal);

}  // namespace

// Zero if either level is missing. From 10 to 14 it gives 4.
static double findRise(const Level* before, const Level* now) {
    return before && now ? now->getElevation() - before->getElevation() : 0.0;
}

// Shifts an end by what its own level rose beyond the reference level. If the reference level
// rises by 3 and the level of the end by 5, the end moves up by another 2. Ends that were joined
// in the original, or lack a level on either side, stay put.
void followLevelsOfPastedBrace(const FamilyInstance& original, FamilyInstance* copy) {
    const FamInstCurveDriver *driver = original.getFamInstCurveDriver(), *ofCopy = copy->getFamInstCurveDriver();
    XYZ ends[2];
    if (original.getStructType() != StructuralType::Brace || !driver || !ofCopy || copy->getEnds(&ends[0], &ends[1]))
        return;
    const ADocument *source = original.getDocument(), *doc = copy->getDocument();
    // The whole brace rises with its reference level.
    const double rise = findRise(source->getElementAs<Level>(driver->getRefLevelId()),
                                 doc->getElementAs<Level>(ofCopy->getRefLevelId()));
    for (const int end : {0, 1}) {
        const auto* before = source->getElementAs<Level>(driver->attachmentData().getStoredLevelReference(end));
        const auto* now = doc->getElementAs<Level>(ofCopy->attachmentData().getStoredLevelReference(end));
        const XYZ further(0.0, 0.0, findRise(before, now) - rise);
        if (before && now && !driver->isStructJoinedAtEnd(&original, end, false) && !vecIsNull(further))
            CDUtil::setLineEnd(copy, end, ends[end] + further);
    }
}

// Other instances are ignored.
void joinMovedCopy(const FamilyInstance& column) {
    if (isStructuralMember(column))
        joinCopyWhenMoved(column);
}
