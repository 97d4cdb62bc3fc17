// Warns when a beam or column that is drawn, moved or rotated overlaps another one: two parallel beams, two columns, or
// a column and a beam that passes it. Quantities would count the shared volume twice. Beams that cross or end at each
// other are joined instead, so they don't count.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "FramingEnds/SetbackInfo.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/JoinCuts.h"
#include "Kernova/Curves/OverlapWarning.h"
#include "Ostrel/ADDTable.h"
#include "Positioning/GeomPosTools.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"

#include <algorithm>
#include <optional>

namespace {

constexpr double kNear = 0.01;  // members that overlap by less were meant to touch
constexpr FailureDefinitionId kOverlap{"B7D2A05E-41C8-4F3B-8E96-5A1C07F3D28B"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kOverlap, FailureSeverity::Warning, {"String_Family_MembersOverlap", 60642});

bool isUprightColumn(const FamilyInstance& member) {
    return member.getStructType() == StructuralType::Column && !member.isCurveDrivenColumn();
}

// Concrete beams are merged where they meet, so the overlap counts once. For columns this is only true if one was cut.
bool countOnce(const FamilyInstance& a, const FamilyInstance& b) {
    const bool isAnyConcrete = a.structMaterial() == StructuralMaterialType::Concrete ||
                               b.structMaterial() == StructuralMaterialType::Concrete;
    return isAnyConcrete && ((!isUprightColumn(a) && !isUprightColumn(b)) || areCut(&a, &b));
}

// Empty for bent members.
std::optional<XYZ> getDirection(const FamilyInstance& member) {
    if (GeomPosTools::isCutAway(member))
        return std::nullopt;
    if (isUprightColumn(member))
        return XYZ(0, 0, 1);
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    const auto* line =
        driver && !member.isInPlaceStructuralFraming() ? asKindOf<const GLine>(driver->getCurve()) : nullptr;
    return line ? std::optional(line->getDirection()) : std::nullopt;
}

struct Span {
    double from = 1e30, to = -1e30;
    Span(const StructMemberBox& box, const XYZ& axis) {
        for (const XYZ& corner : box.corners) {
            from = std::min(from, vecDot(corner, axis));
            to = std::max(to, vecDot(corner, axis));
        }
    }
};

class MembersOverlapWarning : public OverlapWarning<MembersOverlapWarning, FamilyInstance> {
    A_CLASS(MembersOverlapWarning)
public:
    using OverlapWarning::OverlapWarning;
    static constexpr int kWarningType = PostedWarningType::ElemsOverlap;
    static constexpr FailureDefinitionId kMessage = kOverlap;

    static bool overlap(const FamilyInstance& a, const FamilyInstance& b) {
        const std::optional<XYZ> direction = getDirection(a), otherDirection = getDirection(b);
        StructMemberBox box, other;
        if (!direction || !otherDirection || countOnce(a, b) || a.getFamilyId() != b.getFamilyId() ||
            !elemsCoexist(&a, &b) || getStructMemberBox(&a, &box, true) || getStructMemberBox(&b, &other, true))
            return false;
        if (!vecsAreParallel(*direction, *otherDirection) && !(isUprightColumn(b) && passes(box, *direction, other)) &&
            !(isUprightColumn(a) && passes(other, *otherDirection, box)))
            return false;
        const auto overlapAlong = [&](const GLine& edge) {
            const Span span(box, edge.getDirection()), theirs(other, edge.getDirection());
            return std::min(span.to, theirs.to) - std::max(span.from, theirs.from) > kNear;
        };
        const GLine* const edges[] = {&box.edges[0], &box.edges[4], &box.edges[8], &other.edges[4], &other.edges[8]};
        return std::all_of(std::begin(edges), std::end(edges), [&](const GLine* edge) { return overlapAlong(*edge); });
    }

private:
    // A beam that ends in a column will be joined to it.
    static bool passes(const StructMemberBox& beam, const XYZ& direction, const StructMemberBox& column) {
        const Span span(beam, direction), theirs(column, direction);
        return span.from < theirs.from - kNear && span.to > theirs.to + kNear;
    }
};
A_CLASS_DEF(MembersOverlapWarning, PairWarning, A_CREATE)
A_FIELDS(MembersOverlapWarning, 1)

void checkOverlaps(ADocument* doc) {
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc))
        if (const auto* member = doc->getElementAs<FamilyInstance>(id); member && getDirection(*member))
            MembersOverlapWarning::updateAround(*member, doc);
}
const RegisterSettledCheck kWarnWhenSettled(checkOverlaps, RegisterSettledCheck::Changes::Nothing);

}  // namespace
