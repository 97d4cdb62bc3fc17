// Chooses, among the elements joined at a member's end, the two that bound it on either side, and
// returns their indices in the caller's records. NeighbourSearch first takes the member's point,
// direction, normal and height range; add then turns each usable record into angles and an overlap
// in height. The searches read that list and hand out pointers into the vector, so all records
// must be added before the first search. findOpenSide may replace the nearest two with the bounds
// of the free space.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "Joins/JoinNeighbours.h"

#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <numbers>
#include <vector>

namespace {

constexpr double HalfTurn = std::numbers::pi;
constexpr double FullTurn = 2 * HalfTurn;
constexpr double AlongMember = HalfTurn / 1800;  // a tenth of a degree

// Differences within the tolerance count as equal, so nearly equal angles do not change places
// through rounding.
bool isMore(double a, double b) { return a > b + c_vecTolerance; }

// One that lies along the member is beyond both of its sides, and so has an angle for either.
struct Neighbour {
    // The place in the caller's records, not in m_found, which has gaps where add passes over a
    // record.
    int index = -1;
    ElementId id;
    double angleAsFirst = 0, angleAsSecond = 0;
    double overlap = 0;  // in height
    bool isSide = false, isStraightOn = false;

    // The best first neighbour stands at 270 degrees, the best second one at 90; one at 240 is 30
    // away as first and 150 away as second.
    double getDistanceAsFirst() const { return std::fabs(angleAsFirst - 1.5 * HalfTurn); }
    double getDistanceAsSecond() const { return std::fabs(angleAsSecond - 0.5 * HalfTurn); }
};

// Where a member points at its end.
bool getOutwardDirection(const CurveDriver& driver, int end, XYZ* direction) {
    if (driver.getTangAtControl(end, direction, true, true))
        return false;
    // Where the tangent at the control runs the same way as the curve, it is turned round.
    if (driver.isTangAtControlSameAsCurve(end))
        *direction = -*direction;
    return true;
}

class NeighbourSearch {
public:
    NeighbourSearch(const FamilyInstance& member, int end) : m_member(member) {
        const CurveDriver& driver = *member.getCurveDriver();
        driver.getControlPnt(end, &m_point);
        getOutwardDirection(driver, end, &m_direction);
        driver.getNormal(&member, &m_normal);
        getElemZSpan(&member, m_span);
    }

    void add(int index, const EndInfo& info) {
        const Element* element = m_member.Element::getADocument()->getElement(info.getElementId());
        // The member's own record gives no driver here and is passed over, as is an element that
        // no longer exists.
        const CurveDriver* driver = element && element->getId() != m_member.getId() ? element->getCurveDriver() : nullptr;
        Neighbour found{.index = index, .id = info.getElementId(), .isSide = info.isSide()};
        XYZ direction;
        // Walls, framing and columns count. One that the member meets along its side is measured
        // at the projected point, any other at its own joined end.
        if (!driver || (!asKindOf<VWall>(element) && element->getCategoryId() != OST_StructuralFraming &&
                        element->getCategoryId() != OST_StructuralColumns) ||
            (info.isSide() ? driver->getTangAtPntProj(m_point, &direction, true, nullptr) != Err_Success
                           : !getOutwardDirection(*driver, info.getEnd(), &direction)))
            return;
        const double angle = vecAngle(m_direction, direction, m_normal);
        found.angleAsFirst = found.angleAsSecond = angle;
        // A crossing element gets two angles half a turn apart. With end 2 and an angle of 90
        // degrees it counts as 270 for first and 90 for second; with another side code and 270 it
        // comes to the same pair.
        if (found.isSide) {
            // It goes on both ways. Which side the member is on says which way is which.
            (info.getEnd() == 2 ? found.angleAsFirst : found.angleAsSecond) += info.getEnd() == 2 ? HalfTurn : -HalfTurn;
        } else {
            found.isStraightOn = almostEqual(angle, HalfTurn);
            // One that lies on the member must come last on either side. At 0 degrees it would be
            // just 90 away from the best second place; as 359.9 it is 269.9 away. Close to 360 the
            // first angle becomes 0.1 for the same reason.
            if (angle < AlongMember)
                found.angleAsSecond = FullTurn - AlongMember;
            else if (angle > FullTurn - AlongMember)
                found.angleAsFirst = AlongMember;
        }
        double span[2];
        // Height ranges that do not meet give 0, not a negative overlap. If the range can't be
        // found, the overlap stays 0 too, and the neighbour is still kept.
        if (!getElemZSpan(element, span))
            found.overlap = std::max(0.0, std::min(m_span[1], span[1]) - std::max(m_span[0], span[0]));
        m_found.push_back(found);
    }

