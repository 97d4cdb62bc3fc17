/*
 * Divides faces and lines on paper where they pass from behind another surface to in front of it.
 * It works with a lead, one distance minus another: larger distances are nearer, so a positive
 * lead means in front, and parts[1] takes that side, parts[0] the other. Two flat faces meet along
 * a straight line and are clipped there; if either is round, Sweep builds the outlines from narrow
 * strips. divideEdges sorts the existing edges by the same lead, and the line where the face
 * emerges is added to the front part. Lines are divided together with their distances.
 */
#include "Inkwell/DividedShapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Edges that lie in the other surface have a lead of about zero. Up to this much below zero still
// counts as in front, so that rounding doesn't scatter them over both parts.
constexpr double kTolerance = 1e-6;

// ---- Where one shape is in front of another ------------------------------------------------------------------------

// The places where `lead` changes its sign, from 0 to 1. It is looked at in `places`.
template <class Lead>
std::vector<double> findChanges(const Lead& lead, std::vector<double> places) {
    // Signs are compared between neighbours, so the places must be in order. Two changes between
    // the same neighbours would go unnoticed, which is why callers add places from addBends.
    std::sort(places.begin(), places.end());
    std::vector<double> changes;
    double last = 0.0, lastLead = 0.0;
    for (const double place : places) {
        const double now = lead(place);
        // A lead of zero has no sign. Leads of 2, 0, 2 give no change, while 2, 0, -2 give one,
        // searched between the outer two.
        if (std::fabs(now) < 1e-9)
            continue;
        if (now * lastLead < 0.0) {
            double before = last, after = place;
            // `before` keeps the old sign and `after` doesn't, so the change stays between them.
            // 40 halvings leave about 1e-12 of their distance.
            for (int i = 0; i < 40; ++i) {
                const double middle = (before + after) / 2;
                (lead(middle) * lastLead > 0.0 ? before : after) = middle;
            }
            changes.push_back((before + after) / 2);
        }
        last = place;
        lastLead = now;
    }
    return changes;
}

// How much closer a face is than another one. Both are continued beyond their outlines.
struct FaceLead {
    const PaintedShape &face, &other;
    double head = 0.0;  // added to the result
    double operator()(const UV& point) const { return getDistance(face, point) - getDistance(other, point) + head; }
    std::vector<double> findChanges(const UV& from, const UV& to) const {
        std::vector<double> places{0.0, 1.0};
        addBends(face, other, from, to - from, &places);
        // The member hides the function of the same name, hence the `::`.
        return ::findChanges([&](double place) { return (*this)(from + place * (to - from)); }, std::move(places));
    }
};
struct CutLead {
    const CutOnPaper& cut;
    double operator()(const UV& point) const { return cut.getSide(point); }
    std::vector<double> findChanges(const UV& from, const UV& to) const {
        const double before = cut.getSide(from), after = cut.getSide(to);
        // The side changes evenly along a straight line, so the ends are enough: -1 and 3 give -1
        // / -4 = 0.25. An end exactly on the cut gives no change.
        return before * after < 0.0 ? std::vector<double>{before / (before - after)} : std::vector<double>();
    }
};

template <class Lead>
void divideEdges(const OutlinesOnPaper& edges, const Lead& lead, PartOfShape (&parts)[2]) {
    for (const std::vector<UV>& line : edges) {
        // Matches neither part, so the first stretch of each line opens a new one.
        int side = -1;
        for (size_t i = 1; i < line.size(); ++i) {
            const UV from = line[i - 1], way = line[i] - from;
            std::vector<double> places = lead.findChanges(from, line[i]);
            places.insert(places.begin(), 0.0);
            places.push_back(1.0);
            for (size_t k = 1; k < places.size(); ++k) {
                // The lead is close to zero at the changes themselves, so the side is decided in
                // the middle of the stretch.
                const int next = lead(from + (places[k - 1] + places[k]) / 2 * way) > -kTolerance;
                if (next != side)
                    parts[next].edges.push_back({from + places[k - 1] * way});
                // While the side stays the same, the last line of that part is the one being
                // continued, also from one segment to the next.
                parts[next].edges.back().push_back(from + places[k] * way);
                side = next;
            }
        }
    }
}

// ---- Along a straight line -----------------------------------------------------------------------------------------

