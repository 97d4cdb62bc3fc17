/*
 * Turns the loops and void solids of inserted instances into cutters for a host and works out how
 * deep each loop cuts. findInsertCutters brings the cuts from the symbol's coordinates into those
 * of the host's solids. For a loop, findSpan then limits the cut to the material that belongs to
 * the insert, using LoopPath to measure where the path meets the solids left by the step `uncut`;
 * simple cases skip this. makeCutterThrough extrudes a loop into a solid. Spans are distances
 * along the direction from the first point of the loop.
 */
#include "Wallix/InsertCutters.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/Outline.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomRebuild.h"
#include "Wallix/HostSolids.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

Arr<const Geometry*> findUncutSolids(const Element& element, GStepType::Enum after) {
    // This only caches a calculated state.
    auto& remembering = const_cast<Element&>(element);
    // The pointers in the result lead into this state and don't own the solids, so they must not
    // outlive it. An element without steps gives an empty list.
    const GRep* uncut = element.hasGeomSteps() ? GeomRebuild::getStateAfter(remembering, after) : nullptr;
    return uncut ? findSolids(*uncut) : Arr<const Geometry*>();
}

bool cutsAnyOf(const Geometry& cutter, const Arr<const Geometry*>& solids) {
    return std::any_of(solids.begin(), solids.end(), [&](const Geometry* solid) {
        // The operation overwrites its first operand, so each test needs a fresh copy. A failed
        // operation counts as no cut, and so does a volume of up to 1e-6, as when solids merely
        // touch.
        Geometry taken(cutter);
        return booleanSolidsCopySecondOperand(&taken, *solid, BooleanOperation::Intersection) == Err_Success &&
               taken.hasFaces() && taken.computeVolume() > 1e-6;
    });
}

Owner<Geometry> makeCutterThrough(const Outline& box, const CurveLoop& outline, const XYZ& direction,
                                  const Span& span) {
    XYZ along = direction;
    // An empty loop or box, or a direction that can't be normalised, gives no cutter, so callers
    // must check for null.
    if (outline.getNumCurves() == 0 || box.isEmpty() || vecUnit(&along))
        return nullptr;
    const XYZ start = outline.getCurve(0)->getEnd(0);
    // Starting at 0.0 keeps the plane of the loop in the range even if the box lies entirely to
    // one side of it.
    double low = 0.0, high = 0.0;
    for (int i = 0; i < 8; ++i) {
        low = std::min(low, vecDot(box.getCorner(i) - start, along));
        high = std::max(high, vecDot(box.getCorner(i) - start, along));
    }
    OwnerArr<CurveLoop> loops;
    loops.append(outline.copy());
    Owner<Geometry> cutter(new Geometry);
    // The extra 1.0 keeps the cutter's ends off the faces of the box, and the span can only
    // shorten it. Corners from -2.0 to 8.0 give -3.0 to 9.0; a span from -1.0 to 5.0 reduces this
    // to -1.0 to 5.0.
    const Err err =
        extrudeLoops(cutter.get(), loops, along, std::max(low - 1.0, span.low), std::min(high + 1.0, span.high));
    return err ? nullptr : std::move(cutter);
}

// ---- Depth of loops -----------------------------------------------------------------------------------------------

