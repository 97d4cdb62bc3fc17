// Lists the elements that meet at a cleaned-up end: everything joined to it now, and recorded elements that still meet
// it. Recorded elements keep their order. Elements whose side the end meets come first, because they run through. Those
// that the member meets end to end come directly before it.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/TessEpsCntrl.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/Joins.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>

// Replaces a side join to a wall by the joint at the wall's end if the member ends at that end.
// Other entries are passed on unchanged and in order.
Arr<EndInfo> expandWallSideJoins(const FamilyInstance& member, const Arr<EndInfo>& current, int end) {
    Arr<EndInfo> expanded;
    const XYZ point = member.getCurveDriver()->getCurve()->getEnd(end);
    const ADocument* doc = member.getDocument();
    for (const EndInfo& info : current) {
        const auto* wall = doc->getElementAs<VWall>(info.getElementId());
        int wallEnd = -1;
        if (wall && wall->getCurve() && info.isSide()) {
            const XYZ lowered = lowerToCurve(point, &member, wall);
            // Counting down makes end 0 win if the wall is so short that both ends are within the
            // tolerance.
            for (int i = 1; i >= 0; --i)
                if (vecDist(wall->getCurve()->getEnd(i), lowered) <= TessEpsCntrl(0, 0).getVertexEps())
                    wallEnd = i;
        }
        const CDJoinInfo* corner = nullptr;
        if (wallEnd == -1) {
            expanded.push_back(info);
        } else if (wall->getCurveDriver()->getConstControlJoinInfo(wallEnd, &corner)) {
            // Without a joint at that end of the wall, the wall's own end is the only thing to
            // meet there.
            expanded.push_back(EndInfo(wall->getId(), wallEnd));
        } else {
            // Only walls are taken over from the joint, and curtain walls are left out.
            for (const EndInfo& other : corner->getMembers())
                if (const auto* joined = doc->getElementAs<VWall>(other.getElementId());
                    joined && !joined->hasCurtainWallType_())
                    expanded.push_back(other);
        }
    }
    return expanded;
}

namespace {

bool isSideEntry(const OffsetEndInfo& entry) { return entry.getEndInfo().isSide(); }

// For members on the same column, AdjustEndGSteps use their own records instead of the elements' references. Only
// functions that aren't const reorder or replace entries.
class JoinedEndsMerge {
public:
    // `removed` may be null. Entries are only appended to it, so what the caller already has in it
    // is kept.
    JoinedEndsMerge(const FamilyInstance& member, int end, bool isAdjusted, bool forParents, Arr<EndInfo>* removed)
        : m_member(member),
          m_driver(*member.getCurveDriver()),
          m_end(end),
          m_isAdjusted(isAdjusted),
          m_forParents(forParents),
          m_removed(removed) {}

    // Both put joined elements before those that are only recorded.
    void takeConcrete(const ConcreteJoinGStep& step, const Arr<EndInfo>& current);
    // Expects an empty list, like takeConcrete; exactly one of the two has to run before merge().
    void takeAdjusted(const AdjustEndGStep& step, const Arr<EndInfo>& current);

    // The order of the steps matters. measureEnd sets the point and direction that the later tests
    // use, and finds the member while recorded entries are still at the back. moveSideJoinsForward
    // gathers the side joins at the front, and both loops that turn side joins into end joins stop
    // at the first entry that isn't one. Turning entries can produce the same end twice, so
    // duplicates are dropped last. The list is changed in place, so this is meant to run once.
    const Arr<OffsetEndInfo>& merge() {
        measureEnd();
        removeDepartedElements();
        findPlacesOfSideJoins();
        moveSideJoinsForward();
        filterEndJoins();
        moveEndJoinsBeforeMember();
        turnSideJoinsIntoEndJoinsOfOthers();
        turnSideJoinsIntoRecordedEndJoins();
        dropDuplicates();
        return m_joined;
    }

private:
    // GoesReported also adds the entry to the caller's list of removed elements, so that steps can
    // watch for its return. Goes drops it silently and is used for a side that gives way to
    // another side.
    enum class Verdict { Stays, Goes, GoesReported };