    // At equal distance from 270 degrees the smaller angle wins, so 240 goes before 300. At equal
    // angles the greater overlap decides, then the id.
    const Neighbour* findFirst() const {
        return findBest([&](const Neighbour& one, const Neighbour& best) {
            const double nearer = best.getDistanceAsFirst() - one.getDistanceAsFirst();
            if (!almostEqual(nearer, 0))
                return nearer > 0;
            if (!almostEqual(one.angleAsFirst, best.angleAsFirst))
                return one.angleAsFirst < best.angleAsFirst;
            // The last resort compares with the member's id, in the opposite sense to findSecond.
            // With member 7 and neighbours 5 and 9 at one place, 9 becomes first and 5 second,
            // whatever their order in the list.
            return almostEqual(one.overlap, best.overlap) ? one.id >= m_member.getId() : one.overlap > best.overlap;
        });
    }
    // Mirror image of findFirst: at equal distance from 90 degrees the greater angle wins, so 120
    // goes before 60.
    const Neighbour* findSecond() const {
        return findBest([&](const Neighbour& one, const Neighbour& best) {
            const double nearer = best.getDistanceAsSecond() - one.getDistanceAsSecond();
            if (!almostEqual(nearer, 0))
                return nearer > 0;
            if (!almostEqual(one.angleAsSecond, best.angleAsSecond))
                return one.angleAsSecond > best.angleAsSecond;
            return almostEqual(one.overlap, best.overlap) ? one.id <= m_member.getId() : one.overlap > best.overlap;
        });
    }
    // Of the others; null: there are none.
    const Neighbour* findLeast(const Neighbour* except) const {
        return findBest([&](const Neighbour& one, const Neighbour& best) {
            return isMore(best.angleAsFirst, one.angleAsFirst) ||
                   (almostEqual(one.angleAsFirst, best.angleAsFirst) && one.overlap > best.overlap);
        }, except);
    }
    const Neighbour* findGreatest(const Neighbour* except) const {
        return findBest([&](const Neighbour& one, const Neighbour& best) {
            return isMore(one.angleAsSecond, best.angleAsSecond) ||
                   (almostEqual(one.angleAsSecond, best.angleAsSecond) && one.overlap > best.overlap);
        }, except);
    }

    // The two between which more than half a turn is free, beyond the member; null where the member itself is next.
    bool findOpenSide(const Neighbour** first, const Neighbour** second) const {
        // The free space starts as the full turn from the member round to itself, and each
        // neighbour narrows it from one end or the other. With 60 and 300 degrees, 240 remain
        // free; a third at 180 would leave 120 on either side, and the answer is false.
        double from = 0, to = FullTurn;
        *first = *second = nullptr;
        for (const Neighbour& one : m_found) {
            if (one.isSide || one.isStraightOn)
                return false;
            const bool isOnly = &one == &m_found[0];  // so far
            // It lies between the member and a bound already found, and so does not narrow the
            // free space.
            if (isMore(from, one.angleAsFirst) || isMore(one.angleAsSecond, to))
                continue;
            // Two at the same bound: the one with more overlap in height stands for both, and the
            // bound does not move.
            if (!isOnly && almostEqual(from, one.angleAsFirst)) {
                if (*second && isMore(one.overlap, (*second)->overlap))
                    *second = &one;
            } else if (!isOnly && almostEqual(to, one.angleAsSecond)) {
                if (*first && isMore(one.overlap, (*first)->overlap))
                    *first = &one;
            } else if (isOnly ? one.angleAsSecond < HalfTurn : isMore(to - one.angleAsFirst, HalfTurn)) {
                *second = &one;
                from = one.angleAsFirst;
            } else if (isOnly || isMore(one.angleAsSecond - from, HalfTurn)) {
                *first = &one;
                to = one.angleAsSecond;
            } else {
                return false;
            }
        }
        return true;
    }

private:
    template <class IsBetter>
    const Neighbour* findBest(IsBetter isBetter, const Neighbour* except = nullptr) const {
        const Neighbour* best = nullptr;
        for (const Neighbour& one : m_found)
            if (&one != except && (!best || isBetter(one, *best)))
                best = &one;
        return best;
    }

    const FamilyInstance& m_member;
    XYZ m_point, m_direction, m_normal;
    double m_span[2] = {0, 0};
    std::vector<Neighbour> m_found;
};

}  // namespace

void findJoinNeighbourIndices(const FamilyInstance* member, EndInfoListRef records, int end, int* first, int* second,
                              bool* hasOpenSide) {
    if (!A_ASSERT(member && first && second && hasOpenSide))
        return;
    *first = *second = -1;
    *hasOpenSide = true;
    // The member's own record does not count as a neighbour, so one record means that nobody else
    // is there; -1 and an open side stand.
    if (records.size() < 2)
        return;
    NeighbourSearch search(*member, end);
    for (int i = 0; i < records.size(); ++i)
        search.add(i, records[i]);
    const Neighbour *nearFirst = search.findFirst(), *nearSecond = search.findSecond(), *above = nullptr, *below = nullptr;
    if (!nearFirst)
        return;
    *hasOpenSide = search.findOpenSide(&above, &below);
    // The bounds may differ from the nearest. With 85, 110 and 300 degrees, 85 is nearest to a
    // quarter turn, but the free space runs from 110 to 300, so 110 becomes second.
    if (*hasOpenSide && above && below) {
        nearFirst = above;
        nearSecond = below;
    } else if (nearFirst == nearSecond && !nearFirst->isSide) {
        // One neighbour was best for both sides, so another takes the side that suits it less.
        // With 250 and 300 degrees, 250 wins both; being past half a turn it stays second, and 300
        // becomes first. With 60 and 110, 110 stays first and 60 becomes second. If there is no
        // other, both indices remain the same.
        if (nearSecond->angleAsSecond > HalfTurn) {
            if (const Neighbour* other = search.findLeast(nearFirst))
                nearFirst = other;
        } else if (const Neighbour* other = search.findGreatest(nearSecond)) {
            nearSecond = other;
        }
    }
    *first = nearFirst->index;
    *second = nearSecond->index;
}
