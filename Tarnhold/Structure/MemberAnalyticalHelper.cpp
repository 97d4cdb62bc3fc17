/*
 * Builds the analytical line of columns, beams and braces. The line starts as the member's own
 * curve, its ends are moved to the chosen planes, and then each end is led to the line of the
 * member that supports it. findSupports is used by both getGStepParents and regen, so the declared
 * dependencies match what is read. Supports can form a ring, in which no member could wait for the
 * others; there the support's line is computed directly from its own curve and planes instead of
 * being read from its step.
 */
#include "Structure/MemberAnalyticalHelper.h"

#include "CurveDrivers/StructCurveDriverBase.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceCategories.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "Structure/AnalyticalChoices.h"
#include "Structure/AnalyticalStep.h"
#include "Structure/ColumnAttachment.h"
#include "Structure/FootingAnalyticalHelper.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"

#include <unordered_set>
#include <vector>

namespace {

// Chooses the helper by structural type. The cast in create relies on the slot being registered
// for the class FamilyInstance below. A non-structural instance gets no helper.
class Factory : public AnalyticalHelper::FactorySlot {
public:
    using HelperFactorySlot::HelperFactorySlot;
    Owner<AnalyticalHelper> create(Element* element, ElementGetter) const override {
        switch (static_cast<FamilyInstance*>(element)->getStructType()) {
            case StructuralType::NonStructural:
                return nullptr;
            case StructuralType::Footing:
                return Owner<AnalyticalHelper>(new FootingAnalyticalHelper(element));
            default:
                return Owner<AnalyticalHelper>(new MemberAnalyticalHelper(element));
        }
    }
};
const Factory kFactory(FamilyInstance::s_GetARunTimeClass());

// Null for an id that isn't a family instance, for the member itself, for non-structural instances
// and for footings, so the search for supports goes only through members with a line.
const FamilyInstance* findMember(const FamilyInstance& from, ElementId id) {
    const auto* member = from.getDocument()->getElementAs<FamilyInstance>(id);
    const StructuralType::Enum type = member ? member->getStructType() : StructuralType::NonStructural;
    return member != &from && type != StructuralType::NonStructural && type != StructuralType::Footing ? member
                                                                                                       : nullptr;
}

// The beam that the end of a column is attached to. Null if the column supports the beam.
const FamilyInstance* findBeamAbove(const FamilyInstance& column, int end) {
    const ColumnAttachment* attachment = ColumnAttachment::getColumnAttachment(&column, end);
    const FamilyInstance* beam =
        attachment && !attachment->isDormant() ? findMember(column, attachment->getTargetId()) : nullptr;
    // If the beam rests on the column, treating it as the column's support too would make the two
    // depend on each other.
    for (int beamEnd = 0; beam && beamEnd < 2; ++beamEnd)
        if (beam->isCarriedBy(column.getId(), beamEnd))
            return nullptr;
    return beam;
}

// The member that the end refers to, otherwise the first one at its joint.
const FamilyInstance* findCarrier(const FamilyInstance& member, int end) {
    for (const ElementId id : member.getCarriers(end))
        if (const FamilyInstance* carrier = findMember(member, id))
            return carrier;
    if (const FamilyInstance* beam = findBeamAbove(member, end))
        return beam;
    const CDJoinInfo* join = nullptr;
    const CurveDriver* driver = member.getCurveDriver();
    const bool isJoined =
        driver && driver->getConstControlJoinInfo(end, &join) == Err_Success && !join->getMembers().empty();
    // Only the first member of the joint is looked at. If findMember rejects it, the end has no
    // support.
    return isJoined ? findMember(member, join->getMembers()[0].getElementId()) : nullptr;
}

// Whether the target supports `from`, directly or through other members. `seen` holds members already known not to lead
// to the target. They are skipped, because rows of beams are long and both ends of a member usually have the same
// supports.
bool isSupportedBy(const FamilyInstance* from, const FamilyInstance& target, std::unordered_set<int>* seen) {
    std::vector<const FamilyInstance*> open;
    const auto reach = [&](const FamilyInstance* member) {
        // Members are marked when they are added, not when they are visited. Each gets in once, so
        // the search ends even if the supports run in a circle that doesn't contain the target.
        if (member && seen->insert(member->getId().getInt()).second)
            open.push_back(member);
    };
    // If an earlier search has already marked `from`, nothing is added and the answer is false at
    // once.
    reach(from);
    while (!open.empty()) {
        const FamilyInstance* member = open.back();
        open.pop_back();
        if (member == &target) {
            // Members that are marked but still open could lead to the target. If they stayed in
            // the set, the search for the other end would skip them and miss a ring.
            seen->clear();  // the search stopped early, so it isn't complete
            return true;
        }
        reach(findCarrier(*member, 0));
        reach(findCarrier(*member, 1));
    }
    return false;
}

// Moves an end to the nearest point of the support's line. The end of a column moves along its axis, so that its line
// stays vertical under a rafter.
bool leadTo(const GCurve& carrier, const FamilyInstance& member, const GCurve& own, XYZ* end) {
    // Without an axis the first nearest point is final. For a column the point goes back and forth
    // between support and axis until it settles. With the axis at x = 0, a rafter z = 10 + x and
    // an end at z = 0, the nearest point is (-5, 5), which gives z = 5 on the axis; then follow
    // 7.5 and 8.75, approaching 10. The loop is limited to 100 rounds. If no nearest point is
    // found, the end stays unchanged.
    const auto* axis = member.getStructType() == StructuralType::Column ? asKindOf<const GLine>(&own) : nullptr;
    XYZ foot, from = *end;
    for (int i = 0; i < 100; ++i) {
        if (carrier.closestPoint(from, &foot))
            return false;
        const XYZ last = from;
        if (!axis || axis->projectPoint(foot, &from) || vecAlmostEqual(from, last))
            break;
    }
    *end = foot;
    return true;
}

// The planes selected for an end: one for the horizontal and one for the vertical direction.
struct Planes {
    ElementId sideways, upwards;
    bool areChosen() const { return sideways != ElementId() || upwards != ElementId(); }
};
Planes findPlanes(const FamilyInstance& member, int end) {
    // Only the base of a column uses the bottom plane; its top and both ends of other members use
    // the top plane. The horizontal plane comes from the model and is the same for both ends.
    const bool isBase = member.getStructType() == StructuralType::Column && end == 0;
    const AnalyticalModel* model = member.getAnalyticalModel();
    return {model ? model->getProjectionDatumPlane(AnalyticalDirection::Horizontal) : ElementId(),
            isBase ? member.getBottomAnalyticalPlane() : member.getTopAnalyticalPlane()};
}

}  // namespace