    void measureEnd();
    void removeDepartedElements();
    Verdict settle(int index);
    Verdict judge(int index, const Element& other, XYZ* direction) const;
    Verdict checkReach(int index, const Element& other, bool isStructure, bool hasCarrier, XYZ* direction) const;
    bool isInBoxOf(const FamilyInstance& other) const;
    bool settleSide(int index, const XYZ& direction);
    bool isParallelAtEnd(int side, const XYZ& direction) const;
    void findPlacesOfSideJoins();
    void moveSideJoinsForward();
    void filterEndJoins();
    void moveEndJoinsBeforeMember();
    void turnSideJoinsIntoEndJoinsOfOthers();
    bool turnIntoEndJoinOf(int later, int* side);
    void turnSideJoinsIntoRecordedEndJoins();
    bool findRecordedEnd(int side, int* end) const;
    void dropDuplicates();

    Element* find(ElementId id) const { return m_member.getDocument()->getElement(id); }
    Element* elementAt(int index) const { return find(m_joined[index].getElementId()); }
    // Null unless the element has a curve. The methods that turn entries use the driver and the
    // curve without testing them, so they rely on this check having been made.
    const Element* drivenElementAt(int index) const {
        const Element* element = elementAt(index);
        return element && element->getCurveDriver() && element->getCurveDriver()->getCurve() ? element : nullptr;
    }
    bool isAtOneHeight(const Element* a, const Element* b) const;
    bool isSideAtHeightOf(int side, int index) const;
    Arr<EndInfo> getJoinedTo(const Element& element, int end) const;
    bool turnIntoEndJoin(int index, int other);
    bool turnEitherIntoEndJoin(int later, int earlier);
    void move(int from, int to, bool onlyEnd = false);
    int countSideEntriesFrom(int first, int last) const;

    const FamilyInstance& m_member;
    const CurveDriver& m_driver;
    const int m_end;
    const bool m_isAdjusted, m_forParents;
    Arr<EndInfo>* m_removed;

