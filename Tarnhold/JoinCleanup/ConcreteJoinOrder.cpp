// Decides which member runs through at a concrete joint and makes steps and cuts agree with it.
// applyConcreteJoinCleanup first gives the members their steps, because the kind of corner is
// stored there. Unless the user has set the order, it then ranks the members by how far their
// sections reach from their lines; the first two form the corner that classifyBeamJoinType names.
// Last, the pairs are cut in that order and the members are joined to the column.
// revertJoinMembersToLegacySteps goes the other way and carries the records back into the older
// steps.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/ConcreteJoinOrder.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoins.h"
#include "JoinCleanup/JoinCuts.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/Joins.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// ---- Steps of the members ------------------------------------------------------------------------------------------

namespace {

// Callers copy the records they need before this call, because the step leaves the element here.
void removeStep(FamilyInstance* member, const GeomStep& step) {
    member->preTouch();
    member->getGeomStepsForWrite().removeGStep(step.getId());
}

// Without `isSwitched`, steps are added where they are missing. With it, an older step is also
// removed and its records are carried over. Members that get a step go into `ids`, which later
// lets their cuts skip the intersection test.
void switchJoinMembersToConcreteSteps(ADocument* doc, const CDJoinInfo& join, bool isSwitched, kvo::Set<ElementId>* ids,
                                      bool* changed) {
    for (const EndInfo& info : getCleanedMembers(doc, join)) {
        auto* member = doc->getElementAs<FamilyInstance>(info.getElementId());
        Arr<OffsetEndInfo> records;
        if (isSwitched) {
            if (usesLegacyStructJoinCleanup(member))
                member->getFamInstCurveDriverForWrite()->setVersion(member, FamInstCurveDriver::kConcreteJoinVersion);
            if (const AdjustEndGStep* older = AdjustEndGStep::getAdjustEndGStep(member, info.getEnd())) {
                older->copyGeomJoinedFromStep(&records, true);
                removeStep(member, *older);
            }
        }
        // A member that already had a concrete step keeps its own records; those read from the
        // older step are dropped.
        if (!ConcreteJoinGStep::addConcreteJoinGStep(member, info.getEnd()))
            continue;
        *changed = true;
        ids->insert(member->getId());
        for (const OffsetEndInfo& record : records)
            ConcreteJoinGStep::getConcreteJoinGStepForWrite(member, info.getEnd())
                ->addToGeomJoined(record.getEndInfo());
    }
}

}  // namespace

// Splits the records into ends on the same column as this end and the rest, because the older step
// takes the first group together with that column. The column itself is recorded first, with end
// -1, then the members on it, then the others. Without a column, the first group is empty.
void revertJoinMembersToLegacySteps(ADocument* doc, const CDJoinInfo& join, bool allowAutomaticUpgrade, bool* changed) {
    for (const EndInfo& info : getCleanedMembers(doc, join)) {
        const int end = info.getEnd();
        auto* member = doc->getElementAs<FamilyInstance>(info.getElementId());
        const ElementId carrier = member->getStructRef(end);
        Arr<EndInfo> records, onCarrier;
        if (const ConcreteJoinGStep* step = ConcreteJoinGStep::getConcreteJoinGStep(member, end)) {
            for (const EndInfo& record : step->getGeomJoined()) {
                const auto* other = doc->getElementAs<FamilyInstance>(record.getElementId());
                const bool isOnCarrier = carrier.isValid() && other && other->getStructRef(record.getEnd()) == carrier;
                (isOnCarrier ? onCarrier : records).push_back(record);
            }
            removeStep(member, *step);
        }
        if (!AdjustEndGStep::addAdjustEndGStep(member, end, allowAutomaticUpgrade))
            continue;
        *changed = true;
        AdjustEndGStep* step = AdjustEndGStep::getAdjustEndGStepForWrite(member, end);
        if (carrier.isValid()) {
            step->addToGeomJoined(EndInfo(carrier, -1));
            step->addGeomJoinedForParent(carrier, onCarrier);
        }
        for (const EndInfo& record : records)
            step->addToGeomJoined(record);
    }
}

