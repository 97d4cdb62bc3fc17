/*
 * Cuts a hole right through a geometry, given either a prism-shaped tool or an outline with a
 * direction. Convex shapes with straight sides go to ConvexCut, which first plans the cut and
 * changes the target only when applied. cutByPrism and cutByOutline return false when that way
 * does not fit, and with `isQuestion` they only report whether it does. cutThrough normalizes its
 * input, splits mixed geometry into parts, tries the outline cut on closed solids and otherwise
 * subtracts a tool from makeCutter with the boolean. Outlines must run counterclockwise about the
 * direction, which prepareOutline ensures for cutThrough.
 */
#include "Formex/ThroughCut.h"

#include "Formex/BadInput.h"
#include "Formex/ConvexCut.h"
#include "Formex/CurveLoop.h"
#include "Formex/GeomEdit.h"
#include "Formex/OpenShells.h"
#include "Formex/SolidUpdate.h"
#include "Formex/Solids.h"
#include "Ostrel/VecOps.h"

#include <algorithm>
#include <numeric>

namespace {
// The corners of a convex outline with straight sides; empty for any other outline.
std::vector<XYZ> cornersOf(const CurveLoop& outline, const XYZ& direction) {
    std::vector<XYZ> corners;
    const int count = outline.getNumCurves();
    for (int i = 0; i < count; ++i) {
        const GCurve &curve = *outline.getCurve(i), &next = *outline.getCurve((i + 1) % count);
        // The volume of the two tangents and the direction is the sine of the turn: 1 at a
        // square's corner, 0 where two lines run straight on, negative for a right turn. Only
        // clear left turns pass, so a clockwise outline comes back empty.
        if (curve.curveType() != CurveType::Line ||
            !(vecVolume(curve.getTangent(1), next.getTangent(0), direction) > 1e-6) || count > 32)
            return {};
        corners.push_back(curve.getEnd(0));
    }
    return corners;
}

template <class T>
std::vector<int> orderBy(const std::vector<T>& values) {
    // Returns positions, not values: {7, 3, 5} gives {1, 2, 0}. Equal values keep their given
    // order.
    std::vector<int> order(values.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return values[a] < values[b]; });
    return order;
}

// A solid as an outline and a direction. `sides` and `uprights` are indexes of its faces and edges, by corner of the
// outline.
struct Prism {
    XYZ direction;
    std::vector<XYZ> corners;
    std::vector<int> sides, uprights;

    // `base` must be one of the end faces.
    bool build(const Geometry& solid, const Face& base) {
        // A prism with n sides has n + 2 faces and 3n edges: a box has 6 faces and 12 edges, so n
        // is 4. The cheap counts come first and rule out most other shapes.
        const int count = solid.getNumFaces() - 2;
        if (count < 3 || count > 32 || solid.getNumEdges() != 3 * count || base.getNumLoops() != 1 ||
            base.getLoop(0)->getNumEdges() != count)
            return false;
        const Arr<EdgeUse>& uses = base.getLoop(0)->getUses();
        for (int i = count; i-- > 0;) {  // outlines run about the direction, which points into the solid
            const Face* side = uses[i].edge->getOtherFace(&base);
            if (!side->isPlanar() || side->getNumLoops() != 1 || side->getLoop(0)->getNumEdges() != 4)
                return false;
            // The side's loop runs along the shared edge against the base's loop, so the edge
            // before it ends at the corner just stored. Entry k of `corners`, `sides` and
            // `uprights` therefore belong together, with side k running from corner k to the next.
            const Edge* upright = uses[i].edge->prev(side);
            if (!upright->isStraight())
                return false;
            corners.push_back(uses[i].end());
            sides.push_back(side->getIndex());
            uprights.push_back(upright->getIndex());
            // Picks the upright's far end, so that `along` leads away from the base whichever way
            // the edge was made.
            const int end =
                vecDist(upright->getVertex(0), corners.back()) < vecDist(upright->getVertex(1), corners.back()) ? 1 : 0;
            const XYZ along = (upright->getVertex(end) - corners.back()).unit();
            // The first upright sets the direction and the others must match it, which turns down
            // tapered solids. Uprights may differ in length, so slanted ends are accepted.
            if (direction == XYZ())
                direction = along;
            if (!vecAlmostEqual(along, direction, kVecTolerance))
                return false;
        }
        for (int i = 0; i < count; ++i) {
            const XYZ &a = corners[i], &b = corners[(i + 1) % count], &c = corners[(i + 2) % count];
            if (!(vecVolume((b - a).unit(), (c - b).unit(), direction) > 1e-6))
                return false;
        }
        return true;
    }
};