    Arr<OffsetEndInfo> m_joined;
    int m_numCurrent = 0;  // entries after these are only recorded
    int m_self = -1;       // the member's position among the current ones
    // The parent recorded with the member's own entry. Stays invalid if the member isn't in the
    // list.
    ElementId m_ownParent;
    bool m_hasCarrier = false;
    // m_point isn't fixed: turnIntoEndJoin shifts it along m_normal to the height of the ends that
    // it tests.
    XYZ m_point, m_direction, m_normal;  // of the end
    // The full width including one tolerance, so it has to be halved before it is compared with
    // distances from the line.
    double m_width = 0;
    kvo::Map<ElementId, ElementId> m_before;  // the entry before each side join
    // Recorded ends whose joint contains an end of the member. Filled by filterEndJoins for
    // moveEndJoinsBeforeMember.
    kvo::Set<EndInfo> m_joinedToEnd;
};

// ---- Collecting the entries ----------------------------------------------------------------------------------------

void JoinedEndsMerge::takeConcrete(const ConcreteJoinGStep& step, const Arr<EndInfo>& current) {
    Arr<EndInfo> joined = expandWallSideJoins(m_member, current, m_end);
    step.copyGeomJoinedFromStep(&joined, false);
    for (const EndInfo& info : joined)
        m_joined.push_back(OffsetEndInfo(info));
    m_numCurrent = current.size();
}

void JoinedEndsMerge::takeAdjusted(const AdjustEndGStep& step, const Arr<EndInfo>& current) {
    Arr<OffsetEndInfo> records;
    step.copyGeomJoinedFromStep(&records, false);
    for (const EndInfo& info : current) {
        // Records are matched by element only, because the element may now be joined at another
        // place. If 7 is recorded at end 0 with offset 0.2 and is now joined at end 1, the entry
        // becomes end 1 with offset 0.2.
        const OffsetEndInfo* known = std::find_if(records.begin(), records.end(), [&](const OffsetEndInfo& record) {
            return record.getElementId() == info.getElementId();
        });
        const bool isKnown = known != records.end();
        m_joined.push_back(OffsetEndInfo(EndInfo(info.getElementId(), info.getEnd()),
                                         isKnown ? known->getOffset() : OffsetEndInfo::Unset));
        // A record that has been used is erased, so the rest, appended below, are the elements
        // that are only recorded.
        if (isKnown)
            records.erase(known);
    }
    m_joined.append(records);
    m_numCurrent = current.size();
}

void JoinedEndsMerge::measureEnd() {
    const auto isSelf = [&](const OffsetEndInfo& entry) { return entry.getElementId() == m_member.getId(); };
    const OffsetEndInfo* self = std::find_if(m_joined.begin(), m_joined.end(), isSelf);
    if (self != m_joined.end())
        m_ownParent = self->getParentId();
    const int place = static_cast<int>(self - m_joined.begin());
    // The member's position is needed only for moving recorded entries in front of it, so it stays
    // -1 if there are none. Entries before m_numCurrent aren't removed by removeDepartedElements,
    // so the position remains valid there.
    if (m_joined.size() > m_numCurrent && place < m_numCurrent)
        m_self = place;
    // Only the concrete step measures at the insertion curve. The adjusted step uses the driver's
    // curve even if the member is justified.
    const bool isPositioned = !m_isAdjusted && GeomPosUtil::isGeomJustificationEnabledForElement(&m_member);
    const GCurve* curve = isPositioned ? GeomPosUtil::getInsertionCurve(&m_driver) : m_driver.getCurve();
    curve->evaluate(m_end, true, &m_point, &m_direction);
    m_driver.getNormal(&m_member, &m_normal);
    m_width = m_driver.getJoinWidth(&m_member) + kVecTolerance;
    m_hasCarrier = m_member.hasCarrier(m_end);
}

// ---- Recorded elements that have moved away ------------------------------------------------------------------------

void JoinedEndsMerge::removeDepartedElements() {
    // The index advances only if the entry stays, because a removal brings the next entry to the
    // same position.
    for (int i = m_numCurrent; i < m_joined.size();) {
        const Verdict verdict = settle(i);
        if (verdict == Verdict::Stays) {
            ++i;
            continue;
        }
        if (verdict == Verdict::GoesReported && m_removed)
            m_removed->push_back(m_joined[i].getEndInfo());
        m_joined.removeAt(i);
    }
}

// Decides whether an entry stays. May first turn side joins into end joins.
JoinedEndsMerge::Verdict JoinedEndsMerge::settle(int index) {
    const Element* other = elementAt(index);
    // The member itself and elements that can't be found aren't judged and keep their entries.
    if (!other || other->getId() == m_member.getId())
        return Verdict::Stays;
    XYZ direction;
    if (const Verdict verdict = judge(index, *other, &direction); verdict != Verdict::Stays)
        return verdict;
    // The direction is zero if the reach wasn't tested, which includes each merge for parents, or
    // if the element has no curve. Sides aren't compared with each other then.
    if (isSideEntry(m_joined[index]) && !vecAlmostEqual(direction, XYZ()) && !settleSide(index, direction))
        return Verdict::Goes;
    XYZ ends[2];
    const CurveDriver* driver = other->getCurveDriver();
    // An element whose ends coincide has no length left to join to. If its ends can't be
    // determined, it stays.
    return driver && !driver->getEnds(&ends[0], &ends[1]) && vecDist(ends[0], ends[1]) < kVecTolerance
               ? Verdict::GoesReported
               : Verdict::Stays;
}

// Also returns the direction of the element at the end; zero if it isn't needed.
JoinedEndsMerge::Verdict JoinedEndsMerge::judge(int index, const Element& other, XYZ* direction) const {
    const OffsetEndInfo& entry = m_joined[index];
    const CurveDriver* driver = other.getCurveDriver();
    const auto* inst = asKindOf<FamilyInstance>(&other);
    // Framing counts only if it has a curve, while columns and footings count with or without one.
    const bool isStructure =
        inst && ((driver && inst->getCategoryId() == OST_StructuralFraming) || isColumnOrFooting(inst));
    const bool hasCarrier = isStructure && !isSideEntry(entry) && inst->hasCarrier(entry.getEnd());
    if (!StructJoinCleanup::shouldHaveJoinGeometryCleaned(&other) || !mayRelyOn(&m_member, &other))
        return Verdict::GoesReported;
    // A wall can also be joined at a control between its ends. Such a control may have disappeared
    // since it was recorded, and then the entry refers to nothing.
    if (driver && asKindOf<VWall>(&other) && isBetweenEnds(entry.getEnd())) {
        Arr<int> controls;
        driver->getControlParamIds(&controls);
        if (!controls.contains(entry.getEnd()))
            return Verdict::GoesReported;
    }
    // For parents, the result mustn't depend on whether the element reaches the end at the moment.
    // The direction then stays zero.
    if (!m_forParents)
        if (const Verdict verdict = checkReach(index, other, isStructure, hasCarrier, direction);
            verdict != Verdict::Stays)
            return verdict;
    const ElementId parent = entry.getParentId();
    // The adjusted step compares with the recorded parent: the element goes if that parent no
    // longer carries its end. The concrete step has no such record, so an end join goes if the
    // member's end has a carrier but the other end has none.
    const bool hasLeftColumn = m_isAdjusted
                                   ? isStructure && parent.isValid() && !inst->isCarriedBy(parent, entry.getEnd())
                                   : isStructure && !isSideEntry(entry) && m_hasCarrier && !hasCarrier;
    return hasLeftColumn ? Verdict::GoesReported : Verdict::Stays;
}

// Whether the element still reaches the end. Also returns its direction there; zero if it has no curve.
JoinedEndsMerge::Verdict JoinedEndsMerge::checkReach(int index, const Element& other, bool isStructure, bool hasCarrier,
                                                     XYZ* direction) const {
    const OffsetEndInfo& entry = m_joined[index];
    const CurveDriver* driver = other.getCurveDriver();
    const ElementId parent = entry.getParentId();
    // Ends on a column needn't meet along their lines, so they skip the curve test and are
    // compared by height and box further down. In the adjusted step, this concerns entries whose
    // parent differs from the member's own.
    const bool isHeldByCurve = m_isAdjusted ? !parent.isValid() || parent == m_ownParent : !hasCarrier;
    if (driver && (asKindOf<VWall>(&other) || (isStructure && isHeldByCurve))) {
        const GCurve* curve = driver->getCurve();
        if (!curve)
            return Verdict::Stays;
        double param = 0.5;
        curve->projectPoint(m_point, nullptr, &param, true);
        // The end nearest to the member is tested if its point projects beyond the curve. A
        // parameter of 1.2 gives end 1 and the tangent at 1.0; 0.4 keeps the recorded end and
        // takes the tangent at 0.4.
        const int nearest = param < 0 ? 0 : param > 1 ? 1 : entry.getEnd();
        *direction = curve->getTangent(std::clamp(param, 0.0, 1.0));
        // Only end joins get the member's width as additional room, since two ends can meet beside
        // each other's line.
        if (isSideEntry(entry)
                ? !joinIntersectsElem(&other, nearest, &m_member, m_end, kVecTolerance)
                : !joinIntersectsElem(&other, entry.getEnd(), &m_member, m_end, kVecTolerance, nullptr, m_width))
            return Verdict::GoesReported;
    }
    if (!isStructure)
        return Verdict::Stays;
    const auto& inst = static_cast<const FamilyInstance&>(other);
    // A column or footing without a curve can only be tested by its box, and only if its symbol
    // has been computed.
    if (!driver && inst.getComputedSymbol() && !isInBoxOf(inst))
        return Verdict::GoesReported;
    // The height of the other end must still overlap the member's box within kJoinReach, even if
    // the curve test above has passed or was skipped.
    if ((m_isAdjusted ? parent.isValid() && !isSideEntry(entry) : hasCarrier) &&
        !FamInstUtil::doesEndZSpanIntersectBBox(&inst, entry.getEnd(), &m_member, kJoinReach, nullptr))
        return Verdict::GoesReported;
    return Verdict::Stays;
}

// Whether the end is in the bounding box of a column or foundation. A beam may be above or below its line.
bool JoinedEndsMerge::isInBoxOf(const FamilyInstance& other) const {
    // The adjusted step also tries the ends of two vertically shifted curves, and one point inside
    // is enough. A shift that can't be computed is left out.
    Arr<XYZ> points{m_driver.getCurve()->getEnd(m_end)};
    for (const auto vertical : {VCurveShiftDir::Enum(1), VCurveShiftDir::Enum(2)}) {
        Owner<GCurve> curve;
        if (m_isAdjusted &&
            !GeomPosUtil::computeJustifiedCurveShifted(&m_member, curve, vertical, HCurveShiftDir::Enum(0)) && curve)
            points.push_back(curve->getEnd(m_end));
    }
    XYZ low, high;
    other.getComputedSymbol()->getBBox(&low, &high);
    const Outline box(low, high);
    // The box is in the symbol's own coordinates, so the points are mapped back through the
    // instance's transform before the test.
    const Trf toOther = other.getTrf().invert();
    return std::any_of(points.begin(), points.end(),
                       [&](const XYZ& point) { return box.contains(toOther.mapPoint(point), kJoinReach); });
}

// An end stops at a single side. Others stay only if they are parallel to it, or if the two meet at an end.
bool JoinedEndsMerge::settleSide(int index, const XYZ& direction) {
    // Only earlier sides are compared, so of two crossing sides the first in the list wins.
    // Because joined elements precede recorded ones, a recorded side can't displace a joined one
    // here.
    for (int i = 0; i < index; ++i) {
        if (!isSideAtHeightOf(i, index))
            continue;
        // This has to be tried before the parallel test, because it may change either entry, and
        // two elements that meet at an end may both stay at any angle.
        const bool meetsAtEnd = turnEitherIntoEndJoin(index, i);
        if (!meetsAtEnd && !isParallelAtEnd(i, direction))
            return false;
    }
    return true;
}

// The side must have a curve, which isSideAtHeightOf has checked for the caller. Both senses count
// as parallel.
bool JoinedEndsMerge::isParallelAtEnd(int side, const XYZ& direction) const {
    const GCurve* curve = elementAt(side)->getCurveDriver()->getCurve();
    double param = 0.5;
    curve->projectPoint(m_point, nullptr, &param, true);
    return vecsAreParallel(curve->getTangent(std::clamp(param, 0.0, 1.0)), direction) != 0;
}

// ---- Side joins ----------------------------------------------------------------------------------------------------

// If the other element is joined to an end of this one and the member ends there, too, the member meets that end and
// not the side. The two may be at different heights, so the height of that end is used from then on, whatever the
// answer.
bool JoinedEndsMerge::turnIntoEndJoin(int index, int other) {
    // Both entries must have passed drivenElementAt. The other entry isn't changed here, only
    // looked up in the joints of this element.
    const Element& element = *elementAt(index);
    const CurveDriver& driver = *element.getCurveDriver();
    Arr<int> controls;
    driver.getControlParamIds(&controls);
    for (const int control : controls) {
        const CDJoinInfo* join = nullptr;
        // Skips controls along the side, controls without a joint, and joints that the other entry
        // isn't part of.
        if (isSide(control) || driver.getConstControlJoinInfo(control, &join) ||
            join->find(m_joined[other].getEndInfo()) < 0)
            continue;
        XYZ point, direction;
        driver.getPntAndTangAtControl(control, &point, &direction, false);
        // Removes the part of the distance that lies along the normal. With a vertical unit
        // normal, a point at height 3.0 and a control at 2.4, the point moves down by 0.6 and
        // keeps its place in plan.
        m_point -= vecDot(m_point - point, m_normal) * m_normal;
        if (!isInsideIntersectingWidth(m_point, m_direction, m_width * 0.5 + kVecTolerance, point, direction,
                                       driver.getJoinWidth(&element) * 0.5 + kVecTolerance, false))
            continue;
        // The new entry takes over neither the offset nor the parent of the side join.
        m_joined[index] = OffsetEndInfo(EndInfo(element.getId(), control));
        return true;
    }
    return false;
}

// An end of the later one is preferred.
bool JoinedEndsMerge::turnEitherIntoEndJoin(int later, int earlier) {
    // The second attempt is made only if the first fails, and it then starts from the height that
    // the first has left in m_point.
    return turnIntoEndJoin(later, earlier) || turnIntoEndJoin(earlier, later);
}

void JoinedEndsMerge::findPlacesOfSideJoins() {
    for (int i = m_numCurrent; i < m_joined.size(); ++i) {
        if (!isSideEntry(m_joined[i]) || !drivenElementAt(i))
            continue;
        bool isAtEnd = false;
        // Each earlier side is tried, even after one has succeeded, because several of them may
        // meet an end of this element.
        for (int k = 0; k < i; ++k)
            if (isSideAtHeightOf(k, i))
                isAtEnd |= turnEitherIntoEndJoin(i, k);
        // Remembers the predecessor before moveSideJoinsForward takes the entry away from it. If
        // the entry later turns out to be an end join, turnSideJoinsIntoRecordedEndJoins puts it
        // back behind that element.
        if (i > 0)
            m_before[m_joined[i].getElementId()] = m_joined[i - 1].getElementId();
        // If an end was found, some entry may have stopped being a side join, so the remaining
        // side joins are closed up at the front.
        for (int k = 0; isAtEnd && k < i; ++k)
            if (isSideEntry(m_joined[k]))
                move(k, countSideEntriesFrom(0, k), true);
    }
}

void JoinedEndsMerge::moveSideJoinsForward() {
    for (int i = m_numCurrent; i < m_joined.size(); ++i) {
        // `first` is the position behind the leading side joins. If it equals i, everything before
        // this entry is a side join and it is already in place.
        const int first = countSideEntriesFrom(0, i);
        if (!isSideEntry(m_joined[i]) || first == i)
            continue;
        move(i, first, true);
        // An entry inserted at or before the member pushes the member back by one.
        m_self += m_self != -1 && first <= m_self;
        // An entry inserted among the joined ones extends that range, so that the range still ends
        // at the same element. The loop index isn't affected, as the entry comes from position i.
        m_numCurrent += first < m_numCurrent;
    }
}

// ---- End joins -----------------------------------------------------------------------------------------------------

Arr<EndInfo> JoinedEndsMerge::getJoinedTo(const Element& element, int end) const {
    // The two steps compare heights differently, here as in isAtOneHeight.
    return getFilteredElemsAtControlJoin(
        &element, end, {.atOneHeight = !m_isAdjusted, .overlappingInHeight = m_isAdjusted, .cleanedUp = true});
}

void JoinedEndsMerge::filterEndJoins() {
    for (int i = m_numCurrent; i < m_joined.size(); ++i) {
        const OffsetEndInfo& entry = m_joined[i];
        const Element* other = elementAt(i);
        const auto* inst = asKindOf<FamilyInstance>(other);
        // Leaves entries alone whose joint says nothing about this end: side joins, elements
        // joined as a whole, those without a curve, and ends held by a column.
        if (isSideEntry(entry) || isJoinedAsWhole(entry.getEndInfo()) || !other || !other->getCurveDriver() ||
            (m_isAdjusted ? entry.getParentId().isValid() : inst && inst->hasCarrier(entry.getEnd())))
            continue;
        const Arr<EndInfo> joined = getJoinedTo(*other, entry.getEnd());
        // An empty joint means that the recorded end is no longer joined to anything, and the
        // entry is dropped without being reported. Stepping back makes the loop check the entry
        // that moves up.
        if (joined.empty())
            m_joined.removeAt(i--);
        else if (std::any_of(joined.begin(), joined.end(), [&](const EndInfo& info) {
                     return info.getElementId() == m_member.getId() && !info.isSide();
                 }))
            m_joinedToEnd.insert(entry.getEndInfo());
    }
}

void JoinedEndsMerge::moveEndJoinsBeforeMember() {
    // Each entry takes the member's position and pushes it back by one, which keeps the recorded
    // order. With the member at 1 and such entries at 3 and 4, they end up at 1 and 2, and the
    // member at 3.
    for (int i = m_numCurrent; m_self != -1 && i < m_joined.size(); ++i)
        if (m_joinedToEnd.count(m_joined[i].getEndInfo()))
            move(i, m_self++);
}

// ---- Side joins that are end joins of other members ----------------------------------------------------------------

void JoinedEndsMerge::turnSideJoinsIntoEndJoinsOfOthers() {
    // For each leading side join, the end joins are searched from the back. The search stops at
    // the first entry that is a side, is joined as a whole or has a parent, or as soon as the side
    // has been turned.
    for (int side = 0; side < m_joined.size() && isSideEntry(m_joined[side]); ++side)
        for (int later = m_joined.size() - 1; later > side; --later) {
            const OffsetEndInfo& entry = m_joined[later];
            if (isSideEntry(entry) || isJoinedAsWhole(entry.getEndInfo()) || entry.getParentId().isValid() ||
                turnIntoEndJoinOf(later, &side))
                break;
        }
}

// True if the later element is joined to an end of this one. The entry may then move back in the list, in which case
// `side` is adjusted so that its old position is checked again.
bool JoinedEndsMerge::turnIntoEndJoinOf(int later, int* side) {
    const Element* other = elementAt(later);
    if (!other || !other->getCurveDriver())
        return false;
    const Arr<EndInfo> joined = getJoinedTo(*other, m_joined[later].getEnd());
    const EndInfo* atEnd = std::find_if(joined.begin(), joined.end(), [&](const EndInfo& info) {
        return info.getElementId() == m_joined[*side].getElementId() && !info.isSide();
    });
    if (atEnd == joined.end())
        return false;
    // Only the end is replaced; the offset and the parent of the entry are kept.
    m_joined[*side].setEndInfo(EndInfo(atEnd->getElementId(), atEnd->getEnd()));
    // If the later element comes first in its own joint, it also comes first here.
    if (joined[0] == m_joined[later].getEndInfo())
        std::swap(m_joined[*side], m_joined[later]);
    // Keeps the side joins together at the front by moving the new end join behind them. With side
    // 0 turned and sides at 1 and 2, firstEnd is 3 and the entry moves to 2. `side` becomes -1,
    // and the caller's loop continues at 0.
    const int firstEnd = *side + 1 + countSideEntriesFrom(*side + 1, later);
    if (firstEnd >= *side + 2) {
        move(*side, firstEnd - 1);
        --*side;
    }
    return true;
}

void JoinedEndsMerge::turnSideJoinsIntoRecordedEndJoins() {
    for (int i = 0; i < m_joined.size() && isSideEntry(m_joined[i]); ++i) {
        const Element* element = drivenElementAt(i);
        int end = 0;
        // A record alone isn't enough: the member must still meet the element at that end.
        if (!element || !findRecordedEnd(i, &end) || !joinIntersectsElem(element, end, &m_member, m_end, kVecTolerance))
            continue;
        // Without a known predecessor, the entry goes directly behind the remaining side joins.
        int next = i + 1 + countSideEntriesFrom(i + 1, m_joined.size());
        // The predecessor is searched only from there on, so the entry can't end up among the side
        // joins.
        if (const ElementId* before = kvo::find(m_before, element->getId()))
            for (int k = next; k < m_joined.size(); ++k)
                if (m_joined[k].getElementId() == *before) {
                    next = k + 1;
                    break;
                }
        // The target is next - 1 because removing the entry moves the later ones up. With the
        // entry at 0 and its predecessor at 3, next is 4 and the entry is inserted at 3, directly
        // behind the predecessor.
        const bool moves = next - 1 != i;
        // The offset survives, but the parent is cleared if the entry changes its place.
        m_joined[i] = OffsetEndInfo(EndInfo(element->getId(), end), m_joined[i].getOffset(),
                                    moves ? ElementId() : m_joined[i].getParentId());
        move(i, next - 1);
        // After a move, another entry is at position i and has to be checked as well.
        i -= moves;
    }
}

// Finds the end of the element whose step has recorded one of the later entries.
bool JoinedEndsMerge::findRecordedEnd(int side, int* end) const {
    const Element* element = elementAt(side);
    // The result is in *end when this returns true. After a failed search it is 2, which isn't an
    // end, so callers must test the return value first.
    for (*end = 0; *end < 2; ++*end) {
        Arr<EndInfo> records;
        // Each kind of step reads only records of its own kind, and an end without such a step has
        // none.
        if (const auto* step = m_isAdjusted ? nullptr : ConcreteJoinGStep::getConcreteJoinGStep(element, *end))
            records = step->getGeomJoined();
        if (const auto* step = m_isAdjusted ? AdjustEndGStep::getAdjustEndGStep(element, *end) : nullptr)
            records = EndInfoListRef(step->getGeomJoined()).copy();
        for (const EndInfo& record : records)
            for (int i = side + 1; i < m_joined.size(); ++i) {
                if (isSideEntry(m_joined[i]))
                    continue;
                if (m_joined[i].getEndInfo() == record)
                    return true;
                if (m_joined[i].getEndInfo() == EndInfo(m_member.getId(), *end))
                    break;
            }
    }
    return false;
}

void JoinedEndsMerge::dropDuplicates() {
    kvo::Set<EndInfo> seen;
    // Entries are compared by element and end, so one element may remain at both ends. The first
    // of several equal entries is kept, with its offset and parent.
    for (int i = 0; i < m_joined.size();)
        if (seen.insert(m_joined[i].getEndInfo()).second)
            ++i;
        else
            m_joined.removeAt(i);
}

// ---- Helpers -------------------------------------------------------------------------------------------------------

bool JoinedEndsMerge::isAtOneHeight(const Element* a, const Element* b) const {
    return m_isAdjusted ? elemsOverlapInHeight(a, b) : doVerticalRangesOverlap(a, b);
}

// Both elements must have curves, and only `side` has to be a side join. The callers depend on
// this before they use the drivers.
bool JoinedEndsMerge::isSideAtHeightOf(int side, int index) const {
    const Element *element = drivenElementAt(index), *other = drivenElementAt(side);
    return isSideEntry(m_joined[side]) && element && other && isAtOneHeight(element, other);
}

int JoinedEndsMerge::countSideEntriesFrom(int first, int last) const {
    int i = first;
    while (i < last && isSideEntry(m_joined[i]))
        ++i;
    return i - first;
}

// `to` counts positions after the removal: moving 1 to 3 in A, B, C, D gives A, C, D, B. With
// onlyEnd, the offset and the parent are dropped.
void JoinedEndsMerge::move(int from, int to, bool onlyEnd) {
    if (from == to)
        return;
    // A copy is needed because removeAt takes the original out of the list.
    const OffsetEndInfo entry = m_joined[from];
    m_joined.removeAt(from);
    m_joined.insertAt(to, onlyEnd ? OffsetEndInfo(EndInfo(entry.getElementId(), entry.getEnd())) : entry);
}

}  // namespace