// ---- Order of the members ------------------------------------------------------------------------------------------

namespace {

constexpr double kDegree = std::numbers::pi / 180;
constexpr double kSameDirection = 0.1 * kDegree;  // tolerance for parallel and perpendicular

bool isMore(double a, double b) { return a > b + kVecTolerance; }
// Takes an angle from 0 to 180 degrees and accepts both the same and the opposite direction:
// 179.95 degrees counts as one line, 179.5 doesn't.
bool isOneLine(double folded) { return folded < kSameDirection || folded > std::numbers::pi - kSameDirection; }
// Members in the same vertical plane are compared by their angles in that plane.
XYZ mapElevationToPlan(const XYZ& direction) {
    // z takes the place of y, so (0.6, 0, 0.8) becomes (0.6, 0.8, 0), and functions that measure
    // angles in plan can then measure slopes.
    XYZ flat(direction.x, direction.z, 0);
    vecUnit(&flat);
    return flat;
}

// The rank of an end, based on how far its section extends from the line where the member meets the others.
class CountBeamPriority {
public:
    CountBeamPriority(const FamilyInstance& member, int end)
        : m_info(member.getId(), end), m_hasFailed(!measure(member)) {}

    const EndInfo& getEndInfo() const { return m_info; }
    bool hasFailed() const { return m_hasFailed; }
    // Not a strict weak ordering, because nearly equal values count as equal. Don't use it with std::sort.
    bool hasPriorityOver(const CountBeamPriority& other) const {
        // The first value that differs decides, and the larger one wins. With equal reach below
        // and above, a width of 0.4 beats 0.3. If the widths agree too, the smaller element id
        // wins, so the tie doesn't depend on the input order.
        for (const auto value : {&CountBeamPriority::m_below, &CountBeamPriority::m_above, &CountBeamPriority::m_width})
            if (!almostEqual(this->*value, other.*value))
                return this->*value > other.*value;
        return m_info.getElementId() < other.m_info.getElementId();
    }

private:
    // Returns true on success. The order of the tests matters: getBBox() has to fill the box
    // before findLine() uses it, and pointers are tested before they are used.
    bool measure(const FamilyInstance& member) {
        const CurveDriver* driver = member.getCurveDriver();
        const FamilySymbol* type = member.getMasterFamilySymbol();
        const Owner<ParameterValue> rotation = member.getParameterValue(STRUCTURAL_BEND_DIR_ANGLE);
        XYZ low, high, direction;
        if (!driver || !driver->getGeomCurve() || !type || !type->getBBox(&low, &high) || !rotation ||
            !rotation->isDouble() || !findLine(member, low, high) ||
            !getCurveDirectionAtEnd(&member, m_info.getEnd(), &direction, false) || vecUnit(&direction))
            return false;
        const double cosine = std::cos(rotation->asDouble()), sine = std::sin(rotation->asDouble());
        const double width = high.y - low.y, depth = high.z - low.z;
        // Turns by minus the rotation. Take a section 0.3 wide and 0.6 deep with its line at the
        // middle of the top, (0.15, 0.6). Turned by 90 degrees, it spans x from 0 to 0.6 and y
        // from -0.3 to 0, with the line at (0.6, -0.15). Its width is then 0.6, and it reaches
        // 0.15 both above and below the line.
        const auto turn = [&](double x, double y) { return XYZ(cosine * x + sine * y, cosine * y - sine * x, 0); };
        const XYZ line = turn(m_lineAcross, m_lineAbove);
        // The outline starts at the line itself, so the reach above or below can't be negative,
        // even if the line lies outside the section.
        Outline section(line, line);
        for (const XYZ& corner : {turn(0, 0), turn(width, 0), turn(width, depth), turn(0, depth)})
            section.addPoint(corner);
        const double lying = std::hypot(direction.x, direction.y);  // counts less for steep members
        // The width isn't scaled by the slope, but the reach is: 0.6 below the line counts as 0.6
        // for a level member, as 0.3 at 60 degrees and as 0 for a vertical one.
        m_width = section.getSize().x;
        m_above = (section.getMax().y - line.y) * lying;
        m_below = (line.y - section.getMin().y) * lying;
        return true;
    }

