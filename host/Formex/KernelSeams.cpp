/*
 * Determines where a face that runs all the way round a periodic surface has to be cut open.
 * SeamFinder first samples each loop of the face and sorts it into one of two lists: loops that go
 * round the surface, and ranges of u covered by the others. Then it takes the round loops by
 * height, joins them in pairs or to a pole, and looks for a u at which the seam reaches both ends
 * without crossing a covered range. Both lists must be complete before the first seam is placed.
 * SurfacePoles tells where the surface closes and u loses its meaning.
 */
#include "Formex/KernelSeams.h"

#include "Formex/Edge.h"
#include "Formex/KernelShapes.h"
#include "Pictal/GCurve.h"

#include <Standard_Failure.hxx>

#include <algorithm>

using opencascade::handle;

// ---- Poles --------------------------------------------------------------------------------------------------------

SurfacePoles::SurfacePoles(const handle<Geom_Surface>& surface) {
    const RevolvedParameters revolved(surface);
    if (!revolved.isFit())
        return;
    m_heights = revolved.findPoles();
    // Both lists keep this order, so that m_points[i] belongs to m_heights[i]. At a pole every u
    // gives the same point, hence the 0 below.
    std::sort(m_heights.begin(), m_heights.end());
    for (const double height : m_heights) {
        const gp_Pnt p = surface->Value(0, height);
        m_points.emplace_back(p.X(), p.Y(), p.Z());
    }
}

bool SurfacePoles::holds(const XYZ& point) const {
    return std::any_of(m_points.begin(), m_points.end(), [&](const XYZ& pole) { return vecDist(pole, point) <= 1e-6; });
}

// The point of the side closest to a pole counts as a pass if it is within 1e-6 of it. The
// parameter is converted to the direction of the side: 0.3 on a reversed side becomes 0.7.
std::vector<double> SurfacePoles::findPasses(const BoundarySide& side) const {
    std::vector<double> passes;
    for (const XYZ& pole : m_points) {
        double param = 0, distance = 0;
        if (side.curve && !side.curve->closestPoint(pole, nullptr, &param, true, &distance) && distance <= 1e-6 &&
            param > 1e-6 && param < 1 - 1e-6)
            passes.push_back(side.isReversed ? 1 - param : param);
    }
    return passes;
}

// ---- Seams --------------------------------------------------------------------------------------------------------

namespace {
class SeamFinder {
public:
    // The order of the members matters: m_isRoundInV comes before the finder and the periods,
    // which depend on it. A period of 0 stands for a direction in which the surface isn't
    // periodic.
    SeamFinder(const Face& face, const handle<Geom_Surface>& surface, bool atCorners)
        : m_face(face),
          m_poles(surface),
          m_isRoundInV(runsRoundInV(face)),
          m_finder(surface, m_isRoundInV),
          m_period(m_isRoundInV             ? surface->VPeriod()
                   : surface->IsUPeriodic() ? surface->UPeriod()
                                            : 0),
          m_otherPeriod(m_isRoundInV             ? surface->IsUPeriodic() ? surface->UPeriod() : 0
                        : surface->IsVPeriodic() ? surface->VPeriod()
                                                 : 0),
          m_isTurned(face.isReversed() != isTurnedInKernel(*face.getSurface())),
          m_atCorners(atCorners) {}