namespace {

// A host and the element with its solids: in-place content is cut in its type.
struct CutHost {
    ElementId id;
    const Element* shape = nullptr;
    Trf toModel;
};

CutHost getCutHost(const ADocument& doc, ElementId id) {
    const Element* host = doc.getElement(id);
    // An instance without steps of its own has its solids in the symbol, placed by its Trf. An id
    // without an element leaves `shape` null, which findCutSpan checks.
    const auto* drawnInPlace = host && !host->hasGeomSteps() ? asKindOf<Instance>(host) : nullptr;
    return drawnInPlace ? CutHost{id, drawnInPlace->getSymbol(), drawnInPlace->getTrf()} : CutHost{id, host, Trf()};
}

constexpr double kMaxLayerOfAir = 1.0;  // in feet, between leaves of a wall cut by the same insert

// 0.0 if the spans overlap or touch; {0, 1} and {3, 4} are 2 apart. unite also covers such a gap
// and gives {0, 4}.
double distanceBetween(const Span& a, const Span& b) { return std::max({0.0, a.low - b.high, b.low - a.high}); }
Span unite(const Span& a, const Span& b) { return {std::min(a.low, b.low), std::max(a.high, b.high)}; }

// Whether a line in the direction never enters the solids again after leaving them, because no solid extends beyond the
// plane of an exit face.
bool isCrossedOnce(const Arr<const Geometry*>& solids, const XYZ& direction) {
    Arr<const Face*> ways;
    std::vector<XYZ> corners;
    for (const Geometry* solid : solids) {
        // Faces parallel to the direction are left out, because a line along it doesn't pass
        // through them.
        for (int i = 0; i < solid->getNumFaces(); ++i)
            if (const Face* face = solid->getFace(i); !face->isParallelToVec(direction))
                ways.push_back(face);
        for (int i = 0; i < solid->getNumEdges(); ++i) {
            const Edge& edge = *solid->getEdge(i);
            Outline box;
            // The box of a curved edge reaches at least as far as the edge, so the test may fail
            // needlessly but doesn't overlook an extent.
            if (!edge.isStraight())
                edge.addToBBox(&box);
            for (int k = 0; k < (edge.isStraight() ? 2 : 8); ++k)
                corners.push_back(edge.isStraight() ? edge.getVertex(k) : box.getCorner(k));
        }
    }
    // Entry faces, whose normal points against the direction, pass if they are planar. With solids
    // at 0 to 1 and 3 to 4 along the path, the exit face at 1 has corners 3 beyond it, so the
    // answer is false. Without solids it is true.
    return std::all_of(ways.begin(), ways.end(), [&](const Face* face) {
        XYZ point, normal;
        if (!face->isPlanar() || face->evaluate({0.0, 0.0}, &point, &normal))
            return false;
        return vecDot(normal, direction) < 0.0 || std::none_of(corners.begin(), corners.end(), [&](const XYZ& corner) {
                   return vecDot(corner - point, normal) > 1e-6;
               });
    });
}

class LoopPath {
public:
    // The outline is kept by reference and must outlive the path. It needs at least one curve, and
    // the direction must be a unit vector; findInsertCutters checks both.
    LoopPath(const CurveLoop& outline, const XYZ& direction) : m_outline(outline), m_direction(direction) {
        const XYZ x = getOrientedOrthoVecFrom(direction);
        m_toPath = Trf(x, vecCross(direction, x), direction, outline.getCurve(0)->getEnd(0)).invert();
    }

    // The intervals in which the path is within solids, in order. Touching intervals are merged.
    std::vector<Span> findMaterial(const Arr<const Geometry*>& solids, const Trf& trf = Trf()) const {
        std::vector<Span> found;
        for (const Geometry* solid : solids) {
            OwnerArr<Geometry> bodies;
            // One solid can cross the path several times, like the two sides of a round wall, so
            // its pieces are measured separately.
            cutOut(*solid, trf).getComponents(&bodies);
            for (Geometry* body : bodies) {
                Outline box;
                if (body->transform(m_toPath) == Err_Success)
                    body->addToBBox(&box);
                if (!box.isEmpty())
                    found.push_back({box.getMin().z, box.getMax().z});
            }
        }
        // Once sorted by their lower ends, spans only need comparing with the last merged one: {0,
        // 1}, {1, 2} and {4, 5} become {0, 2} and {4, 5}.
        std::sort(found.begin(), found.end(), [](const Span& a, const Span& b) { return a.low < b.low; });
        std::vector<Span> merged;
        for (const Span& span : found)
            if (!merged.empty() && distanceBetween(merged.back(), span) < 1e-6)
                merged.back() = unite(merged.back(), span);
            else
                merged.push_back(span);
        return merged;
    }

private:
    // The part of a solid in the path; if it can't be determined, the whole solid.
    Geometry cutOut(const Geometry& solid, const Trf& trf) const {
        Geometry common(solid);
        common.setGenerator(nullptr);
        if (!trf.isIdentity())
            common.transform(trf);
        Outline box;
        common.addToBBox(&box);
        if (const Owner<Geometry> cutter = makeCutterThrough(box, m_outline, m_direction))
            booleanSolidsCopySecondOperand(&common, *cutter, BooleanOperation::Intersection);
        return common;
    }