// Whether both ends of the tool are outside the target.
bool passes(const Geometry& tool, const Geometry& target, const Prism& prism) {
    // With slanted ends the innermost corner counts: the highest of the low ends and the lowest of
    // the high ends. Low ends at -1 and -3 give -1, which must still lie below the target's reach
    // by more than twice the vertex tolerance.
    double ends[2] = {-1e30, 1e30};
    for (int upright : prism.uprights)
        for (int end = 0; end < 2; ++end) {
            const double height = vecDot(tool.getEdge(upright)->getVertex(end), prism.direction);
            const double other = vecDot(tool.getEdge(upright)->getVertex(1 - end), prism.direction);
            ends[0] = height < other ? std::max(ends[0], height) : ends[0];
            ends[1] = height > other ? std::min(ends[1], height) : ends[1];
        }
    const Reach reach = target.getReach(prism.direction);
    const double eps = 2 * target.getEpsCntrl().getVertexEps();
    return ends[0] < reach.low - eps && ends[1] > reach.high + eps;
}
}  // namespace

bool cutByPrism(Geometry* target, const Geometry& tool, const BooleanOptions& options, bool isQuestion) {
    for (int i = 0; i < tool.getNumFaces(); ++i) {
        // Each face is tried as the base, with a fresh prism because a failed build leaves its
        // lists partly filled. A box can be read along three axes and may pass through the target
        // along only one of them.
        Prism prism;
        if (!prism.build(tool, *tool.getFace(i)) || !passes(tool, *target, prism))
            continue;
        ConvexCut cut(*target, prism.corners, prism.direction);
        const ConvexCut::Outcome outcome = cut.plan();
        // Nothing has been changed at this point, so a question can be answered from the plan
        // alone.
        if (outcome == ConvexCut::Outcome::NeedsKernel || isQuestion)
            return outcome != ConvexCut::Outcome::NeedsKernel;
        ConvexCut::Naming naming;
        // Sides are named in the order of the tool's faces, not of the corners, which depend on
        // the base chosen. Sides {4, 2, 3, 5} are handled as {1, 2, 0, 3}.
        naming.order = orderBy(prism.sides);
        naming.nameSide = [&](int side, Face* face) {
            const Face& old = *tool.getFace(prism.sides[side]);
            face->replaceSurface(old.getSharedSurface());
            // The new wall bounds material outside the tool, so it looks the opposite way from the
            // tool's own face.
            face->setReversed(!old.isReversed());
            inheritFace(face, old, tool, target->getGenerator(), options.index);
        };
        // Filled by the callback during apply. If there was nothing to apply it stays empty, and
        // the loop over corners below does nothing.
        std::vector<std::vector<Edge*>> made;
        naming.nameUprights = [&](const std::vector<std::vector<Edge*>>& uprights) {
            made = uprights;
            for (int corner : orderBy(prism.uprights))
                if (!uprights[corner].empty())
                    inheritEdge(uprights[corner], *tool.getEdge(prism.uprights[corner]), tool, target->getGenerator(),
                                options.index);
        };
        if (outcome == ConvexCut::Outcome::Cut)
            cut.apply(naming, options.keepFormerLoops);
        // One corner can yield several edges, each compared with the tool's upright. Tool edges
        // with tag -1 impose no direction.
        for (std::size_t corner = 0; corner < made.size(); ++corner) {  // keep the directions from the tool
            const Edge& old = *tool.getEdge(prism.uprights[corner]);
            for (Edge* edge : made[corner])
                if (old.getTag() != -1 &&
                    vecDot(edge->getVertex(1) - edge->getVertex(0), old.getVertex(1) - old.getVertex(0)) < 0)
                    GeomEdit::flip(edge);
        }
        return true;
    }
    return false;
}

bool cutByOutline(Geometry* target, const CurveLoop& outline, const XYZ& direction, const BooleanOptions& options,
                  bool isQuestion) {
    // No check of the ends is needed as in cutByPrism, since an outline with a direction has none.
    const std::vector<XYZ> corners = cornersOf(outline, direction);
    if (corners.empty())
        return false;
    ConvexCut cut(*target, corners, direction);
    const ConvexCut::Outcome outcome = cut.plan();
    // An outcome that is neither Cut nor NeedsKernel returns true with the target unchanged.
    if (outcome != ConvexCut::Outcome::Cut || isQuestion)
        return outcome != ConvexCut::Outcome::NeedsKernel;
    std::vector<FaceHist> histories;
    // Corner i is the start of curve i, so side i of the cut takes history i.
    for (const GCurve* curve : outline)
        histories.emplace_back(FaceHistoryKind::CopiedFace, curve->getTag(), options.index);
    ConvexCut::Naming naming;
    naming.order = orderBy(histories);
    naming.nameSide = [&](int side, Face* face) {
        if (target->getGenerator())
            target->getGenerator()->updateForFace(face, histories[side]);
    };
    cut.apply(naming, options.keepFormerLoops);
    return true;
}