std::vector<UV> clip(const std::vector<UV>& outline, const CutOnPaper& cut, double side) {
    // Keeps the points on one side and adds one where the outline crosses the cut. Points exactly
    // on the cut go to both parts, which therefore meet without a gap. An outline that crosses
    // several times remains a single one, joined along the cut.
    std::vector<UV> part;
    for (size_t i = 0; i < outline.size(); ++i) {
        const UV &a = outline[i], &b = outline[(i + 1) % outline.size()];
        const double before = side * cut.getSide(a), after = side * cut.getSide(b);
        if (before >= 0.0)
            part.push_back(a);
        if (before * after < 0.0)
            part.push_back(a + before / (before - after) * (b - a));
    }
    return part;
}

void divideOutlines(const OutlinesOnPaper& outlines, const CutOnPaper& cut, PartOfShape (&parts)[2]) {
    // Side 0 takes the negative half of the cut and side 1 the positive half, as divideEdges does.
    // Slivers that arise when an outline merely touches the cut are dropped.
    for (const int side : {0, 1})
        for (const std::vector<UV>& outline : outlines)
            if (std::vector<UV> part = clip(outline, cut, side ? 1.0 : -1.0); getArea({part}) > 1e-9)
                parts[side].outlines.push_back(std::move(part));
}

// The stretches of the cut that are within the face and one of the others.
void addStraightEdges(const PaintedShape& face, const std::vector<const PaintedShape*>& others, const CutOnPaper& cut,
                      OutlinesOnPaper* edges) {
    const double* const sides = cut.sides;
    const double length = std::hypot(sides[1], sides[2]);
    // The side is the same everywhere on paper, as with parallel planes, so there is no line to
    // add.
    if (length < 1e-12)
        return;
    // `start` is the point of the cut nearest to the origin. Sides of -2, 1, 0 give the start (2,
    // 0) and the direction (0, 1), the line u = 2.
    const UV along(-sides[2] / length, sides[1] / length),
        start = -sides[0] / (length * length) * UV(sides[1], sides[2]);
    // The cut has no ends, so it is limited to the extent of the face along it before the
    // stretches are looked up.
    double low = 1e30, high = -1e30;
    for (const std::vector<UV>& outline : *face.outlines)
        for (const UV& point : outline) {
            const double place = (point.u - start.u) * along.u + (point.v - start.v) * along.v;
            low = std::min(low, place);
            high = std::max(high, place);
        }
    const UV from = start + low * along, way = (high - low) * along;
    // The inner stretches are relative to the outer one, hence the second pair of `first` and
    // `rest`.
    for (const auto& [begin, end] : getStretches(from, way, *face.outlines)) {
        const UV first = from + begin * way, rest = (end - begin) * way;
        for (const PaintedShape* other : others)
            for (const auto& [a, b] : getStretches(first, rest, *other->outlines))
                edges->push_back({first + a * rest, first + b * rest});
    }
}

// ---- Along a curve -------------------------------------------------------------------------------------------------

// Divides a face into strips along the sides of a cylinder, and each strip where it passes through the other face. Then
// joins the parts of neighbouring strips.
class Sweep {
public:
    // Keeps references to the shapes and to the list, which must outlive it. The first of the
    // others stands for their common surface; the rest matter only for where an edge is drawn.
    Sweep(const PaintedShape& face, const std::vector<const PaintedShape*>& others)
        : m_lead{face, *others[0]}, m_others(others) {
        const double* const across = (face.bulge != 0.0 ? face : *others[0]).across;
        const double length = std::hypot(across[1], across[2]);
        m_across = UV(across[1] / length, across[2] / length);
        m_along = UV(-m_across.v, m_across.u);
        for (const std::vector<UV>& outline : *face.outlines)
            for (std::vector<UV>& turned = m_outlines.emplace_back(); const UV& point : outline) {
                // Afterwards u runs along the sides of the cylinder and v across them. Both
                // directions have length 1 and are at right angles, so turnBack() reverses this
                // exactly.
                turned.emplace_back(point.u * m_along.u + point.v * m_along.v,
                                    point.u * m_across.u + point.v * m_across.v);
                m_heights.push_back(turned.back().v);
            }
        // These are copies, so they stay valid while more heights are added below.
        const auto [low, high] = std::ranges::minmax(m_heights);
        constexpr int kSteps = 12;
        // Spaces the heights by equal angles around the cylinder, closer together near its sides,
        // where the surface turns away fastest. With across[0] = 0 and a length of 0.5, they range
        // from -2 to 2, and i = 4 (60 degrees) gives -1.
        for (int i = 0; i <= kSteps; ++i)
            if (const double height = (-std::cos(std::numbers::pi * i / kSteps) - across[0]) / length;
                height > low && height < high)
                m_heights.push_back(height);
        // Exact if the face is parallel to the cylinder.
        for (const double change : m_lead.findChanges(turnBack({0.0, low}), turnBack({0.0, high})))
            m_heights.push_back(low + change * (high - low));
        std::ranges::sort(m_heights);
    }