    const CurveLoop& m_outline;
    XYZ m_direction;
    Trf m_toPath;  // moves the first point of the loop to the origin and the direction to the z axis
};

// If the loop fits between the inner sides of a round wall, it can end at the wall's axis. This avoids examining the
// solid.
bool findSpanInRoundWall(const Element& element, const CurveLoop& outline, const XYZ& direction, Span* span) {
    const auto* wall = asKindOf<ArcWall>(&element);
    const GArc* circle = wall ? wall->getCircle() : nullptr;
    if (!circle || !vecsAreOrthogonal(direction, circle->getNorm()))
        return false;
    Outline box;
    outline.getBBox(&box);
    const XYZ sideways = vecCross(direction, circle->getNorm());
    // With a radius of 10 and a width of 1, the corners must be less than 9.5 to the side of the
    // centre; further out, the path could graze the wall without reaching the clear space.
    for (int i = 0; i < 8; ++i)
        if (std::fabs(vecDot(box.getCorner(i) - circle->getCenter(), sideways)) >=
            circle->getRadius() - 0.5 * wall->getWidth())
            return false;
    // Only the end towards the axis is limited, which spares the far side of the wall. An axis at
    // 10.0 sets `high`, one at -10.0 sets `low`.
    const double axis = vecDot(circle->getCenter() - outline.getCurve(0)->getEnd(0), direction);
    (axis > 0.0 ? span->high : span->low) = axis;
    return true;
}

// The first of equally near spans wins. An empty list gives its end, so callers check for that
// before dereferencing.
std::vector<Span>::const_iterator findNearest(const std::vector<Span>& spans, const Span& to) {
    return std::min_element(spans.begin(), spans.end(), [&](const Span& a, const Span& b) {
        return distanceBetween(a, to) < distanceBetween(b, to);
    });
}

// The interval from the insert's own material through that of further hosts, as long as they continue it.
Span findCutSpan(const LoopPath& path, const CutHost& host, const Arr<ElementId>& hosts, GStepType::Enum uncut) {
    const auto findMaterial = [&](ElementId id) {
        // The given host is used as it is, since its shape may be a copy. Others are looked up in
        // the document and measured in the coordinates of the given one.
        const CutHost in = id == host.id ? host : getCutHost(*host.shape->getDocument(), id);
        return in.shape ? path.findMaterial(findUncutSolids(*in.shape, uncut), host.toModel.invert() * in.toModel)
                        : std::vector<Span>();
    };
    Span way{0.0, 0.0};
    const std::vector<Span> own = findMaterial(hosts[0]);
    if (!own.empty())
        way = *findNearest(own, way);
    std::vector<Span> further;
    for (int i = 1; i < hosts.size(); ++i)
        for (const Span& span : findMaterial(hosts[i]))
            further.push_back(span);
    // The nearest span is tried first, so once it is too far away, the rest are too. From {0,
    // 0.5}, the span {0.7, 1} is 0.2 away and extends the way to {0, 1}; {4, 5} is then 3 away and
    // ends the search.
    while (!further.empty()) {
        const auto next = findNearest(further, way);
        if (distanceBetween(*next, way) > kMaxLayerOfAir)
            break;
        way = unite(way, *next);
        further.erase(next);
    }
    return way;
}

// A wall that meets the host at a corner runs along the path, or at least isn't perpendicular to it.
bool runsAlong(const Element& element, const XYZ& direction) {
    const auto* wall = asKindOf<VWall>(&element);
    const auto* line = wall ? asKindOf<GLine>(wall->getCurve()) : nullptr;
    return line && std::fabs(vecDot(line->getDirection(), direction)) > std::sin(kTenthOfDegree);
}

// The interval in which a loop cuts a host, in the coordinates of its solids. The first of `hosts` is the one that
// contains the insert. False if the loop misses the host or meets it only elsewhere.
bool findSpan(const CutHost& host, const Arr<ElementId>& hosts, bool chosenByUser, const CurveLoop& outline,
              const XYZ& direction, GStepType::Enum uncut, Span* span) {
    const Arr<const Geometry*> solids = findUncutSolids(*host.shape, uncut);
    const bool isMainHost = host.id == hosts[0], isOneStretch = isCrossedOnce(solids, direction);
    // In both cases the main host needs no measurement. If it is crossed once, `span` stays as the
    // caller passed it, and the result is true without testing whether the loop meets the solids.
    if (isMainHost && (isOneStretch || findSpanInRoundWall(*host.shape, outline, direction, span)))
        return true;

    const LoopPath path(outline, direction);
    const std::vector<Span> own = path.findMaterial(solids);
    const bool isAtCorner = !isMainHost && !chosenByUser && runsAlong(*host.shape, direction);
    Span way{0.0, 0.0};
    // For a host chosen by the user or met at a corner, only the material of the first host
    // counts, so the way doesn't carry on through further ones.
    if (!isMainHost)
        way = findCutSpan(path, host, chosenByUser || isAtCorner ? Arr<ElementId>{hosts[0]} : hosts, uncut);
    if (isAtCorner && way.low == way.high)
        return false;
    if (isAtCorner)
        *span = way;  // no deeper than the hole to which it belongs
    // These hosts are cut at the stretch nearest to the way even if it doesn't touch it; others
    // are only cut where they do touch it.
    if ((isMainHost || chosenByUser) && !own.empty())
        way = *findNearest(own, way);

    const auto isCut = [&](const Span& stretch) { return distanceBetween(stretch, way) == 0.0; };
    const auto first = std::find_if(own.begin(), own.end(), isCut);
    // Here the span needs no more limits, only an answer whether the host is met at all.
    if (first == own.end() || isOneStretch || isAtCorner)
        return first != own.end();
    const auto next = std::find_if_not(first, own.end(), isCut);
    // Ending halfway into a gap keeps the cutter clear of the faces on both sides. With material
    // at {0, 1}, {3, 4} and {6, 7} and a way of {3, 4}, the span becomes 2 to 5. Without a
    // neighbour, that end isn't limited here.
    if (first != own.begin())
        span->low = 0.5 * (first[-1].high + first->low);
    if (next != own.end())
        span->high = 0.5 * (next[-1].high + next->low);
    return true;
}

// Bit 0 tells voids from loops, the cut starts at bit 1 and the instance at bit 16: instance 2
// with cut 3 as a void gives 131079. Keys stay distinct while the index of a cut is below 32768.
int makeKey(int instance, int cut, bool isVoid) { return instance << 16 | cut << 1 | int(isVoid); }

}  // namespace