// Extrudes the outline into a tool that overshoots the target by 1 at both ends, unless `from` or
// `to` stops it sooner. Both limits are measured from the outline's plane. For a target reaching
// from 0 to 5 and an outline at height 2, the ends are -3 and 4, that is heights -1 and 6.
Owner<Geometry> makeCutter(const Geometry& target, const CurveLoop& outline, const XYZ& direction, double from,
                           double to) {
    const Reach reach = target.getReach(direction);
    const double start = vecDot(outline.getCurve(0)->getEnd(0), direction);
    OwnerArr<CurveLoop> loops;
    loops.append(outline.copy());
    Owner<Geometry> tool(new Geometry(target.getEpsCntrl()));
    LocalGeomGenerator generator;
    tool->setGenerator(&generator);
    const double ends[2] = {std::max(reach.low - start - 1, from), std::min(reach.high - start + 1, to)};
    // An empty range, as when `from` lies beyond the target, gives null.
    if (!(ends[0] < ends[1]) || extrudeLoops(tool.get(), loops, direction, ends[0], ends[1]))
        return nullptr;
    for (int i = 0; i < tool->getNumFaces(); ++i) {
        FaceHist history;
        generator.getFaceHistForId(tool->getFace(i)->getTag(), &history);
        const bool isSide = history.getType() == FaceHistoryKind::SweepSide;
        // Exact comparison works because max and min return one of their arguments unchanged. A
        // cap at the caller's limit is tagged -2 or -3, a cap beyond the target -1, and a side its
        // curve's tag.
        const bool endsInside = !isSide && ends[history.getKey(1)] == (history.getKey(1) ? to : from);
        tool->getFace(i)->setTag(isSide ? history.getKey(1) : endsInside ? -2 - history.getKey(1) : -1);
    }
    for (int i = 0; i < tool->getNumEdges(); ++i)
        tool->getEdge(i)->setTag(-1);
    // The generator is local and the tool is returned, so the link must not remain.
    tool->setGenerator(nullptr);
    GeomEdit(*tool).finish(true);
    return tool;
}
// Scales `*direction` to unit length in place and returns a copy of the outline that runs
// counterclockwise about it. Null means a direction that cannot be normalized or an invalid
// outline; the given outline is never changed.
Owner<CurveLoop> prepareOutline(const Geometry& target, const CurveLoop& outline, XYZ* direction) {
    if (vecUnit(direction) || !outline.isValid(target.getEpsCntrl()))
        return nullptr;
    Owner<CurveLoop> prepared = outline.copy();
    if (!prepared->isCCW(*direction))
        prepared->flip();
    return prepared;
}

Err cutThrough(Geometry* target, const CurveLoop& given, const XYZ& direction, const BooleanOptions& options) {
    XYZ up = direction;
    const Owner<CurveLoop> outline = target ? prepareOutline(*target, given, &up) : nullptr;
    if (!outline)
        return badInput("cutThrough");
    if (!target->hasFaces())
        return Err_BadOperand;
    // Geometry that mixes solids and open shells is cut part by part through this same function.
    // Each part gets the original outline and direction and prepares them again.
    if (target->isGeometryOpen() && !isAllOpen(*target)) {
        const auto cut = [&](Geometry* part) { return cutThrough(part, given, direction, options); };
        return changeSolidsAndShells(target, cut, cut);
    }
    // Open shells skip the convex cut and go straight to the boolean.
    if (!options.forceKernel && !target->isGeometryOpen() && cutByOutline(target, *outline, up, options))
        return Err_Success;
    Owner<Geometry> tool = makeCutter(*target, *outline, up);
    // A copy, so the caller's options keep their own `forceKernel`.
    BooleanOptions forced = options;
    forced.forceKernel = true;
    return tool ? booleanSolidsAbsorbSecondOperand(target, std::move(tool), BooleanOperation::Difference, forced)
                : Err_InvalidInput;
}
