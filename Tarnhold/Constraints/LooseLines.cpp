/*
 * Turns the distances that dimensions demand of single line ends into new curves for the family's
 * independent lines. For each end of a line, the demands on that end and on coinciding ends of
 * other lines are combined into one displacement, and the curve is rebuilt between its displaced
 * ends. All new curves are computed from the old ones before the first is set, so a line that was
 * already moved can't hide a shared corner from its neighbours.
 */
#include "Constraints/LooseLines.h"

#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/MovedCurves.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"

#include <algorithm>

namespace {

// A corner of several lines moves to the intersection of those that are held.
XYZ getMoveOfCorner(const std::vector<HeldLineEnd>& held) {
    for (const HeldLineEnd& other : held)
        if (!vecsAreParallel(held[0].direction, other.direction)) {
            const double cosine = vecDot(held[0].direction, other.direction);
            // Solves for the move whose component along each of the two unit directions is the
            // required way. With directions (1, 0) and (0.6, 0.8) and both ways 1, the cosine is
            // 0.6, both factors are 0.4 / 0.64 = 0.625, and the move is (1, 0.5).
            return 1 / (1 - cosine * cosine) *
                   ((held[0].way - cosine * other.way) * held[0].direction +
                    (other.way - cosine * held[0].way) * other.direction);
        }
    return held.empty() ? XYZ() : held[0].way * held[0].direction;
}

XYZ getMoveOfEnd(const CurveElem& line, int end, const std::vector<HeldLineEnd>& heldEnds) {
    const auto* straight = asKindOf<GLine>(line.getCurve());
    std::vector<HeldLineEnd> atEnd;  // its own first
    // A neighbour that is held at a right angle to this straight line is left out, because
    // following it would tilt the line instead of stretching it.
    for (const HeldLineEnd& held : heldEnds)
        if (held.line == line.getId() && held.end == end)
            atEnd.insert(atEnd.begin(), held);
        else if (straight && !vecsAreOrthogonal(held.direction, straight->getDirection()) &&
                 vecAlmostEqual(held.point, straight->getEnd(end)))
            atEnd.push_back(held);
    return getMoveOfCorner(atEnd);
}

Owner<GCurve> moveEnds(const CurveElem& line, const XYZ (&ways)[2]) {
    const GCurve* curve = line.getCurve();
    XYZ normal(0, 0, 1);
    line.getPlaneNorm(&normal);
    return moveCurveToEnds(curve, {curve->getEnd(0) + ways[0], curve->getEnd(1) + ways[1]}, normal);
}

}  // namespace

bool moveLines(const FamilyBase& family, const std::vector<HeldLineEnd>& heldEnds) {
    if (std::ranges::all_of(heldEnds, [](const HeldLineEnd& held) { return almostEqual(held.way, 0.0); }))
        return false;
    std::vector<std::pair<CurveElem*, Owner<GCurve>>> moved;
    const ADocument* doc = family.getDocument();
    for (const ElementId id : doc->getElementTable().getIds(CurveElem::s_GetARunTimeClass())) {
        auto* line = doc->getElementAs<CurveElem>(id);
        if (line->getFamilyId() != family.getId() || line->getSketchAnyId().isValid())
            continue;
        const XYZ ways[] = {getMoveOfEnd(*line, 0, heldEnds), getMoveOfEnd(*line, 1, heldEnds)};
        if (!vecIsNull(ways[0]) || !vecIsNull(ways[1]))
            moved.emplace_back(line, moveEnds(*line, ways));
    }
    for (auto& [line, curve] : moved)
        line->setCurve(std::move(curve));
    return !moved.empty();
}