// ---- All cutters --------------------------------------------------------------------------------------------------

bool findInsertCutters(const Element& element, const Arr<const InsertableInst*>& instances, bool chosenByUser,
                       std::vector<InsertCutter>* cutters, GStepType::Enum uncut) {
    // Becomes false if a cut can't be brought into the host's coordinates, though the others are
    // still collected. Cuts without a loop, a tool or a valid host, or whose loop misses the host,
    // are skipped without affecting it.
    bool isComplete = true;
    for (int k = 0; k < instances.size(); ++k) {
        const InsertableInst& instance = *instances[k];
        const auto findHost = [&](int reference) {
            CutHost host =
                getCutHost(*element.getDocument(), instance.findCutHost(reference, element.getId(), chosenByUser));
            host.shape = &element;  // a copy if called for a view
            return host;
        };
        for (int i = 0; i < instance.getNumCutsFromSymbol(); ++i) {
            const CurveLoop* loop = nullptr;
            int reference = -1;
            // `k` is the position in `instances`, so keys only correspond between calls that pass
            // the same order.
            InsertCutter cutter{.key = makeKey(k, i, false)};
            if (!instance.getCutFromSymbol(i, &loop, cutter.direction.data(), &reference) || !loop)
                continue;
            const CutHost host = findHost(reference);
            if (!host.id.isValid())
                continue;
            // Leads from the symbol to the model and from there into the coordinates of the host's
            // solids, which differ from the model's for in-place content.
            const Trf trf = host.toModel.invert() * instance.getTotalTrf();
            cutter.outline = loop->transformLoop(trf);
            cutter.direction = trf.mapVector(cutter.direction);
            // findSpan reads the first curve and needs a unit direction, which a scaling Trf would
            // spoil, so both are dealt with first.
            if (!cutter.outline || cutter.outline->getNumCurves() == 0 || vecUnit(&cutter.direction))
                isComplete = false;
            else if (findSpan(host, instance.getCutElements(reference), chosenByUser, *cutter.outline, cutter.direction,
                              uncut, &cutter.span))
                cutters->push_back(std::move(cutter));
        }
        for (int i = 0; i < instance.getNumComplexCutsFromSymbol(); ++i) {
            const Geometry* tool = nullptr;
            int reference = -1;
            instance.getComplexCutInfoFromSymbol(i, &reference, &tool);
            const CutHost host = findHost(reference);
            if (!tool || !host.id.isValid())
                continue;
            // A void already has its full shape, so no span is worked out. The tool is copied
            // because the transformation changes the solid.
            InsertCutter cutter{.key = makeKey(k, i, true), .solid = Owner<Geometry>(new Geometry(*tool))};
            if (cutter.solid->transform(host.toModel.invert() * instance.getTotalTrf()) == Err_Success)
                cutters->push_back(std::move(cutter));
            else
                isComplete = false;
        }
    }
    return isComplete;
}