    // The position of the member's line in the bounding box of its section, from the lower corner.
    bool findLine(const FamilyInstance& member, const XYZ& low, const XYZ& high) {
        if (GeomPosUtil::isGeomJustificationEnabledForElement(&member)) {
            double across[2] = {0, 0}, upwards[2] = {0, 0};
            if (GeomPosUtil::computeGeomJustificationOffsets(&member, across, upwards, false, true))
                return false;
            // The offsets are measured from the section's origin, the vertical one with the
            // opposite sign. With low.y = -0.15, low.z = -0.6 and offsets of 0 and 0.1, the line
            // is at (0.15, 0.5). The end is an index here, so it must be 0 or 1.
            m_lineAcross = across[m_info.getEnd()] - low.y;
            m_lineAbove = -upwards[m_info.getEnd()] - low.z;
            return true;
        }
        const Owner<ParameterValue> horizontal = member.getParameterValue(BEAM_H_JUSTIFICATION);
        const Owner<ParameterValue> vertical = member.getParameterValue(BEAM_V_JUSTIFICATION);
        if (!horizontal || !horizontal->isInteger() || !vertical || !vertical->isInteger())
            return false;
        const double width = high.y - low.y, depth = high.z - low.z;
        switch (horizontal->asInteger()) {
            // Taken as the middle of the box, whereas the vertical Origin below uses the section's
            // real origin through low.z.
            case BeamHJustification::Origin:
                m_lineAcross = width / 2;
                break;
            case BeamHJustification::Right:
                m_lineAcross = 0;
                break;
            case BeamHJustification::Left:
                m_lineAcross = width;
                break;
            default:
                // An unhandled value fails the measurement, and rankMembers then leaves the member
                // out.
                return false;
        }
        switch (vertical->asInteger()) {
            case BeamVJustification::Top:
                m_lineAbove = depth;
                break;
            case BeamVJustification::Center:
                m_lineAbove = depth / 2;
                break;
            case BeamVJustification::Bottom:
                m_lineAbove = 0;
                break;
            case BeamVJustification::Other:
                m_lineAbove = depth - member.getElevation();
                break;
            case BeamVJustification::Origin:
                m_lineAbove = -low.z;
                break;
            default:
                return false;
        }
        return true;
    }

