/*
 * Reduces a solid to volume, area, face count and characteristic points, and finds the motions
 * that place one solid on another. The constructor takes the points from the edges in three kinds
 * and stores them one kind after the other, with the count per kind alongside.
 * compareAndShrinkTrfRange compares measures first; then addMoves proposes motions from two marks
 * and the centre and tests them on the whole set of marks. Motions of one solid are joined, those
 * of different solids are intersected in the caller's range.
 */
#include "Formex/GeometryData.h"

#include "Formex/Geometry.h"
#include "Formex/TrfRange.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Pictal/GArc.h"
#include "Pictal/GEllipse.h"

#include <algorithm>
#include <numbers>

A_CLASS_DEF(GeometryData, AObject, A_CREATE)
A_FIELDS(GeometryData, 1, A_F(m_isValid), A_F(m_volume), A_F(m_area), A_F(m_numFaces), A_F(m_marks), A_F(m_numMarks))

namespace {
constexpr double kMeasureEps = 1e-6;  // relative; volumes and areas of equal solids match much more closely

// The tolerance is relative above 1 and absolute below, so values near zero can still match.
// Volumes 1000 and 1000.0005 are the same, since 0.0005 is less than 1000 * 1e-6 = 0.001.
bool isSameMeasure(double a, double b) {
    return std::fabs(a - b) <= kMeasureEps * std::max({std::fabs(a), std::fabs(b), 1.0});
}

// Removes duplicate points.
void dropDoubles(double eps, Arr<XYZ>* points) {
    // After sorting by x, a duplicate can only be among the kept points whose x is at most eps
    // smaller, so the backward search below can stop early.
    std::sort(points->begin(), points->end(), [](const XYZ& a, const XYZ& b) { return a.x < b.x; });
    // Kept points are packed at the front of the same array. The count never passes the point
    // being read, so no unread point is overwritten.
    int count = 0;
    for (const XYZ& point : *points) {
        int i = count;
        while (i > 0 && (*points)[i - 1].x >= point.x - eps && !vecAlmostEqual((*points)[i - 1], point, eps))
            --i;
        // True if the search ran out of kept points or left the eps range, so there is no
        // duplicate. If it stopped at an equal point, that point's x is in range and the new one
        // is dropped.
        if (i == 0 || (*points)[i - 1].x < point.x - eps)
            (*points)[count++] = XYZ(point);
    }
    points->resize(count);
}
}  // namespace

// The start of a closed edge is arbitrary, so it is represented by its centre and two points on its axis that show its
// size. An ellipse is represented by the ends of its axes.
GeometryData::GeometryData(const Geometry& geometry) {
    m_volume = geometry.computeVolume();
    m_area = geometry.computeArea();
    m_numFaces = geometry.getNumFaces();
    const double eps = geometry.getEpsCntrl().getVertexEps();
    Arr<XYZ> marks[3];
    for (int i = 0; i < geometry.getNumEdges(); ++i) {
        const Edge& edge = *geometry.getEdge(i);
        const GCurve* curve = edge.getCurve();
        const bool isClosed = vecAlmostEqual(edge.getVertex(0), edge.getVertex(1), eps);
        if (const auto* arc = asKindOf<GArc>(curve); arc && isClosed) {
            // Centre (0, 0, 0), radius 2 and normal z give marks at z = -2, 0 and 2. Going both
            // ways makes them independent of the sign of the normal.
            for (double k : {-1, 0, 1})
                marks[2].push_back(arc->getCenter() + k * arc->getRadius() * arc->getNorm());
        } else if (const auto* ellipse = asKindOf<GEllipse>(curve); ellipse && isClosed) {
            for (int quarter = 0; quarter < 4; ++quarter)
                marks[1].push_back(ellipse->getPoint(quarter * 0.5 * std::numbers::pi, false));
        } else {
            // Other closed curves also get here; their two equal ends become one mark in
            // dropDoubles.
            XYZ middle;
            edge.evalxyz(0.5, &middle);
            marks[1].push_back(middle);
            marks[0].push_back(edge.getVertex(0));
            marks[0].push_back(edge.getVertex(1));
        }
    }
    // Corners shared by several edges are reduced to one mark before counting, so the counts don't
    // depend on how many edges meet. There are always three counts, some possibly 0.
    for (Arr<XYZ>& kind : marks) {
        dropDoubles(eps, &kind);
        m_numMarks.push_back(kind.size());
        for (const XYZ& mark : kind)
            m_marks.push_back(mark);
    }
    m_isValid = m_volume > 0 && !m_marks.empty();
}