// An end is in a ring if its support rests, directly or not, on this member. If beam A ends on B
// and B ends on A, the search from B reaches A, so B is marked as in a ring. The member must
// exist; both callers check that first.
std::array<MemberAnalyticalHelper::Support, 2> MemberAnalyticalHelper::findSupports() const {
    const FamilyInstance* member = getFamInst();
    std::array<Support, 2> supports;
    std::unordered_set<int> seen;
    for (int end = 0; end < 2; ++end) {
        const FamilyInstance* carrier = findCarrier(*member, end);
        supports[end] = {carrier, carrier && isSupportedBy(carrier, *member, &seen)};
    }
    return supports;
}

void MemberAnalyticalHelper::getGStepParents(Arr<Atom>* parents) const {
    const FamilyInstance* member = getFamInst();
    if (!member || !parents)
        return;
    parents->append(Atom(AtomType::Finish, member->getId()));
    const std::array<Support, 2> supports = findSupports();
    for (int end = 0; end < 2; ++end) {
        const Planes planes = findPlanes(*member, end);
        for (const ElementId plane : {planes.sideways, planes.upwards})
            if (plane.isValid())
                parents->append(Atom(AtomType::DatumPlane, plane));
        const Support& support = supports[end];
        if (!support.member)
            continue;
        parents->append(Atom(AtomType::Finish, support.member->getId()));
        // In a ring the step of the support isn't a parent, because the steps would then wait for
        // each other. The finished support is enough, as regen computes its line without that
        // step.
        const AnalyticalModel* model = support.isInRing ? nullptr : support.member->getAnalyticalModel();
        if (model && model->getMainGeomStep())
            parents->append(model->getMainGeomStep()->getAtom());
    }
    FamInstAnalyticalHelper::getGStepParents(parents);
}

