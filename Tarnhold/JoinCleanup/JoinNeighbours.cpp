// Picks, from the elements recorded at an end, the two that bound the member on either side, and
// tells whether the space opposite it is open. ViewFromEnd turns a record into an angle around the
// end, once as a candidate for the first place and once for the second. NeighbourSearch collects
// these views and compares them by angle, then by vertical overlap. findJoinNeighbourIndices
// combines its searches and returns positions in the caller's list, which stay right even if some
// records are passed over.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/JoinNeighbours.h"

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

constexpr double kHalfTurn = std::numbers::pi;
constexpr double kFullTurn = 2 * kHalfTurn;
constexpr double kAlongMember = kHalfTurn / 1800;  // a tenth of a degree

bool isMore(double a, double b) { return a > b + kVecTolerance; }

}  // namespace

// A result of XYZ() means that there is no direction; ViewFromEnd::find tests for it and passes
// over such a neighbour.
XYZ getOutwardDirection(const CurveDriver& driver, int end) {
    XYZ direction;
    if (driver.getTangAtControl(end, &direction, true, true))
        return XYZ();
    return driver.isTangAtControlSameAsCurve(end) ? -direction : direction;
}

ViewFromEnd::ViewFromEnd(const FamilyInstance& member, int end) : m_member(member) {
    const CurveDriver& driver = *member.getCurveDriver();
    driver.getControlPnt(end, &m_point);
    driver.getNormal(&member, &m_normal);
    m_direction = getOutwardDirection(driver, end);
    getElemZSpan(&member, m_span);
}

bool ViewFromEnd::find(int index, const EndInfo& info, bool withColumns, JoinNeighbour* found) const {
    const Element* element = m_member.getDocument()->getElement(info.getElementId());
    const CurveDriver* driver = element && element->getId() != m_member.getId() ? element->getCurveDriver() : nullptr;
    if (!driver || !driver->getCurve() ||
        (!asKindOf<VWall>(element) && element->getCategoryId() != OST_StructuralFraming &&
         !(withColumns && element->getCategoryId() == OST_StructuralColumns)))
        return false;
    XYZ direction;
    if (!info.isSide())
        direction = getOutwardDirection(*driver, info.getEnd());
    else if (driver->getTangAtPntProj(m_point, &direction, true, nullptr))
        return false;
    if (vecAlmostEqual(direction, XYZ()))
        return false;
    const double angle = vecAngle(m_direction, direction, m_normal);
    *found = {
        .index = index, .id = element->getId(), .angleAsFirst = angle, .angleAsSecond = angle, .isSide = info.isSide()};
    // An element that runs past is seen as if it ended here, in the direction that suits either
    // place. On the left side at 90 degrees, it counts as 270 for the first place and 90 for the
    // second.
    if (found->isSide) {
        // The side that the member is on determines the direction of the angle.
        (info.getEnd() == LeftSide ? found->angleAsFirst : found->angleAsSecond) +=
            info.getEnd() == LeftSide ? kHalfTurn : -kHalfTurn;
    } else {
        found->isStraightOn = almostEqual(angle, kHalfTurn);
        // A neighbour that lies along the member could be at the start or the end of the turn, so
        // it gets an angle for both. At 0.05 degrees it is 0.05 as first and 359.9 as second.
        if (angle < kAlongMember)
            found->angleAsSecond = kFullTurn - kAlongMember;
        else if (angle > kFullTurn - kAlongMember)
            found->angleAsFirst = kAlongMember;
    }
    double span[2];
    // Heights of 0 to 3 and 2 to 5 overlap by 1; separate ones give 0, not a negative value.
    if (!getElemZSpan(element, span))
        found->overlap = std::max(0.0, std::min(m_span[1], span[1]) - std::max(m_span[0], span[0]));
    return true;
}

namespace {

// The best first neighbour is at 270 degrees and the best second one at 90, both square to the
// member.
double getDistanceAsFirst(const JoinNeighbour& one) { return std::fabs(one.angleAsFirst - 1.5 * kHalfTurn); }
double getDistanceAsSecond(const JoinNeighbour& one) { return std::fabs(one.angleAsSecond - 0.5 * kHalfTurn); }

class NeighbourSearch {
public:
    NeighbourSearch(const FamilyInstance& member, int end, EndInfoListRef records) : m_ownId(member.getId()) {
        const ViewFromEnd view(member, end);
        JoinNeighbour found;
        for (int i = 0; i < records.size(); ++i)
            if (view.find(i, records[i], true, &found))
                m_found.push_back(found);
    }