    std::vector<Seam> find() {
        std::vector<Seam> seams;
        if (m_period == 0)
            return seams;
        for (int i = 0; i < m_face.getNumLoops(); ++i)
            measure(i);
        std::sort(m_around.begin(), m_around.end(), [](const Loop& a, const Loop& b) { return a.height < b.height; });
        // Without poles, a round loop can only be connected to another one, so an odd number
        // leaves one over.
        if (m_around.size() % 2 && m_poles.isEmpty())
            throw Standard_Failure("A face runs round its surface without an end");
        // In ascending order: a loop below its part of the face is connected to the next one, any other to a pole.
        for (std::size_t i = 0; i < m_around.size(); ++i)
            if (i + 1 < m_around.size() && (m_poles.isEmpty() || m_around[i].isBelowFace)) {
                // The next loop is used up as the other end and therefore skipped. If three loops
                // lie above, below and above their parts of the face, the first one is connected
                // to a pole and the other two to each other.
                seams.push_back(place(m_around[i], &m_around[i + 1]));
                ++i;
            } else {
                seams.push_back(place(m_around[i], nullptr));
            }
        return seams;
    }

private:
    struct Loop {
        int index;
        double height;
        // The face continues from the loop towards greater v.
        bool isBelowFace;
    };
    struct Sample {
        gp_Pnt2d uv;
        // If set, u is arbitrary and only v may be used.
        bool isPole;
    };
    Sample sampleAt(const BoundarySide& side, double place) const {
        return {m_finder.at(side.at(place)), m_poles.holds(side.at(place))};
    }
    // Positions along a side with less than a quarter turn between them; they are closer together near a pole.
    std::vector<double> placesAlong(const BoundarySide& side) const {
        // Passes over poles must be among the places, since u may jump there by any amount.
        std::vector<double> places = m_poles.findPasses(side), result;
        for (int k = 0, pieces = std::max(side.pieces(), 4); k <= pieces; ++k)
            places.push_back(double(k) / pieces);
        std::sort(places.rbegin(), places.rend());  // the next one is last
        for (; !places.empty(); places.pop_back()) {
            // Halves a step until it is less than a quarter turn, so that nearestTurn can't take
            // the wrong way round. If places 0 and 0.25 are 0.3 periods apart, 0.125 is inserted
            // and tested first. Beside a pole, the difference in u says nothing about the
            // distance, so the step stays as it is.
            while (!result.empty() && places.back() - result.back() > 1e-9) {
                const Sample from = sampleAt(side, result.back()), to = sampleAt(side, places.back());
                if (from.isPole || to.isPole ||
                    std::fabs(nearestTurn(to.uv.X() - from.uv.X(), 0, m_period)) < m_period / 4)
                    break;
                places.push_back(0.5 * (result.back() + places.back()));
            }
            result.push_back(places.back());
        }
        return result;
    }
    std::vector<Sample> sample(const EdgeLoop& loop) const {
        std::vector<Sample> samples;
        for (const EdgeUse& use : loop.getUses())
            for (const double place : placesAlong(BoundarySide(use)))
                samples.push_back(sampleAt(BoundarySide(use), place));
        return samples;
    }
    // Adds up the turns in u between successive samples. As the loop is closed, the sum is near 0
    // or near a full period, and half a period separates the two cases.
    void measure(int index) {
        const std::vector<Sample> samples = sample(*m_face.getLoop(index));
        const auto begin =
            std::find_if(samples.begin(), samples.end(), [](const Sample& sample) { return !sample.isPole; });
        if (begin == samples.end())
            throw Standard_Failure("A loop without length");
        const Sample* pole = nullptr;
        gp_Pnt2d last = begin->uv;
        double turned = 0, height = 0, low = 0, high = 0;
        int count = 0;
        // The last step, with i equal to the size, leads back to the first sample and closes the
        // loop.
        for (std::size_t i = 1; i <= samples.size(); ++i) {
            const Sample& next = samples[(begin - samples.begin() + i) % samples.size()];
            if (next.isPole) {
                pole = &next;
                continue;
            }
            // Across a pole, the shortest way in u would be wrong. The turn depends on the values
            // of u before and after it, and on whether the pole is above or below the loop.
            if (!pole)
                turned += nearestTurn(next.uv.X() - last.X(), 0, m_period);
            else if (m_isTurned)  // in the kernel's view, the face is on the right
                turned -= turnAtPole(next.uv.X(), last.X(), m_period, pole->uv.Y() > last.Y());
            else
                turned += turnAtPole(last.X(), next.uv.X(), m_period, pole->uv.Y() > last.Y());
            pole = nullptr;
            last = next.uv;
            low = std::min(low, turned);
            high = std::max(high, turned);
            height += last.Y();
            ++count;
        }
        // If the face is on the left, a loop running towards greater u is below it; m_isTurned
        // reverses this. For other loops, low and high are relative to the u of the first sample.
        if (std::fabs(turned) > m_period / 2)
            m_around.push_back({index, height / count, (turned > 0) != m_isTurned});
        else
            m_taken.emplace_back(begin->uv.X() + low, begin->uv.X() + high);
    }

