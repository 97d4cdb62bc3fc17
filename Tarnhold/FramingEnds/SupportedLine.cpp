/*
 * Works out where the ends of a line go when the things under it move or change height. find()
 * looks for the support of each free end in the old position and shifts ends that lie lengthwise
 * on a carrier, which gives the new line in plan. Each support then becomes an anchor on that
 * plan, and the final line is laid through both anchors. The search leaves its results in
 * m_supports, from which the anchors are made, so it has to come first.
 */
#include "FramingEnds/SupportedLine.h"

#include "Formex/CurveTools.h"
#include "Ostrel/VecOps.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kNear = 0.02;              // the largest gap between a member and what it rests on
constexpr double kShortest = 0.1;           // length in plan
constexpr double kFurthestOverhang = 0.25;  // fraction of the length; further in, a carrier doesn't count for the end

XYZ inPlan(const XYZ& point) { return {point.x, point.y, 0.0}; }
XYZ getLeft(const GLine& line) { return vecCross({0.0, 0.0, 1.0}, line.getDirection()); }

const GLine* getLine(const TopLine& top) { return asKindOf<const GLine>(top.plan.get()); }

// Serves a single call of follow(): it refers to the caller's line and carriers, and its supports
// point into that vector, so it must not outlive them.
class Laying {
public:
    Laying(const SupportedLine& line, const std::vector<Carrier>& carriers)
        : m_line(line),
          m_carriers(carriers),
          m_plan(inPlan(line.before.getEnd(0)), inPlan(line.before.getEnd(1))),
          m_length(m_plan.approxLength()),
          m_slope(m_length > kShortest ? (line.before.getEnd(1).z - line.before.getEnd(0).z) / m_length : 0.0) {}

    std::optional<SupportedLine::Place> find() {
        if (m_length < kShortest)
            return std::nullopt;
        XYZ points[2];
        for (const int end : {0, 1}) {
            points[end] = inPlan(m_line.now.getEnd(end));
            if (m_line.isHeld[end])
                continue;
            // Supports are looked for where things were before the change. A held end is skipped,
            // so its support stays empty and its anchor is its position in `now`.
            m_supports[end] = findSupport(end);
            if (m_supports[end].along)
                points[end] = moveWithCarrier(*m_supports[end].along, points[end]);
        }
        const GLine plan(points[0], points[1]);
        if (plan.approxLength() < kShortest)
            return std::nullopt;
        Anchor anchors[2] = {findAnchor(0, plan), findAnchor(1, plan)};
        // An end with nothing under it rises as much as the other one, which keeps the line from
        // tilting. Held and hung ends keep their height in `now`.
        for (const int end : {0, 1})
            if (!anchors[end].isCarried && !m_line.isHeld[end] && !m_supports[end].isHung)
                anchors[end].height = m_line.before.getEnd(end).z + anchors[1 - end].rise;  // it cantilevers
        return findLineThrough(anchors, plan);
    }

private:
    struct Support {
        const Carrier* along = nullptr;   // the line rests on it lengthwise
        const Carrier* across = nullptr;  // the line crosses it
        double overhang = 0.0;            // from the crossing to the end
        XYZ crossing = {};
        bool isHung = false;
    };
    // Where the line is supported in its new position: parameter and height, and how far it extends beyond that point.
    struct Anchor {
        double param, height, overhang;
        bool isCarried;
        double rise, top;  // of the carrier
    };
    struct Crossing {
        XYZ place;
        double param = 0.0, sine = 1.0;
    };
    enum class Contact { None, Beside, OnTop };

    double getHeight(double param) const { return m_line.before.getEnd(0).z + m_slope * param; }

    Contact findContact(const Carrier& carrier, const XYZ& place, double param) const {
        const double steep = std::abs(m_slope), height = getHeight(param), top = carrier.before.getHeightAt(place),
                     play = kNear + steep * carrier.width / 2,
                     notch = steep > kNear ? (m_line.over - m_line.under) / 2 : m_line.notch;  // like a rafter
        // Take a level member at height 10 with its bottom at 9, its top at 10 and no notch. A
        // carrier with its top at 9.01 is under it, one at 9.5 is beside it, and one at 8.9
        // doesn't reach it. A top at 10 supports it only if the carrier takes members in.
        if (top < height + m_line.under - play || top - carrier.depth > height + m_line.over - kNear)
            return Contact::None;
        const bool isFlush = carrier.takesIn && std::abs(top - height - m_line.over) <= play;
        return isFlush || top <= height + m_line.under + notch + play ? Contact::OnTop : Contact::Beside;
    }