void ConcreteJoinGStep::mergeEndInfosWithGeomJoined(const FamilyInstance* inst, const Arr<EndInfo>* current, int end,
                                                    Arr<EndInfo>* merged, Arr<EndInfo>* removed, bool forParents) {
    // After a failed assertion the output isn't touched, so it may still hold what the caller had
    // in it.
    if (!A_ASSERT(inst && current && merged && isEnd(end)) || !A_ASSERT(inst->getCurveDriver()))
        return;
    merged->clear();
    const ConcreteJoinGStep* step = getConcreteJoinGStep(inst, end);
    // An end without this step gives an empty list, even if elements are joined to it now.
    if (!step)
        return;
    JoinedEndsMerge merge(*inst, end, false, forParents, removed);
    merge.takeConcrete(*step, *current);
    *merged = EndInfoListRef(merge.merge()).copy();
}

void AdjustEndGStep::mergeEndInfosWithGeomJoined(const FamilyInstance* inst, const Arr<EndInfo>* current, int end,
                                                 Arr<OffsetEndInfo>* merged, Arr<EndInfo>* removed, bool forParents) {
    if (!A_ASSERT(inst && current && merged && isEnd(end)) || !A_ASSERT(inst->getCurveDriver()))
        return;
    merged->clear();
    const AdjustEndGStep* step = getAdjustEndGStep(inst, end);
    // As for concrete ends, the result stays empty without a step, and `current` isn't copied into
    // it.
    if (!step)
        return;
    JoinedEndsMerge merge(*inst, end, true, forParents, removed);
    merge.takeAdjusted(*step, *current);
    *merged = merge.merge();
}