// ---- Measures -----------------------------------------------------------------------------------------------------

bool GeometryData::hasSameMeasures(const GeometryData& other) const {
    return m_numFaces == other.m_numFaces && m_numMarks == other.m_numMarks &&
           isSameMeasure(m_volume, other.m_volume) && isSameMeasure(m_area, other.m_area);
}

bool GeometryData::isLessForCompatibilityOrdering(const GeometryData& other) const {
    // Uses the same four measures and tolerance as hasSameMeasures, so a difference within the
    // tolerance falls through to the next measure instead of deciding the order.
    if (m_numFaces != other.m_numFaces)
        return m_numFaces < other.m_numFaces;
    if (!isSameMeasure(m_volume, other.m_volume))
        return m_volume < other.m_volume;
    if (!isSameMeasure(m_area, other.m_area))
        return m_area < other.m_area;
    return std::lexicographical_compare(m_numMarks.begin(), m_numMarks.end(), other.m_numMarks.begin(),
                                        other.m_numMarks.end());
}

// ---- Motions ------------------------------------------------------------------------------------------------------

namespace {
// The marks of a solid, with a search for corresponding ones.
class MarkSet {
public:
    MarkSet(const Arr<XYZ>& marks, const Arr<int>& counts, double eps) : m_eps(eps) {
        int kind = 0, left = counts.empty() ? 0 : counts[0];
        for (const XYZ& mark : marks) {
            // Skips kinds without marks: counts {0, 4, 2} give the first four marks kind 1 and the
            // last two kind 2.
            while (left == 0 && kind + 1 < counts.size())
                left = counts[++kind];
            --left;
            m_marks.push_back({mark, kind});
            // The average of the marks moves along with the solid, so it can serve as a fixed
            // point of reference.
            m_center = m_center + mark / marks.size();
        }
        std::sort(m_marks.begin(), m_marks.end(), [](const Mark& a, const Mark& b) { return a.point.x < b.point.x; });
    }

    struct Mark {
        XYZ point;
        int kind;
    };
    const std::vector<Mark>& getMarks() const { return m_marks; }
    const XYZ& getCenter() const { return m_center; }

    bool contains(const XYZ& point, int kind) const {
        // The marks are sorted by x, so only those from x - eps to x + eps need the full
        // comparison.
        auto at = std::lower_bound(m_marks.begin(), m_marks.end(), point.x - m_eps,
                                   [](const Mark& mark, double x) { return mark.point.x < x; });
        for (; at != m_marks.end() && at->point.x <= point.x + m_eps; ++at)
            if (at->kind == kind && vecAlmostEqual(at->point, point, m_eps))
                return true;
        return false;
    }
    // Tests one direction only. Callers compare the counts per kind beforehand, with
    // hasSameMeasures.
    bool isCarriedOnto(const MarkSet& other, const Trf& trf) const {
        return std::all_of(m_marks.begin(), m_marks.end(),
                           [&](const Mark& mark) { return other.contains(trf.mapPoint(mark.point), mark.kind); });
    }

private:
    double m_eps;
    std::vector<Mark> m_marks;
    XYZ m_center;
};
}  // namespace