    bool runsAlong(const Carrier& carrier, int end) const {
        const GLine* line = getLine(carrier.before);
        if (!line || !vecsAreParallelApprox(line->getDirection(), m_plan.getDirection()))
            return false;
        // The second point lies one carrier width inside the end, or at the middle of a short
        // line. With length 10 and width 0.5 the points are at 0 and 0.5, or at 10 and 9.5.
        const XYZ point = m_plan.getEnd(end),
                  within = m_plan.getPoint(std::abs(end * m_length - std::min(carrier.width, m_length / 2)), false);
        const auto isOver = [&](const XYZ& place) {  // beyond its end another carrier takes over
            double distance = 0.0;
            return !line->closestPoint(place, nullptr, nullptr, false, &distance) &&
                   distance <= carrier.width / 2 + kNear;
        };
        return isOver(point) && isOver(within) && findContact(carrier, point, end * m_length) == Contact::OnTop;
    }

    // The outermost carrier that it crosses near the end, unless it is fixed to the side of something further out.
    Support findSupport(int end) const {
        Support found;
        double nearest = 1e30, nearestBeside = 1e30;
        for (const Carrier& carrier : m_carriers) {
            if (!found.along && runsAlong(carrier, end))
                found.along = &carrier;
            const auto crossing = findCrossing(m_plan, carrier.before, carrier.width, m_plan.getEnd(end));
            if (!crossing)
                continue;
            // Negative if the line ends short of the crossing. A skew carrier covers more of the
            // line than its width: 1 wide and crossed at 30 degrees, it reaches 0.5 / 0.5 + 0.02 =
            // 1.02 to either side.
            const double inwards = end == 0 ? crossing->param : m_length - crossing->param,
                         reach = carrier.width / 2 / crossing->sine + kNear;
            const Contact contact = findContact(carrier, crossing->place, crossing->param);
            if (contact == Contact::None || inwards < -reach || inwards > std::max(reach, kFurthestOverhang * m_length))
                continue;
            if (contact == Contact::Beside)
                nearestBeside = std::min(nearestBeside, inwards + reach);
            else if (inwards < nearest) {
                nearest = inwards;
                found.across = &carrier;
                found.overhang = inwards;
                found.crossing = crossing->place;
            }
        }
        found.isHung = nearestBeside < 1e30;
        // If something at the side of the line gives 0.3, a carrier at 0.2 stays and one at 1.5 is
        // dropped. isHung is set in both cases.
        if (nearest > nearestBeside)
            found.across = nullptr;
        return found;
    }

    // The line may end short of the crossing.
    static std::optional<Crossing> findCrossing(const GLine& line, const TopLine& other, double width,
                                                const XYZ& near) {
        const GLine* otherLine = getLine(other);
        Crossing found;
        double theirs = 0.0, beyond = 0.0;
        // Straight carriers that are parallel are ruled out first, because findSupport() divides
        // by the sine. The crossing may lie off the other curve by half its width, so a line over
        // the very end of a wall still counts.
        if ((otherLine && vecsAreParallelApprox(line.getDirection(), otherLine->getDirection())) ||
            !intersectCurvesNearPnt(line, *other.plan, near, false, false, &found.place, &found.param, &theirs) ||
            other.plan->closestPoint(found.place, nullptr, nullptr, false, &beyond) || beyond > width / 2 + kNear)
            return std::nullopt;
        found.sine = vecLength(vecCross(line.getDirection(), other.plan->getTangent(theirs, false)));
        return found;
    }