    // Works upwards from the lowest strip, because chains and cuts are continued only at their
    // upper ends.
    void run(PartOfShape (&parts)[2]) {
        Strips strips(m_outlines);
        for (size_t i = 1; i < m_heights.size(); ++i) {
            const double low = m_heights[i - 1], high = m_heights[i];
            if (high - low < 1e-9)
                continue;
            const std::vector<Crossing>& sides = strips.cross(low, high);
            // The face lies between the first and second crossing, the third and fourth and so on;
            // the gaps between those pairs are holes or outside.
            for (size_t k = 1; k < sides.size(); k += 2)
                addStrip(look(low, sides[k - 1].low, sides[k].low), look(high, sides[k - 1].high, sides[k].high));
        }
        for (Chain& chain : m_chains) {
            // Up the left side and back down the right one. Holes need no outline of their own, as
            // the strips beside them form separate chains.
            std::vector<UV>& outline = parts[chain.isInFront].outlines.emplace_back(std::move(chain.left));
            outline.insert(outline.end(), chain.right.rbegin(), chain.right.rend());
            std::ranges::transform(outline, outline.begin(), [this](const UV& point) { return turnBack(point); });
        }
        // Must come before addEdges(), which turns the collected cuts into edges.
        addLevelCuts();
        addEdges(&parts[1].edges);
    }

private:
    struct Row {
        double height;
        std::vector<double> places;  // both ends, and where the face passes through the other one between them
        bool startsInFront;
        bool isUnclear;  // a point, or the faces touch all along the row
        bool matches(const Row& other) const {
            return places.size() == other.places.size() && startsInFront == other.startsInFront;
        }
    };
    struct Chain {
        bool isInFront;
        std::vector<UV> left, right;
    };
    struct Border {  // the upper or lower end of a part of a strip
        double height, left, right;
        bool isInFront, isUpper;
    };