    EndInfo m_info;
    double m_lineAcross = 0, m_lineAbove = 0;
    double m_below = 0, m_above = 0, m_width = 0;
    // Must stay the last field. measure() runs in its initializer and writes the fields above; a
    // field declared after it would be set to its default value afterwards and lose the result.
    bool m_hasFailed;
};

// The directions of the ends, away from the joint. False if one has no direction.
bool getDirections(const ADocument* doc, const Arr<EndInfo>& ends, std::vector<XYZ>* directions) {
    for (const EndInfo& info : ends) {
        XYZ direction;
        if (!getCurveDirectionAtEnd(doc->getElement(info.getElementId()), info.getEnd(), &direction, false))
            return false;
        directions->push_back(direction);
    }
    return true;
}

// Puts the first member that isn't in line with the leader in second place. These two form the corner.
void chooseSecond(const ADocument* doc, Arr<EndInfo>* ranked) {
    std::vector<XYZ> directions;
    if (ranked->size() < 3 || !getDirections(doc, *ranked, &directions))
        return;
    std::size_t second = 1;
    while (second < directions.size() && isOneLine(getAngleInPlan(directions[0], directions[second])))
        ++second;
    if (second == directions.size()) {
        // All members are in line in plan, so their slopes decide. Those clearly steeper than the
        // one in second place are passed over; if that holds for all the later ones, the order
        // stays as it is.
        second = 2;
        const double level = std::fabs(mapElevationToPlan(directions[1]).y);
        while (second < directions.size() &&
               std::fabs(mapElevationToPlan(directions[second]).y) >= level + kVecTolerance)
            ++second;
    }
    // Moves the chosen member to second place and keeps the others in order: A B C D with `second`
    // = 3 becomes A D B C.
    if (second < directions.size())
        std::rotate(ranked->begin() + 1, ranked->begin() + second, ranked->begin() + second + 1);
}

Arr<EndInfo> rankMembers(const ADocument* doc, const CDJoinInfo& join) {
    std::vector<CountBeamPriority> priorities;
    for (const EndInfo& info : getCleanedMembers(doc, join)) {
        const CountBeamPriority priority(*doc->getElementAs<FamilyInstance>(info.getElementId()), info.getEnd());
        if (priority.hasFailed()) {
            A_WARN_SEVERITY(5, "CountBeamPriority::CountBeamPriority() fails");
            // A member that can't be measured gets no rank. In a joint of curves it keeps its
            // place and its kind of corner; on a column it is missing from the returned order, so
            // no cuts are made for it.
            continue;
        }
        // An insertion sort, which ends whatever the comparison says, even though that isn't a
        // strict weak ordering. A member moves ahead only while it outranks the one before it, so
        // equal ones keep their input order.
        auto place = priorities.end();
        while (place != priorities.begin() && priority.hasPriorityOver(*(place - 1)))
            --place;
        priorities.insert(place, priority);
    }
    Arr<EndInfo> ranked;
    for (const CountBeamPriority& priority : priorities)
        ranked.push_back(priority.getEndInfo());
    chooseSecond(doc, &ranked);
    return ranked;
}

// ---- Kind of corner ------------------------------------------------------------------------------------------------

using BeamJoinType = ConcreteJoinGStep::BeamJoinType;

// 45 degrees gives Sharp, 120 Square and 170 Mitre, while 180 is Square again as one line. The
// limits lie 0.1 degrees below 90 and 160, so 89.95 still counts as a right angle.
BeamJoinType classifyPair(double angle) {
    if (isOneLine(angle))
        return BeamJoinType::Square;
    if (angle < 89.9 * kDegree)
        return BeamJoinType::Sharp;
    return angle < 159.9 * kDegree ? BeamJoinType::Square : BeamJoinType::Mitre;
}

// `gap` is the largest angle between adjacent members.
BeamJoinType classifyMany(double angle, double gap) {
    // The gap shows whether the members leave clearly more than half a turn empty. With a corner
    // of 60 degrees, a gap of 180 gives Sharp and 240 gives Open; with a corner of 120, a gap of
    // 120 gives Square and 240 gives Open.
    if (isOneLine(angle))
        return BeamJoinType::Square;
    if (angle < 89.9 * kDegree)
        return gap < 200.1 * kDegree ? BeamJoinType::Sharp : BeamJoinType::Open;
    // At a right angle, a gap of about 270 degrees means that the other members lie inside the
    // corner of the first two, which stays Square. A gap of 225 means that one lies outside it,
    // and gives Open.
    if (angle < 90.1 * kDegree)
        return gap >= 200.1 * kDegree && gap < 269.9 * kDegree ? BeamJoinType::Open : BeamJoinType::Square;
    if (gap >= 199.9 * kDegree)
        return BeamJoinType::Open;
    return angle < 159.9 * kDegree ? BeamJoinType::Square : BeamJoinType::Mitre;
}

// Whether the first two members form an acute angle and all others are between them.
bool isWithinSharpCorner(const std::vector<XYZ>& directions) {
    const double corner = getAngleInPlan(directions[0], directions[1]);
    // Picks the edge from which the corner opens in the sense that vecAngle2d counts. For
    // directions at 0 and 300 degrees, the corner starts at 300 and is 60 wide: a member at 330 is
    // 30 in and inside, one at 100 is 160 in and outside.
    const XYZ& start = directions[vecAngle2d(directions[0], directions[1]) > std::numbers::pi];
    return corner < 89.9 * kDegree && std::all_of(directions.begin() + 2, directions.end(), [&](const XYZ& direction) {
               const double within = vecAngle2d(start, direction);
               // Both bounds are drawn in by 0.1 degrees, so a member in line with an edge isn't
               // inside.
               return isMore(within, kSameDirection) && isMore(corner - kSameDirection, within);
           });
}

double findLargestGap(const std::vector<XYZ>& directions) {
    std::vector<double> angles;
    for (const XYZ& direction : directions)
        angles.push_back(&direction == &directions[0] ? 0.0 : vecAngle2d(directions[0], direction));
    std::sort(angles.begin(), angles.end());
    // The gap from the last direction round to the first, which is at 0. For 0, 90 and 180 degrees
    // it is 180, more than the two gaps of 90 between neighbours.
    double gap = 2 * std::numbers::pi - angles.back();
    for (std::size_t i = 1; i < angles.size(); ++i)
        gap = std::max(gap, angles[i] - angles[i - 1]);
    return gap;
}

}  // namespace