    // Without a second loop, the seam leads to the pole on the face's side.
    Seam place(const Loop& first, const Loop* second) {
        // Ideally both loops have a corner there, otherwise at least one. A seam must not cross an opening.
        std::vector<double> candidates;
        for (const Loop* loop : {&first, second ? second : &first})
            for (const EdgeUse& use : m_atCorners ? m_face.getLoop(loop->index)->getUses() : Arr<EdgeUse>())
                candidates.push_back(m_finder.at(use.start()).X());
        const std::size_t cornerCount = candidates.size();
        // Fallback places that usually split edges. With a period of 360 degrees they are at 8.3,
        // 30.8 and so on, every 22.5 degrees.
        for (int i = 0; i < 16; ++i)
            candidates.push_back((i + 0.37) * m_period / 16);
        const bool leadsDown = !second && !first.isBelowFace;
        const Seam* best = nullptr;
        Seam found, kept;
        int leastSplits = 3;
        // Corners are tried until one needs no split. The fallback places are only tried while
        // nothing has been found, and the first suitable one is taken. The initial 3 also admits a
        // seam that splits an edge at both ends.
        for (std::size_t i = 0; i < candidates.size() && leastSplits > 0 && (i < cornerCount || !best); ++i) {
            const double u = candidates[i];
            // The distance from the middle of the range is taken the short way round, so ranges
            // that extend across u = 0 work too.
            bool isFree = std::none_of(m_taken.begin(), m_taken.end(), [&](const auto& taken) {
                return std::fabs(nearestTurn(u - (taken.first + taken.second) / 2, 0, m_period)) <=
                       (taken.second - taken.first) / 2 + 1e-6;
            });
            // A pole never splits an edge. locate isn't called for it, so the parameter has to be
            // set here for the count below.
            found.params[1] = 0;
            if (!isFree || !locate(first, u, !leadsDown, &found.uses[0], &found.params[0]) ||
                (second && !locate(*second, u, false, &found.uses[1], &found.params[1])))
                continue;
            int splits = (found.params[0] > 0) + (found.params[1] > 0);
            if (splits >= leastSplits)
                continue;
            found.u = u;
            kept = found;
            best = &kept;
            leastSplits = splits;
        }
        if (!best)
            throw Standard_Failure("No place for a seam");
        kept.loops[0] = first.index;
        kept.loops[1] = second ? second->index : Seam::kPole;
        kept.heights[0] = first.height;
        kept.heights[1] = second ? second->height : findPole(first);
        kept.isRoundInV = m_isRoundInV;
        return kept;
    }

    // Only poles on the face's side of the loop qualify. For a loop below its face at height 1 and
    // poles at -2 and 3, the ways are -3 and 2, so the result is 3.
    double findPole(const Loop& loop) const {
        double nearest = 0, least = 1e300;
        for (const double height : m_poles.getHeights())
            if (const double way = loop.isBelowFace ? height - loop.height : loop.height - height;
                way > 0 && way < least) {
                nearest = height;
                least = way;
            }
        if (least == 1e300)
            throw Standard_Failure("A face runs round its surface without an end");
        return nearest;
    }

    // Finds where the loop crosses u. If there are several crossings, uses the one with nothing of the loop between it
    // and the other end.
    bool locate(const Loop& loop, double u, bool fromBelow, int* use, double* param) const {
        const Arr<EdgeUse>& uses = m_face.getLoop(loop.index)->getUses();
        auto away = [&](const XYZ& point) { return nearestTurn(m_finder.at(point).X() - u, 0, m_period); };
        double best = -1e300;
        auto offer = [&](int at, double place) {
            const double height =
                nearestTurn(m_finder.at(BoundarySide(uses[at]).at(place)).Y(), loop.height, m_otherPeriod);
            const double rank = fromBelow ? height : -height;
            // On a tie the earlier offer stays. Corners are offered first, so they win over a
            // crossing at the same height and no edge is split.
            if (rank <= best + 1e-9)
                return;
            best = rank;
            *use = at;
            *param = place;
        };
        for (int i = 0; i < uses.size(); ++i)
            if (std::fabs(away(uses[i].start())) <= 1e-9)
                offer(i, 0);
        for (int i = 0; i < uses.size(); ++i) {
            const BoundarySide side(uses[i]);
            const std::vector<double> places = placesAlong(side);
            for (std::size_t k = 1; k < places.size(); ++k) {
                double low = places[k - 1], high = places[k];
                const double before = away(side.at(low)), after = away(side.at(high));
                const bool touchesEnd =
                    (low == 0 && std::fabs(before) <= 1e-9) || (high == 1 && std::fabs(after) <= 1e-9);
                // A corner at u was already offered above. The sign also changes on the opposite
                // side of the surface, for example from 170 to -170 degrees; the difference of
                // more than half a period reveals that this isn't a crossing.
                if (touchesEnd || (before < 0) == (after < 0) || std::fabs(before - after) > m_period / 2)
                    continue;
                // 40 halvings reduce the interval by a factor of about 1e12.
                for (int step = 0; step < 40; ++step) {
                    const double middle = (low + high) / 2;
                    ((away(side.at(middle)) < 0) == (before < 0) ? low : high) = middle;
                }
                offer(i, (low + high) / 2);
            }
        }
        return best > -1e300;
    }

    const Face& m_face;
    SurfacePoles m_poles;
    bool m_isRoundInV;
    LoopParameters m_finder;
    double m_period, m_otherPeriod;
    bool m_isTurned;  // the kernel's normal is opposite to the face's
    bool m_atCorners;
    std::vector<Loop> m_around;
    std::vector<std::pair<double, double>> m_taken;  // ranges covered by other loops
};
}  // namespace

// find adds to the lists of its object, so each call needs a new SeamFinder.
std::vector<Seam> findSeams(const Face& face, const handle<Geom_Surface>& surface, bool atCorners) {
    return SeamFinder(face, surface, atCorners).find();
}