bool MemberAnalyticalHelper::getPlane(AnalyticalDirection::Enum direction, ElementId* plane) const {
    return getStoredPlane(getFamInst(), direction, plane);
}
bool MemberAnalyticalHelper::setPlane(AnalyticalDirection::Enum direction, ElementId plane) {
    return setStoredPlane(getFamInst(), direction, plane);
}
bool MemberAnalyticalHelper::hasRigidLinksOption(AnalyticalRigidLinksOption::Enum option) const {
    // The leading :: is needed here and in the next two methods: the member functions have the
    // same names and would otherwise hide the shared ones.
    return ::hasRigidLinksOption(getFamInst(), option);
}
AnalyticalRigidLinksOption::Enum MemberAnalyticalHelper::getRigidLinksOption() const {
    return ::getRigidLinksOption(getFamInst());
}
void MemberAnalyticalHelper::setRigidLinksOption(AnalyticalRigidLinksOption::Enum option) {
    ::setRigidLinksOption(getFamInst(), option);
}

// Uses only the member's own curve and planes, never its supports. That is what allows regen to
// call it for a support in a ring without going round in circles. Null if the member has no curve.
Owner<GCurve> MemberAnalyticalHelper::getProjectedAnalyticalModel() const {
    const FamilyInstance* member = getFamInst();
    Owner<GCurve> curve;
    if (!member || !member->getCurve(curve) || !curve)
        return nullptr;
    XYZ ends[2];
    curve->getEnds(ends);
    bool isMoved = false;
    for (int end = 0; end < 2; ++end)
        if (const Planes planes = findPlanes(*member, end); planes.areChosen()) {
            ends[end] = getProjectedAMPoint(ends[end], member, end, planes.sideways, planes.upwards);
            isMoved = true;
        }
    // A curve without chosen planes is returned as it is. The explicit move is needed because a
    // local inside a conditional expression isn't moved by itself.
    return isMoved ? fitAnalyticalModelCurveToPoints(curve.get(), ends) : std::move(curve);
}

Err MemberAnalyticalHelper::regen(AnalyticalRegenHelper* watcher, GeomStep* step) {
    const FamilyInstance* member = getFamInst();
    // A missing member, one that isn't analytical and one without a curve all end up the same way:
    // the step is made non-analytical.
    Owner<GCurve> curve = member && isAnalytical() ? getProjectedAnalyticalModel() : nullptr;
    if (!curve) {
        makeNonAnalytical(step);
        return Err_Success;
    }
    XYZ ends[2];
    curve->getEnds(ends);
    bool isLed = false;
    const std::array<Support, 2> supports = findSupports();
    for (int end = 0; end < 2; ++end) {
        const Support& support = supports[end];
        const auto* line = support.member && !support.isInRing
                               ? AnalyticalIsolatedFoundationGStep::find(support.member->getAnalyticalModel())
                               : nullptr;
        // Owns the computed line for as long as `carrier` points to it. The const_cast only
        // satisfies the constructor, as just a const method is called on the temporary helper.
        const Owner<GCurve> own =
            support.isInRing
                ? MemberAnalyticalHelper(const_cast<FamilyInstance*>(support.member)).getProjectedAnalyticalModel()
                : nullptr;
        const GCurve* carrier = own ? own.get() : line ? line->getAnalyticalCurve() : nullptr;
        // With |= the right side is evaluated for both ends. Writing isLed || ... would skip the
        // second end once the first had been led. Both ends are measured against the same curve,
        // which is refitted only after the loop.
        isLed |= carrier && leadTo(*carrier, *member, *curve, &ends[end]);
    }
    if (isLed)
        curve = fitAnalyticalModelCurveToPoints(curve.get(), ends);

    setHasAnalyticalCurve(step);
    ElementId category;
    mapPhysicalToAnalyticalCategory(member->getCategoryId(), &category, nullptr);
    styleCurve(*member, category, step, curve.get());
    Outline box;
    computeOutlineOfCurve(curve.get(), box);
    // Style and outline need the final curve, so they come after the refit and before the step is
    // given the owner.
    watcher->takeCurveOutline(box);
    setAnalyticalCurve(step, &curve);
    return Err_Success;
}