BeamJoinType classifyBeamJoinType(const ADocument* doc, const Arr<EndInfo>& ranked) {
    std::vector<XYZ> directions;
    if (ranked.size() < 2 || !getDirections(doc, ranked, &directions))
        return BeamJoinType::None;
    // Measured on each call, because the directions may be replaced by their elevations below.
    const auto getCorner = [&] { return getAngleInPlan(directions[0], directions[1]); };
    // Members inside an acute corner don't change its kind. Directions at 0, 60 and 30 degrees
    // give Sharp here, while classifyMany would see a gap of 300 and answer Open.
    if (directions.size() == 2 || isWithinSharpCorner(directions))
        return classifyPair(getCorner());
    // In line in plan, the first two may still differ in slope: (1, 0, 0) and (0.6, 0, 0.8) are 0
    // degrees apart in plan but about 53 in elevation. At least three directions are present here,
    // because two have returned above.
    if (isOneLine(getCorner()))
        for (int i = 0; i < 3; ++i)
            directions[i] = mapElevationToPlan(directions[i]);
    return classifyMany(getCorner(), findLargestGap(directions));
}

// ---- Applying the order --------------------------------------------------------------------------------------------

namespace {

void setJoinType(ADocument* doc, const Arr<EndInfo>& ranked, bool* changed) {
    const BeamJoinType type = classifyBeamJoinType(doc, ranked);
    for (const EndInfo& info : ranked) {
        ConcreteJoinGStep* step =
            ConcreteJoinGStep::getConcreteJoinGStepForWrite(doc->getElement(info.getElementId()), info.getEnd());
        // The setters touch the element, so a step that is already right is skipped and a settled
        // joint stays unchanged. A step marked as user defined is written even if its type agrees,
        // because the mark has to be cleared.
        if (!step || (!step->getUserDefinedJoinLocally() && step->getBeamJoinType() == type))
            continue;
        step->setUserDefinedJoinLocally(false);
        step->setBeamJoinType(type);
        *changed = true;
    }
}

// Reorders only the members; walls and elements that run past the joint keep their places.
Arr<EndInfo> orderConcreteJoin(ADocument* doc, const CDJoinInfo& join, bool* changed) {
    const Arr<EndInfo> ranked = rankMembers(doc, join);
    Arr<EndInfo> ordered = join.getMembers();
    Arr<int> places;
    for (const EndInfo& info : ranked)
        places.push_back(ordered.find(info));
    // Rising places mean that the members already stand in rank order. Otherwise they are dealt
    // out again over the same places: for A W B C with the ranking C A B, the places 3, 0, 2
    // become 0, 2, 3, and the result is C W A B, with the wall W where it was.
    if (!std::is_sorted(places.begin(), places.end())) {
        std::sort(places.begin(), places.end());
        for (int i = 0; i < ranked.size(); ++i)
            ordered[places[i]] = ranked[i];
        // A failure is only reported; the cuts made later still follow the ranked order.
        if (setJoinOrder(doc, ordered))
            A_WARN("Cannot reorder concrete join");
        *changed = true;
    }
    setJoinType(doc, ranked, changed);
    return ordered;
}

// On a column, the order is stored in each member's own records.
Arr<EndInfo> orderConcreteJoinByPriority(ADocument* doc, const CDJoinInfo& join, bool* changed) {
    const Arr<EndInfo> ranked = rankMembers(doc, join);
    // The returned error is ignored, so an end without a column or a step doesn't stop the others.
    for (const EndInfo& info : ranked)
        ConcreteJoinGStep::setOrReorderStructGeomJoined(doc, doc->getElement(info.getElementId()), info.getEnd(),
                                                        ranked, changed);
    setJoinType(doc, ranked, changed);
    return ranked;
}

// Adds and turns cuts, and notes in `changed` whether something was altered. It refers to the
// caller's ids and flag, so both must outlive it.
class MemberCuts {
public:
    MemberCuts(ADocument* doc, const kvo::Set<ElementId>& changedIds, bool* changed)
        : m_doc(doc), m_changedIds(changedIds), m_changed(changed) {}