    // Moves a point with its carrier: perpendicular to it, and lengthwise only if the whole carrier was moved that way.
    static XYZ moveWithCarrier(const Carrier& carrier, const XYZ& point) {
        const GLine *before = getLine(carrier.before), *now = getLine(carrier.now);
        if (!now)
            return point;
        // The change may have reversed the carrier's line; then its new end 1 matches its old
        // start, and left and right swap.
        const int sense = vecDot(before->getDirection(), now->getDirection()) < 0.0 ? 1 : 0;
        const XYZ way = now->getEnd(sense) - before->getEnd(0);
        if (vecAlmostEqual(way, now->getEnd(1 - sense) - before->getEnd(1), 1e-6))
            return point + way;
        XYZ foot;
        // Say a carrier from (0, 0) to (10, 0) now runs from (0, 1) to (12, 1), so its ends moved
        // differently. A point at (3, 0.2) has its foot at (3, 1) and was 0.2 to the left, so it
        // goes to (3, 1.2).
        now->projectPoint(point, &foot);
        const double aside = vecDot(point - before->getOrigin(), getLeft(*before));
        return foot + (sense == 0 ? aside : -aside) * getLeft(*now);
    }

    Anchor findAnchor(int end, const GLine& plan) const {
        const Support& support = m_supports[end];
        const double last = end * plan.approxLength();
        Anchor anchor{last, m_line.now.getEnd(end).z, 0.0, false, 0.0, 0.0};
        const auto crossing = support.across
                                  ? findCrossing(plan, support.across->now, support.across->width, plan.getEnd(end))
                                  : std::nullopt;
        if (crossing) {
            // The line keeps its distance from the carrier's top: with the line at 10 and a top
            // that went from 9 to 9.5, the rise is 0.5 and the anchor is at 10.5. The old top is
            // read at the old crossing and the new top at the new one.
            const double before = end == 0 ? support.overhang : m_length - support.overhang,
                         top = support.across->now.getHeightAt(crossing->place),
                         rise = top - support.across->before.getHeightAt(support.crossing);
            anchor = {crossing->param, getHeight(before) + rise, support.overhang, true, rise, top};
        }
        if (support.along) {  // it follows the height of that carrier
            // A crossing found above still decides where the line ends. This carrier only gives
            // the height there, so the anchor moves out to the end itself and has no overhang.
            const double param = anchor.param + (end == 0 ? -1 : 1) * anchor.overhang,
                         top = support.along->now.getHeightAt(plan.getPoint(param, false));
            const XYZ before = m_line.before.getEnd(end);
            const double rise = top - support.along->before.getHeightAt(inPlan(before));
            anchor = {param, before.z + rise, 0.0, true, rise, top};
        }
        return anchor;
    }

    std::optional<SupportedLine::Place> findLineThrough(const Anchor (&anchors)[2], const GLine& plan) const {
        const double between = anchors[1].param - anchors[0].param;
        // An overhang is negative where the line stops short of the crossing, so the total can be
        // too short even if the anchors are far enough apart.
        if ((!anchors[0].isCarried && !anchors[1].isCarried) || between < kShortest ||
            between + anchors[0].overhang + anchors[1].overhang < kShortest)
            return std::nullopt;
        // The heights hold at the anchors, so the ends are extrapolated: anchors at 1 and 9 with
        // heights 10 and 12 and overhangs of 1 give a slope of 0.25 and ends at 9.75 and 12.25.
        const double slope = (anchors[1].height - anchors[0].height) / between;
        SupportedLine::Place place;
        for (const int end : {0, 1}) {
            const double beyond = (end == 0 ? -1 : 1) * anchors[end].overhang;
            place.ends[end] = plan.getPoint(anchors[end].param + beyond, false);
            place.ends[end].z = anchors[end].height + slope * beyond;
            place.isCarried[end] = anchors[end].isCarried;
            place.tops[end] = anchors[end].top;
        }
        return place;
    }

    const SupportedLine& m_line;
    const std::vector<Carrier>& m_carriers;
    // The length is computed from the plan and the slope from the length, so these fields must
    // stay declared in this order.
    const GLine m_plan;  // before the change
    const double m_length, m_slope;
    Support m_supports[2];
};

}  // namespace

double TopLine::getHeightAt(const XYZ& place) const {
    const auto* line = asKindOf<const GLine>(plan.get());
    // A curved plan takes its height from heights[0] alone. On a line the part isn't clamped:
    // heights 10 and 12 over a length of 8 give 11 at 4 and 13 at 12.
    const double part = line ? vecDot(place - line->getEnd(0), line->getDirection()) / line->approxLength() : 0.0;
    return std::lerp(heights[0], heights[1], part);
}

std::optional<SupportedLine::Place> SupportedLine::follow(const std::vector<Carrier>& carriers) const {
    return Laying(*this, carriers).find();
}