    UV turnBack(const UV& point) const { return point.u * m_along + point.v * m_across; }
    Row look(double height, double left, double right) const {
        const UV from = turnBack({left, height}), to = turnBack({right, height});
        Row row{height, {left}, false, false};
        for (const double change : m_lead.findChanges(from, to))
            row.places.push_back(left + change * (right - left));
        row.places.push_back(right);
        // The signs alternate between the stretches, so one that is known determines the first.
        // With places 0, 1, 5 the second stretch is the widest; if it is in front, the row starts
        // behind.
        size_t widest = 1;  // the sign of the lead is certain there
        for (size_t i = 2; i < row.places.size(); ++i)
            if (row.places[i] - row.places[i - 1] > row.places[widest] - row.places[widest - 1])
                widest = i;
        const double lead = m_lead(turnBack({(row.places[widest - 1] + row.places[widest]) / 2, height}));
        row.startsInFront = (lead > 0.0) == (widest % 2 == 1);
        row.isUnclear = right - left < 1e-9 || std::fabs(lead) < 1e-9;
        return row;
    }
    // If the ends of a very flat strip differ, both get the parts in the middle.
    static void adapt(const Row& model, Row* row) {
        const double left = row->places.front(), right = row->places.back();
        row->startsInFront = model.startsInFront;
        row->places = model.places;
        // Keeps the places in order and within the row. If the row is a single point, they
        // coincide there and the parts become triangles.
        for (double& place : row->places)
            place = std::clamp(place, left, right);
        row->places.front() = left;
        row->places.back() = right;
    }
    void addStrip(Row low, Row high) {
        constexpr double kPrecise = 2e-3, kFlattest = 5e-3;
        const Row middle = look((low.height + high.height) / 2, (low.places.front() + high.places.front()) / 2,
                                (low.places.back() + high.places.back()) / 2);
        // Where the row is a point or the faces touch, its sign is mere rounding, so the parts
        // come from the other end, or from the middle if neither is clear.
        if (low.isUnclear)
            adapt(high.isUnclear ? middle : high, &low);
        if (high.isUnclear)
            adapt(low, &high);
        const auto between = [&](size_t i) { return (low.places[i] + high.places[i]) / 2; };
        const size_t lowest = low.places.size() - 1;
        // Rows that don't match may differ in length, so the places of `high` are compared only if
        // this holds.
        const bool doMatch = low.matches(high) && low.matches(middle);
        bool isEven = doMatch;
        for (size_t i = 1; i < lowest && isEven; ++i)
            isEven = std::fabs(middle.places[i] - between(i)) < kPrecise;
        // The cut bends too much for a straight piece, or appears or ends within the strip.
        // Halving ends the recursion: a height of 1 falls below the limit after 8 steps.
        if (!isEven && high.height - low.height > kFlattest) {
            addStrip(low, middle);
            addStrip(middle, high);
            return;
        }
        if (!doMatch) {
            adapt(middle, &low);
            adapt(middle, &high);
        }
        for (size_t i = 1; i < low.places.size(); ++i) {
            const UV ends[] = {{low.places[i - 1], low.height},
                               {low.places[i], low.height},
                               {high.places[i - 1], high.height},
                               {high.places[i], high.height}};
            // Stretches 1, 3, 5 are on the side where the row starts, the others on the opposite
            // one.
            const bool isInFront = low.startsInFront == (i % 2 == 1);
            addPart(isInFront, ends);
            m_borders.push_back({low.height, ends[0].u, ends[1].u, isInFront, false});
            m_borders.push_back({high.height, ends[2].u, ends[3].u, isInFront, true});
            if (i + 1 < low.places.size())
                addCut(ends[1], ends[3]);
        }
    }
    static bool areSame(const UV& a, const UV& b) { return std::fabs(a.u - b.u) + std::fabs(a.v - b.v) < 1e-7; }
    void addPart(bool isInFront, const UV (&ends)[4]) {
        if (std::max(ends[1].u - ends[0].u, ends[3].u - ends[2].u) < 1e-9)
            return;
        // Continues the chain whose upper end is the lower end of this part. Where the width
        // jumps, for example at a hole, none fits and a new chain starts.
        auto chain = std::ranges::find_if(m_chains, [&](const Chain& known) {
            return known.isInFront == isInFront && areSame(known.left.back(), ends[0]) &&
                   areSame(known.right.back(), ends[1]);
        });
        if (chain == m_chains.end())
            chain = m_chains.insert(chain, {isInFront, {ends[0]}, {ends[1]}});
        chain->left.push_back(ends[2]);
        chain->right.push_back(ends[3]);
    }
    void addCut(const UV& from, const UV& to) {
        const auto line = std::ranges::find_if(m_cuts, [&](const auto& known) { return areSame(known.back(), from); });
        if (line == m_cuts.end())
            m_cuts.push_back({from, to});
        else
            line->push_back(to);
    }
    // Between strips, where the face passes through the other one along a side of the cylinder.
    void addLevelCuts() {
        std::ranges::sort(m_borders, {}, [](const Border& border) { return border.height; });
        for (auto border = m_borders.begin(); border != m_borders.end(); ++border)
            for (auto other = border + 1; other != m_borders.end() && other->height == border->height; ++other)
                if (const double left = std::max(border->left, other->left),
                    right = std::min(border->right, other->right);
                    border->isUpper != other->isUpper && border->isInFront != other->isInFront && right - left > 1e-4)
                    m_cuts.push_back({{left, border->height}, {right, border->height}});
    }
    // The face emerges where another one covers the paper just behind it: pipes fill their hole.
    void addEdges(OutlinesOnPaper* edges) const {
        for (const PaintedShape* other : m_others)
            for (const std::vector<UV>& cut : m_cuts)
                addEdges(cut, *other->outlines, edges);
    }
    void addEdges(const std::vector<UV>& cut, const OutlinesOnPaper& covered, OutlinesOnPaper* edges) const {
        bool continues = false;
        for (size_t i = 1; i < cut.size(); ++i) {
            const UV from = turnBack(cut[i - 1]), way = turnBack(cut[i]) - from, middle = from + 0.5 * way,
                     aside = 1e-3 / std::max(std::hypot(way.u, way.v), 1e-9) * UV(-way.v, way.u);
            // Looks slightly to the side where the face is behind, because the cut may run exactly
            // along the outline of the other shape, where inside and outside can't be told apart.
            const UV toOther = m_lead(middle + aside) < 0.0 ? aside : -1.0 * aside;
            const auto stretches = getStretches(from + toOther, way, covered);
            for (const auto& [begin, end] : stretches) {
                // Joins the previous segment only if that was covered up to its very end and this
                // one is from its start. `continues` starts as false, so back() is a line from
                // this call.
                if (!continues || begin > 0.0)
                    edges->push_back({from + begin * way});
                edges->back().push_back(from + end * way);
                continues = end == 1.0;
            }
            continues = continues && !stretches.empty();
        }
    }