// The centre maps to the centre. The mark farthest from it, and the one farthest from the line through both, can only
// map to marks at the same distances.
void GeometryData::addMoves(const GeometryData& other, TrfRange* moves) const {
    const double eps = moves->getTolerance();
    const MarkSet here(m_marks, m_numMarks, eps), there(other.m_marks, other.m_numMarks, eps);
    const XYZ center = here.getCenter(), otherCenter = there.getCenter();
    // Another mark must be farther by more than eps to win, so rounding doesn't decide between
    // equally distant marks; the first in x order stays. Needs at least one mark.
    auto farthest = [&](auto distance) {
        return *std::max_element(here.getMarks().begin(), here.getMarks().end(), [&](const auto& a, const auto& b) {
            return distance(a.point) < distance(b.point) - eps;
        });
    };
    const MarkSet::Mark first = farthest([&](const XYZ& point) { return vecDist(point, center); });
    const XYZ axis = (first.point - center).unit();
    auto distanceFromAxis = [&](const XYZ& point) { return vecLength(vecCross(point - center, axis)); };
    const MarkSet::Mark second = farthest(distanceFromAxis);
    if (vecDist(first.point, center) <= eps)
        return;  // a single mark doesn't define a direction
    // Both distances can be off by eps, hence twice the tolerance.
    auto canBe = [&](const MarkSet::Mark& mark, const MarkSet::Mark& candidate) {
        return mark.kind == candidate.kind &&
               std::fabs(vecDist(mark.point, center) - vecDist(candidate.point, otherCenter)) <= 2 * eps;
    };
    Trf move;
    for (const MarkSet::Mark& p : there.getMarks()) {
        if (!canBe(first, p))
            continue;
        // If even the mark farthest from the axis lies on it, so do the others, and they can't
        // determine a turn about the axis. It is left free.
        if (distanceFromAxis(second.point) <= eps) {  // rotationally symmetric solid
            if (!move.setToMinimalTransform(axis, p.point - otherCenter, center, otherCenter) &&
                here.isCarriedOnto(there, move))
                moves->addWithFreeTurn(move, center, axis);
            continue;
        }
        // Centre, first and second form a triangle. A candidate pair p, q must have the same three
        // side lengths before a motion is computed; the remaining marks then confirm or reject it.
        for (const MarkSet::Mark& q : there.getMarks())
            if (canBe(second, q) &&
                std::fabs(vecDist(first.point, second.point) - vecDist(p.point, q.point)) <= 2 * eps &&
                !Trf::findRigidBodyTrf(center, axis, second.point - center, otherCenter, p.point - otherCenter,
                                       q.point - otherCenter, &move) &&
                here.isCarriedOnto(there, move))
                moves->add(move, center);
    }
}

bool GeometryData::compareAndShrinkTrfRange(const OwnerArr<GeometryData>& datas, const OwnerArr<GeometryData>& others,
                                            TrfRange& range, bool byMeasures, bool byGeometry, bool* onlyPlaceDiffers) {
    if (onlyPlaceDiffers)
        *onlyPlaceDiffers = false;
    if (datas.size() != others.size())
        return false;
    if (byMeasures)
        for (int i = 0; i < datas.size(); ++i)  // both are sorted by measures
            if (!datas[i]->hasSameMeasures(*others[i]))
                return false;
    if (!byGeometry)
        return true;
    // A solid may go to any solid with equal measures, not just the one at its index, because
    // equal ones have no defined order.
    for (const GeometryData* data : datas) {
        TrfRange moves(range.getTolerance());
        // Starts without motions, so a solid that finds no counterpart empties the caller's range.
        moves.setEmpty();
        for (const GeometryData* other : others)
            if (data->hasSameMeasures(*other))
                data->addMoves(*other, &moves);
        // One motion has to work for the whole list, so each solid can only narrow the range.
        range.intersect(moves);
        if (range.isEmpty())
            break;
    }
    if (onlyPlaceDiffers)
        *onlyPlaceDiffers = range.isEmpty();
    return !range.isEmpty();
}

void GeometryData::dump(ADumpContext& out) const {
    out.printf("GeometryData: volume = %.9g, area = %.9g, %d faces, %d marks\n", m_volume, m_area, m_numFaces,
               m_marks.size());
}
