/*
 * Joins the ends of driven curves to the ends and sides of the curves that they meet. An
 * AutoJoiner collects the curves of the whole document once, with enlarged boxes, and enters these
 * in a grid over the ground plan. Then it takes each end of each member in turn, looks up the
 * members near that point, adds those that fit to the end's present join and hands the longer list
 * to setJoin. Members that aren't asking are visited too, but a pair is only considered if one of
 * the two asks. The first error stops the run, and joins that were set before it stay.
 */
#include "Kernova/AutoJoin.h"

#include "Formex/TessEpsCntrl.h"
#include "Kernova/CurveDriver.h"
#include "Kernova/Joins.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/ElemIter.h"
#include "TovelDB/Element.h"
#include "TovelDB/ElemsCoexist.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <vector>

namespace {

struct Member {
    const Element* element;
    const CurveDriver* driver;
    Outline box;  // of the curve with its width
    bool isAsking;
};

// Finds the members near a point on the ground: their boxes are entered in the squares that they cover.
class PlanIndex {
public:
    // A square is twice as wide as the average box, so an ordinary box covers few squares: sizes
    // 2, 4 and 6 give 2 * 12 / 3 = 8. The lower limits avoid a division by zero if there are no
    // members or all boxes are points.
    explicit PlanIndex(const std::vector<Member>& members) {
        double total = 0.0;
        for (const Member& member : members)
            total += getSize(member.box);
        m_size = std::max(2.0 * total / std::max<size_t>(members.size(), 1), 1e-3);
        for (int i = 0; i < int(members.size()); ++i)
            enter(i, members[i].box);
    }

    // Visits candidates only, so the caller must still test the distance. A large member isn't in
    // any square, so none is visited twice.
    template <class Visit>
    void visitNear(const XYZ& point, Visit visit) const {
        for (int i : m_large)
            visit(i);
        const auto found = m_squares.find(getKey(getCell(point.x), getCell(point.y)));
        if (found != m_squares.end())
            for (int i : found->second)
                visit(i);
    }

private:
    static constexpr std::int64_t MaxSquares = 64;

    static double getSize(const Outline& box) {
        return std::max(box.getMax().x - box.getMin().x, box.getMax().y - box.getMin().y);
    }
    // Rounds down, not towards zero; otherwise the squares on both sides of zero would be one.
    // With a size of 8, -3 lies in square -1 and 3 in square 0.
    std::int64_t getCell(double coordinate) const { return std::int64_t(std::floor(coordinate / m_size)); }
    // Different squares can share a key: (2, 5) and (3, -999998) both give 2000011. That only adds
    // candidates, because a box with at most 64 squares never covers both.
    static std::int64_t getKey(std::int64_t x, std::int64_t y) { return x * 1000003 + y; }

    void enter(int member, const Outline& box) {
        const std::int64_t left = getCell(box.getMin().x), right = getCell(box.getMax().x);
        const std::int64_t front = getCell(box.getMin().y), back = getCell(box.getMax().y);
        // The sides are tested first, so the product stays small. A box of 10 by 7 squares passes
        // that test, but its 70 squares make it a large one.
        if (right - left >= MaxSquares || back - front >= MaxSquares ||
            (right - left + 1) * (back - front + 1) > MaxSquares) {
            m_large.push_back(member);
            return;
        }
        for (std::int64_t x = left; x <= right; ++x)
            for (std::int64_t y = front; y <= back; ++y)
                m_squares[getKey(x, y)].push_back(member);
    }

    double m_size;
    std::unordered_map<std::int64_t, std::vector<int>> m_squares;
    std::vector<int> m_large;
};

class AutoJoiner {
public:
    // The index stores positions in m_members, so that must be declared before it and must not
    // change afterwards.
    AutoJoiner(ADocument* doc, bool all, const kvo::Set<ElementId>& asking)
        : m_doc(doc), m_members(collect(*doc, all, asking)), m_index(m_members) {}