    // findCutElement gets pointers to both ends and settles which one is cut, so the elements are
    // looked up only afterwards; if it returns false, the pair is skipped. turnCut also runs for a
    // pair that was cut before, so that an older cut follows the new order.
    void joinPair(EndInfo cutter, EndInfo cut) {
        if (!findCutElement(m_doc, &cut, &cutter))
            return;
        Element *member = m_doc->getElement(cut.getElementId()), *other = m_doc->getElement(cutter.getElementId());
        if (!areCut(member, other))
            addCutOnce(member, other, isChanged(member) || isChanged(other));
        *m_changed |= turnCut(member, other);
    }
    void joinToColumn(const EndInfo& info, Element* column) {
        if (auto* member = m_doc->getElementAs<FamilyInstance>(info.getElementId());
            member && column && member != column)
            addCutOnce(member, column, isChanged(member));
    }

private:
    bool isChanged(const Element* element) const { return m_changedIds.count(element->getId()) > 0; }
    void addCutOnce(Element* cut, Element* cutter, bool isCertain) {
        if (isCertain || mayElementsIntersect(cut, cutter))
            *m_changed |= addCut(cut, cutter);
    }

    ADocument* m_doc;
    const kvo::Set<ElementId>& m_changedIds;
    bool* m_changed;
};

void joinMembersInOrder(ADocument* doc, const Arr<EndInfo>& ordered, const kvo::Set<ElementId>& changedIds,
                        bool* changed) {
    MemberCuts cuts(doc, changedIds, changed);
    // Visits each pair once, with the earlier member offered as the cutter: 4 members give 6
    // pairs.
    for (int i = 0; i < ordered.size(); ++i)
        for (int k = i + 1; k < ordered.size(); ++k)
            cuts.joinPair(ordered[i], ordered[k]);
    ElementId columnId;
    // One column serves the whole joint: the first one found in the members' order. A member is
    // asked for its supports in the slots `end` and `end + 2`, so 1 and 3 for end 1.
    for (const EndInfo& info : ordered)
        if (const auto* member = doc->getElementAs<FamilyInstance>(info.getElementId()); member && !info.isSide())
            for (const int slot : {info.getEnd(), info.getEnd() + 2})
                if (!columnId.isValid())
                    columnId = member->getStructRef(slot);
    for (const EndInfo& info : ordered)
        cuts.joinToColumn(info, doc->getElementAs<FamilyInstance>(columnId));
}

}  // namespace

void applyConcreteJoinCleanup(ADocument* doc, const CDJoinInfo& join, bool switchToConcrete, bool isOnColumn,
                              bool* changed, const kvo::Set<ElementId>& changedIds) {
    const Arr<EndInfo> members = getCleanedMembers(doc, join);
    if (members.empty())
        return;
    // A copy, so that the members that get a step here aren't added to the caller's set.
    kvo::Set<ElementId> ids = changedIds;
    switchJoinMembersToConcreteSteps(doc, join, switchToConcrete, &ids, changed);
    // A joint ordered by the user is cut in its stored order, and its kind of corner isn't worked
    // out again. This comes after the steps are added, because the user's choice and the corner
    // are kept in them.
    const Arr<EndInfo> ordered = isUserDefinedJoin(doc, join) ? join.getMembers()
                                 : isOnColumn                 ? orderConcreteJoinByPriority(doc, join, changed)
                                                              : orderConcreteJoin(doc, join, changed);
    const auto* member = doc->getElementAs<FamilyInstance>(members[0].getElementId());
    joinMembersInOrder(doc, expandWallSideJoins(*member, ordered, members[0].getEnd()), ids, changed);
}