    // At equal distance from 270 degrees the smaller angle wins, so 260 beats 280; findSecond
    // mirrors this. If angle and overlap are equal too, the ids are compared with the member's
    // own: for member 7 with neighbours 5 and 9 in the same place, 9 becomes first and 5 second,
    // in whatever order they are recorded.
    const JoinNeighbour* findFirst() const {
        return findBest([&](const JoinNeighbour& one, const JoinNeighbour& best) {
            const double nearer = getDistanceAsFirst(best) - getDistanceAsFirst(one);
            if (!almostEqual(nearer, 0))
                return nearer > 0;
            if (!almostEqual(one.angleAsFirst, best.angleAsFirst))
                return one.angleAsFirst < best.angleAsFirst;
            return almostEqual(one.overlap, best.overlap) ? one.id >= m_ownId : one.overlap > best.overlap;
        });
    }
    const JoinNeighbour* findSecond() const {
        return findBest([&](const JoinNeighbour& one, const JoinNeighbour& best) {
            const double nearer = getDistanceAsSecond(best) - getDistanceAsSecond(one);
            if (!almostEqual(nearer, 0))
                return nearer > 0;
            if (!almostEqual(one.angleAsSecond, best.angleAsSecond))
                return one.angleAsSecond > best.angleAsSecond;
            return almostEqual(one.overlap, best.overlap) ? one.id <= m_ownId : one.overlap > best.overlap;
        });
    }
    // The one with the smallest angle, except for one; null if there are none.
    const JoinNeighbour* findLeast(const JoinNeighbour* except) const {
        return findBest(
            [&](const JoinNeighbour& one, const JoinNeighbour& best) {
                return isMore(best.angleAsFirst, one.angleAsFirst) ||
                       (almostEqual(one.angleAsFirst, best.angleAsFirst) && one.overlap > best.overlap);
            },
            except);
    }
    const JoinNeighbour* findGreatest(const JoinNeighbour* except) const {
        return findBest(
            [&](const JoinNeighbour& one, const JoinNeighbour& best) {
                return isMore(one.angleAsSecond, best.angleAsSecond) ||
                       (almostEqual(one.angleAsSecond, best.angleAsSecond) && one.overlap > best.overlap);
            },
            except);
    }

    // The two neighbours on either side of a free angle of more than half a turn, opposite the member. Null on the side
    // where the member itself comes next.
    bool findOpenSide(const JoinNeighbour** first, const JoinNeighbour** second) const {
        // `from` and `to` bound the free angle, which must stay above half a turn. Neighbours at
        // 60 and 300 degrees leave 240 free and become second and first; one at 330 lies outside
        // and is passed over. With 100 and 250 only 150 would be left, so the search fails.
        double from = 0, to = kFullTurn;
        *first = *second = nullptr;
        for (const JoinNeighbour& one : m_found) {
            if (one.isSide || one.isStraightOn)
                return false;
            // The first neighbour is placed by its angle alone, without the tolerance, because
            // there is no other bound yet to compare it with.
            const bool isOnly = &one == &m_found[0];  // so far
            if (isMore(from, one.angleAsFirst) || isMore(one.angleAsSecond, to))
                continue;
            if (!isOnly && almostEqual(from, one.angleAsFirst)) {
                if (*second && isMore(one.overlap, (*second)->overlap))
                    *second = &one;
            } else if (!isOnly && almostEqual(to, one.angleAsSecond)) {
                if (*first && isMore(one.overlap, (*first)->overlap))
                    *first = &one;
            } else if (isOnly ? one.angleAsSecond < kHalfTurn : isMore(to - one.angleAsFirst, kHalfTurn)) {
                *second = &one;
                from = one.angleAsFirst;
            } else if (isOnly || isMore(one.angleAsSecond - from, kHalfTurn)) {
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
    const JoinNeighbour* findBest(IsBetter isBetter, const JoinNeighbour* except = nullptr) const {
        // The results point into `m_found`, which is filled only in the constructor, so they can
        // be compared by address while the search exists.
        const JoinNeighbour* best = nullptr;
        for (const JoinNeighbour& one : m_found)
            if (&one != except && (!best || isBetter(one, *best)))
                best = &one;
        return best;
    }

    ElementId m_ownId;
    std::vector<JoinNeighbour> m_found;
};

}  // namespace

void findJoinNeighbourIndices(const FamilyInstance* member, EndInfoListRef records, int end, int* first, int* second,
                              bool* hasOpenSide) {
    if (!A_ASSERT(member && first && second && hasOpenSide))
        return;
    *first = *second = -1;
    *hasOpenSide = true;
    // With fewer than two records, or none that can be used, the indices stay -1 and the side
    // counts as open.
    if (records.size() < 2)
        return;
    const NeighbourSearch search(*member, end, records);
    const JoinNeighbour *nearFirst = search.findFirst(), *nearSecond = search.findSecond(), *above = nullptr,
                        *below = nullptr;
    if (!nearFirst)
        return;
    *hasOpenSide = search.findOpenSide(&above, &below);
    // An open side with a neighbour at both bounds overrides the nearest ones. If one bound is the
    // member itself, the choice by angle stands.
    if (*hasOpenSide && above && below) {
        nearFirst = above;
        nearSecond = below;
    } else if (nearFirst == nearSecond && !nearFirst->isSide) {
        // One neighbour was nearest for both places, so it keeps the one that fits its half and
        // the other place goes to the next around the turn. Of 200 and 350 degrees, 200 stays
        // second and 350 becomes first; of 10 and 160, 160 stays first and 10 becomes second. If
        // there is no other, both indices are the same.
        if (nearSecond->angleAsSecond > kHalfTurn) {
            if (const JoinNeighbour* other = search.findLeast(nearFirst))
                nearFirst = other;
        } else if (const JoinNeighbour* other = search.findGreatest(nearSecond)) {
            nearSecond = other;
        }
    }
    *first = nearFirst->index;
    *second = nearSecond->index;
}