    Err joinAll() {
        for (const Member& member : m_members)
            for (int end = 0; end < 2; ++end) {
                if (member.driver->noJoinAtEnd(end))
                    continue;
                if (const Err err = joinEnd(member, end))
                    return err;
            }
        return Err_Success;
    }

private:
    static std::vector<Member> collect(const ADocument& doc, bool all, const kvo::Set<ElementId>& asking) {
        std::vector<Member> members;
        for (ElemIter it(doc); !it.isDone(); it.increment()) {
            const CurveDriver* driver = it.getElement()->getCurveDriver();
            // Later steps use the driver and its curve without asking again.
            if (!driver || !driver->getCurve())
                continue;
            Outline box;
            driver->getCurve()->addToBBox(&box);
            // An end that is joined to a side may lie half a width away from the curve. Without
            // this margin the lookup by point would miss it.
            const double reach = 0.5 * driver->getJoinWidth(it.getElement()) + TessEpsCntrl().getVertexEps();
            box.addMargin_(reach);
            members.push_back({it.getElement(), driver, box, all || asking.count(it.elementId()) > 0});
        }
        return members;
    }

    // Gives the same result in either order. One driver is enough to allow a join: -1 and 2 give
    // 2, while -1 from both keeps the two apart.
    static int getPriority(const Member& a, const Member& b) {
        return std::max(a.driver->getAutoJoinPriority(a.element, b.element),
                        b.driver->getAutoJoinPriority(b.element, a.element));
    }
    // Only the first member's driver is asked about its end, so two ends that meet need a call in
    // each direction.
    static bool canJoin(const Member& member, int end, const Member& other) {
        return member.element != other.element && getPriority(member, other) >= 0 &&
               !member.driver->shouldUnjoinEndInAutojoin(member.element, end, other.element->getId()) &&
               elemsCoexist(member.element, other.element);
    }

    Err joinEnd(const Member& member, int end) {
        const XYZ point = member.driver->getCurve()->getEnd(end);
        const double tolerance = TessEpsCntrl().getVertexEps();
        const EndInfo self(member.element->getId(), end);
        Arr<EndInfo> join;
        member.driver->getElemsAtControlJoin(end, &join);
        const int numBefore = join.size();
        Arr<EndInfo> meeting{self};
        const Member* through = nullptr;
        m_index.visitNear(point, [&](int i) {
            const Member& other = m_members[i];
            if ((!member.isAsking && !other.isAsking) || !canJoin(member, end, other))
                return;
            for (int otherEnd = 0; otherEnd < 2; ++otherEnd)
                if (vecDist(other.driver->getCurve()->getEnd(otherEnd), point) <= tolerance) {
                    // If only the other one asks, it adds this end when its own turn comes.
                    if (member.isAsking && !other.driver->noJoinAtEnd(otherEnd) && canJoin(other, otherEnd, member))
                        meeting.push_back(EndInfo(other.element->getId(), otherEnd));
                    // A member that is met at an end is not considered as a side, even if its end
                    // wasn't added.
                    return;
                }
            if (endsOnSide(member, end, other) && (!through || isPreferred(member, other, *through)))
                through = &other;
        });
        std::sort(meeting.begin(), meeting.end());
        for (const EndInfo& info : meeting)
            if (join.find(info) < 0)
                join.push_back(info);
        const bool hasSide =
            std::any_of(join.begin(), join.end(), [](const EndInfo& info) { return info.getEnd() >= 2; });
        if (through && !hasSide)
            join.insertAt(
                0, EndInfo(through->element->getId(), 2 + whichSideIsJoinOn(member.element, end, through->element)));
        // An end alone is no join, so a list must exceed one entry and its former size. Three
        // entries before and after leave the document untouched.
        return join.size() > std::max(numBefore, 1) ? setJoin(m_doc, join) : Err_Success;
    }

    // Lines without a width only meet by their ends.
    static bool endsOnSide(const Member& member, int end, const Member& other) {
        XYZ point;
        if (other.driver->getJoinWidth(other.element) <= 0.0 ||
            whichSideIsJoinOn(member.element, end, other.element, &point) < 0)
            return false;
        const GCurve& curve = *other.driver->getCurve();
        const double tolerance = TessEpsCntrl().getVertexEps();
        // A point at an end of the other curve belongs to a corner, not to the side.
        return vecDist(point, curve.getEnd(0)) > tolerance && vecDist(point, curve.getEnd(1)) > tolerance;
    }
    static bool isPreferred(const Member& member, const Member& a, const Member& b) {
        const int priorityA = getPriority(member, a), priorityB = getPriority(member, b);
        return priorityA != priorityB ? priorityA > priorityB : a.element->getId() < b.element->getId();
    }

    ADocument* m_doc;
    std::vector<Member> m_members;
    PlanIndex m_index;
};

}  // namespace

Err autoJoin(ADocument* doc, bool all, const Arr<ElementId>& ids, bool) {
    return AutoJoiner(doc, all, kvo::Set<ElementId>(ids.begin(), ids.end())).joinAll();
}