    const FaceLead m_lead;
    const std::vector<const PaintedShape*>& m_others;
    UV m_along, m_across;
    OutlinesOnPaper m_outlines;  // turned so that the strips are level
    std::vector<double> m_heights;
    std::vector<Chain> m_chains;
    std::vector<Border> m_borders;
    OutlinesOnPaper m_cuts;
};

}  // namespace

void divideFace(const PaintedShape& face, const OutlinesOnPaper& edges, const CutOnPaper& cut,
                PartOfShape (&parts)[2]) {
    // Adds no edge along the cut, so that a face divided just for the paint order still looks
    // whole.
    divideOutlines(*face.outlines, cut, parts);
    divideEdges(edges, CutLead{cut}, parts);
}

void divideFace(const PaintedShape& face, const OutlinesOnPaper& edges, const std::vector<const PaintedShape*>& others,
                PartOfShape (&parts)[2]) {
    const PaintedShape& other = *others[0];
    if (face.bulge != 0.0 || other.bulge != 0.0) {
        Sweep(face, others).run(parts);
        // Seen from the side, the edge of a pipe is exactly beside the tank until it enters it.
        divideEdges(edges, FaceLead{face, other, kTolerance}, parts);
        return;
    }
    // The lead of one plane over another is linear on paper, so its zero line is the cut, and the
    // positive side is where the face is in front.
    const CutOnPaper cut{{face.at[0] - other.at[0], face.at[1] - other.at[1], face.at[2] - other.at[2]}};
    divideFace(face, edges, cut, parts);
    addStraightEdges(face, others, cut, &parts[1].edges);
}

// ---- Lines ---------------------------------------------------------------------------------------------------------

// `find(i)` returns the places where the line is divided between its points i - 1 and i.
template <class Find>
static std::vector<PartOfShape> divideLineAt(const PaintedShape& line, Find find) {
    // Needs at least one point, and a distance for each. Without any division, the result is one
    // part with the whole line.
    const std::vector<UV>& points = (*line.outlines)[0];
    std::vector<PartOfShape> parts;
    const auto begin = [&](const UV& point, double distance) {
        parts.emplace_back().outlines.push_back({point});
        parts.back().alongLine.push_back(distance);
    };
    const auto add = [&](const UV& point, double distance) {
        parts.back().outlines[0].push_back(point);
        parts.back().alongLine.push_back(distance);
    };
    begin(points[0], line.alongLine[0]);
    for (size_t i = 1; i < points.size(); ++i) {
        std::vector<double> places = find(i);
        std::sort(places.begin(), places.end());
        for (const double place : places) {
            const UV point = points[i - 1] + place * (points[i] - points[i - 1]);
            const double distance = line.alongLine[i - 1] + place * (line.alongLine[i] - line.alongLine[i - 1]);
            // Both pieces get the dividing point, so they meet. Distances of 2 and 6 with a place
            // of 0.25 give it 3.
            add(point, distance);
            begin(point, distance);
        }
        add(points[i], line.alongLine[i]);
    }
    return parts;
}

std::vector<PartOfShape> divideLine(const PaintedShape& line, const std::vector<const PaintedShape*>& faces) {
    return divideLineAt(line, [&](size_t i) {
        const UV from = (*line.outlines)[0][i - 1], way = (*line.outlines)[0][i] - from;
        std::vector<double> all;
        for (const PaintedShape* face : faces) {
            // Positive where the line is in front of the face.
            const auto getLead = [&](double place) {
                return line.alongLine[i - 1] + place * (line.alongLine[i] - line.alongLine[i - 1]) -
                       getDistance(*face, from + place * way);
            };
            std::vector<double> places{0.0, 1.0};
            addBends(*face, from, way, line.alongLine[i] - line.alongLine[i - 1], &places);
            const auto stretches = getStretches(from, way, *face->outlines);
            // The surface continues beyond the outline of the face, so changes before its first or
            // after its last stretch don't count. Those of several faces are put in order by
            // divideLineAt.
            for (const double change : findChanges(getLead, std::move(places)))
                if (!stretches.empty() && change > stretches.front().first && change < stretches.back().second)
                    all.push_back(change);
        }
        return all;
    });
}

std::vector<PartOfShape> divideLine(const PaintedShape& line, const CutOnPaper& cut) {
    const std::vector<UV>& points = (*line.outlines)[0];
    return divideLineAt(line, [&](size_t i) { return CutLead{cut}.findChanges(points[i - 1], points[i]); });
}
