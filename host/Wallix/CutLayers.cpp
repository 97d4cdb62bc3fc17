/*
 * Splits a cut face into one face per layer by measuring depth from the outer side of the first
 * layer. The entry point at the end walks the layers with a running depth and asks one LayerCutter
 * for the part between two depths. The cutter decides once how depth is measured: along a straight
 * direction for straight walls and flat slabs, by radius for round walls, or else with a solid
 * built for each layer. Convex outlines and regular round walls are computed directly from their
 * corners; the remaining cases use boolean intersections. A null face means that no part was
 * obtained for that layer.
 */
#include "Wallix/CutLayers.h"

#include "Formex/CurveTools.h"
#include "Formex/Edge.h"
#include "Formex/FaceBooleans.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/Outline.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Wallix/HostInfill.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr double kTolerance = 1e-6;

// The first layer starts at a point; the others follow in a direction.
struct Stack {
    // Here `inwards` must be a unit vector, so that depths are lengths that can be compared with
    // layer widths. Depth is 0 on the outer side of the first layer and grows towards the last.
    XYZ start, inwards;
    double getDepth(const XYZ& point) const { return vecDot(point - start, inwards); }
};

// On false, the stack may already have been written, so it must not be used then.
bool findStack(const HostObj& host, double width, Stack* stack) {
    if (const auto* wall = asKindOf<VWall>(&host)) {
        const auto* line = asKindOf<GLine>(wall->getCurve());
        if (!line)
            return false;
        // The cross product with the vertical gives the right-hand side. A wall along (1, 0, 0)
        // has right (0, -1, 0). If it is 0.3 wide, lies at y = 0 and isn't flipped, the first
        // layer starts at y = 0.15, and y = -0.15 has depth 0.3.
        const XYZ right = vecCross(line->getDirection(), {0, 0, 1});
        stack->inwards = wall->isFlipped_() ? -right : right;
        stack->start = line->getEnd(0) - 0.5 * width * stack->inwards;
        return true;
    }
    // Profile roofs are left out here because their layers come from createLayers instead.
    const auto* sketched = asKindOf<ProfileRoof>(&host) ? nullptr : asKindOf<SketchedHost>(&host);
    const Sketch* sketch = sketched ? sketched->getSketch() : nullptr;
    const Geometry* solid = host.getGeometry();
    if (!sketch || !solid)
        return false;
    // A sketch may face up or down. Turning its normal upwards makes depth start at the top in
    // both cases.
    const XYZ up = sketch->getNorm().z < 0.0 ? -sketch->getNorm() : sketch->getNorm();
    const Reach reach = solid->getReach(up);
    *stack = {reach.high * up, -up};
    // The solid must be exactly as thick as its layers along the normal. With a reach from 2.7 to
    // 3.0 and a width of 0.3, depth 0 is at 3.0 and the test passes; a solid of another extent
    // isn't treated as a stack.
    return std::fabs(reach.high - reach.low - width) <= kTolerance;
}

// ---- Convex outlines with straight sides: most walls and slabs ------------------------------------------------------

using Polygon = std::vector<XYZ>;

// False if an edge has inner points or a loop turns against the normal at a corner. The earlier
// loops may already be in `outlines` by then, so callers must discard them.
bool getConvexOutlines(const Face& face, std::vector<Polygon>* outlines) {
    for (int i = 0; i < face.getNumLoops(); ++i) {
        const Arr<EdgeUse>& uses = face.getLoop(i)->getUses();
        Polygon polygon;
        for (const EdgeUse& use : uses) {
            if (use.edge->getNumInnerPnts())
                return false;
            polygon.push_back(use.start());
        }
        const XYZ normal = face.getNormal(polygon[0]);
        for (size_t corner = 0; corner < polygon.size(); ++corner) {
            const XYZ &from = polygon[corner], &at = polygon[(corner + 1) % polygon.size()],
                      &to = polygon[(corner + 2) % polygon.size()];
            // With normal (0, 0, 1), a left turn from (1, 0, 0) to (0, 1, 0) gives 1 and a right
            // turn gives -1. Corners on a straight edge give 0 and are accepted. A loop that runs
            // the other way round the normal is rejected too.
            if (vecDot(vecCross(at - from, to - at), normal) < -kTolerance)
                return false;
        }
        outlines->push_back(std::move(polygon));
    }
    return true;
}

// Clips twice, first to depths above `from`, then to depths below `to`; the sign turns the second
// test into the first. The polygon must be convex, since a concave one could fall into several
// pieces that this would join into one. The result is empty if the polygon is completely outside.
Polygon clip(const Polygon& polygon, const Stack& stack, double from, double to) {
    Polygon part = polygon;
    for (const auto& [border, sign] : {std::pair(from, 1.0), {to, -1.0}}) {
        const Polygon whole = std::move(part);
        part.clear();
        for (size_t i = 0; i < whole.size(); ++i) {
            const XYZ &a = whole[i], &b = whole[(i + 1) % whole.size()];
            const double depthA = sign * (stack.getDepth(a) - border), depthB = sign * (stack.getDepth(b) - border);
            if (depthA >= -kTolerance)
                part.push_back(a);
            // A new corner is needed where the edge clearly changes sides. A corner within the
            // tolerance of the border was kept above and would otherwise appear twice. For an edge
            // from depth 0 to 0.3 and a border at 0.1, the values are -0.1 and 0.2, so the new
            // point is a third of the way along.
            if ((depthA < -kTolerance && depthB > kTolerance) || (depthA > kTolerance && depthB < -kTolerance))
                part.push_back(a + depthA / (depthA - depthB) * (b - a));
        }
    }
    return part;
}

// All outlines become loops of a single face. Null without outlines, which is how a missed layer
// is reported.
Owner<Face> makeFace(const std::vector<Polygon>& outlines, const XYZ& normal) {
    OwnerArr<CurveLoop> loops;
    for (const Polygon& outline : outlines)
        loops.append(makePolygon(Arr<XYZ>(outline.begin(), outline.end())));
    Geometry holder;
    const Face* face = loops.empty() ? nullptr : holder.addFace(Plane(normal, outlines[0][0]), loops);
    // The face belongs to the local geometry, so the caller gets a copy that outlives it.
    return face ? face->standAloneCopy() : nullptr;
}

// ---- Other outlines -------------------------------------------------------------------------------------------------

Owner<Face> cutOut(const Face& cut, const XYZ& normal, const Stack& stack, double from, double to) {
    // Intersects the cut with a band that covers the depths of the layer. This also works for
    // concave and curved outlines.
    Outline box;
    cut.getBBox(&box);
    XYZ across = stack.inwards - vecDot(stack.inwards, normal) * normal;
    // The slope is the depth gained per unit of length within the cut. For a cut at 45 degrees to
    // the layers it is about 0.707, so a layer of 0.1 appears about 0.141 wide. A cut parallel to
    // the layers has no such direction and gives null.
    const double slope = vecLength(across);
    if (vecUnit(&across) != Err_Success)
        return nullptr;
    const XYZ along = vecCross(normal, across), middle = box.getCenter();
    // Measured from the middle to either side, this is more than the diagonal of the box, so the
    // band extends past the cut at both ends.
    const double reach = vecLength(box.getSize()) + 1.0;
    const auto at = [&](double depth, double side) {
        return middle + (depth - stack.getDepth(middle)) / slope * across + side * reach * along;
    };
    const Owner<Face> band = makeFace({{at(from, -1), at(from, 1), at(to, 1), at(to, -1)}}, normal);
    Owner<Face> part = cut.standAloneCopy();
    return band && !replaceByBoolean(part.get(), *band, BooleanOperation::Intersection) ? std::move(part) : nullptr;
}

// ---- Round walls ----------------------------------------------------------------------------------------------------

struct Ring {
    XYZ center;
    double start = 0.0, growth = 1.0;  // radius of the outer side; 1 or -1 towards the last layer
    // With an outer radius of 5.15 and a growth of -1, a depth of 0.3 gives 4.85.
    double getRadius(double depth) const { return start + growth * depth; }
};

bool findRing(const HostObj& host, double width, Ring* ring) {
    const auto* wall = asKindOf<VWall>(&host);
    const double inwards = wall && wall->isFlipped_() ? -1.0 : 1.0;
    // The first curve is the outer side of the first layer, the second that of the last one.
    // Comparing their radii shows whether depth grows towards the centre or away from it, which
    // the flip alone doesn't tell.
    const Owner<GCurve> sides[] = {wall ? wall->makeCurveBeside(-0.5 * inwards * width) : nullptr,
                                   wall ? wall->makeCurveBeside(0.5 * inwards * width) : nullptr};
    const auto *first = asKindOf<GArc>(sides[0].get()), *last = asKindOf<GArc>(sides[1].get());
    if (first && last)
        *ring = {first->getCenter(), first->getRadius(), last->getRadius() > first->getRadius() ? 1.0 : -1.0};
    return first && last;
}

// In plans, the outline follows both sides of the wall and is straight between them. The outline of a layer does the
// same with the layer's radii.
class RingInPlan {
public:
    RingInPlan(const Ring& ring, double width, double from, double to)
        : m_ring(ring),
          m_ofWall{ring.getRadius(0.0), ring.getRadius(width)},
          m_ofLayer{ring.getRadius(from), ring.getRadius(to)} {}

    // Each corner of the wall's outline is moved along the adjacent edge that crosses the wall
    // until it meets the side of the layer. Null if a corner has no such edge, or if an edge along
    // a side isn't an arc of the wall.
    Owner<CurveLoop> makeOutline(const Face& cut, const EdgeLoop& whole) const {
        const Arr<EdgeUse>& uses = whole.getUses();
        std::vector<XYZ> corners;
        for (int i = 0; i < uses.size(); ++i) {
            const EdgeUse &before = uses[(i + uses.size() - 1) % uses.size()], &after = uses[i];
            XYZ corner;
            // The corner itself is passed as the start, because its side selects the radius of the
            // layer. If the following edge stays on one side, the preceding one is used backwards.
            if (!(findSide(after.end()) != findSide(after.start()) ? findCorner(after.start(), after.end(), &corner)
                                                                   : findCorner(before.end(), before.start(), &corner)))
                return nullptr;
            corners.push_back(corner);
        }
        Owner<CurveLoop> outline(new CurveLoop);
        for (int i = 0; i < uses.size(); ++i) {
            const XYZ &from = corners[i], &to = corners[(i + 1) % corners.size()];
            const Owner<GCurve> curve = uses[i].edge->convertToCrv(&cut);
            // All corners were found above, so this is 0 or 1 and can be used as an index below.
            const int side = findSide(uses[i].start());
            if (side != findSide(uses[i].end())) {
                outline->append(Owner<GCurve>(new GLine(from, to)));
                continue;
            }
            const XYZ way = curve->getPoint(0.5) - m_ring.center, flat(way.x, way.y, 0.0);
            if (!asKindOf<GArc>(curve.get()) || std::fabs(vecLength(flat) - m_ofWall[side]) > kTolerance)
                return nullptr;
            // Scaling moves the middle of the arc radially. If the wall's side has radius 5.0 and
            // the layer's 4.9, the factor is 0.98. The height comes from the start, which keeps
            // the arc in the plane of the cut.
            const XYZ middle = m_ring.center + m_ofLayer[side] / vecLength(flat) * flat;
            outline->append(GArc::throughPoints(from, {middle.x, middle.y, from.z}, to));
        }
        return outline;
    }

private:
    int findSide(const XYZ& point) const {  // -1: within the wall
        const double radius = std::hypot(point.x - m_ring.center.x, point.y - m_ring.center.y);
        for (const int side : {0, 1})
            if (std::fabs(radius - m_ofWall[side]) <= kTolerance)
                return side;
        return -1;
    }
    // The intersection of a line through the wall with the side of the layer.
    bool findCorner(const XYZ& start, const XYZ& end, XYZ* corner) const {
        const int side = findSide(start);
        if (side < 0 || findSide(end) != 1 - side)
            return false;
        const XYZ along = end - start, out(start.x - m_ring.center.x, start.y - m_ring.center.y, 0.0);
        // Solves |out + t * along| = radius for t. From (5, 0) to (4.7, 0) with centre 0 and
        // radius 4.9, a = 0.09, b = -1.5, c = 0.99 and the root is 1.47, so t is a third and the
        // corner is at 4.9. If the line misses the circle, the root isn't a number, both
        // comparisons below are false and no corner is found.
        const double a = vecDot(along, along), b = vecDot(along, out),
                     c = vecDot(out, out) - m_ofLayer[side] * m_ofLayer[side], root = std::sqrt(b * b - a * c);
        for (const double at : {(-b - root) / a, (-b + root) / a})
            if (at >= -kTolerance && at <= 1.0 + kTolerance) {
                *corner = start + at * along;
                return true;
            }
        return false;
    }

    const Ring& m_ring;
    // The first entry belongs to the side of the first layer, the second to that of the last;
    // findSide returns this index.
    const double m_ofWall[2], m_ofLayer[2];
};

// In a vertical cut, the layers are next to each other, either on one side of the centre or on both.
bool cutUpright(const std::vector<Polygon>& outlines, const XYZ& normal, const Ring& ring, double from, double to,
                std::vector<Polygon>* parts) {
    const XYZ level = vecCross({0, 0, 1}, normal);
    const double away = vecDot(outlines[0][0] - ring.center, normal);
    // Half the chord that the cut plane makes in the circle of this radius. With radius 5 and a
    // plane 3 from the centre it is 4. A circle that the plane doesn't reach gives 0.
    const auto getPlace = [&](double depth) {
        const double radius = ring.getRadius(depth);
        return std::sqrt(std::max(0.0, radius * radius - away * away));
    };
    const double places[] = {getPlace(from), getPlace(to)};
    for (const Polygon& outline : outlines) {
        const double side = vecDot(outline[0] + outline[1] + outline[2] - 3.0 * ring.center, level) < 0.0 ? -1.0 : 1.0;
        const Stack stack{ring.center, side * level};
        // An outline that extends across the centre can't be measured from one side, so it is left
        // to the solids.
        if (std::any_of(outline.begin(), outline.end(), [&](const XYZ& point) { return stack.getDepth(point) < 0.0; }))
            return false;
        // If the radii shrink with depth, the first place is the greater one, but clip needs them
        // in ascending order.
        Polygon part = clip(outline, stack, std::min(places[0], places[1]), std::max(places[0], places[1]));
        if (part.size() > 2)
            parts->push_back(std::move(part));
    }
    return true;
}

// False if the outline has a different shape.
bool cutOut(const Face& cut, const XYZ& normal, const Ring& ring, double width, double from, double to,
            Owner<Face>* part) {
    std::vector<Polygon> outlines, parts;
    if (std::fabs(normal.z) <= kTolerance) {
        if (!getConvexOutlines(cut, &outlines) || !cutUpright(outlines, normal, ring, from, to, &parts))
            return false;
        *part = makeFace(parts, normal);
        // The part may be null here: the shape was suitable, but the layer isn't in the cut. This
        // differs from false, which makes the caller try solids.
        return true;
    }
    if (!vecsAreParallel(normal, {0, 0, 1}))
        return false;
    OwnerArr<CurveLoop> loops;
    for (int i = 0; i < cut.getNumLoops(); ++i) {
        Owner<CurveLoop> loop = RingInPlan(ring, width, from, to).makeOutline(cut, *cut.getLoop(i));
        if (!loop)
            return false;
        loops.append(std::move(loop));
    }
    Geometry holder;
    const Face* face = loops.empty() ? nullptr : holder.addFace(Plane(normal, loops[0]->getCurve(0)->getEnd(0)), loops);
    if (face)
        *part = face->standAloneCopy();
    return face;
}

// ---- Other layers: pitched roofs, and round walls with openings of other shapes -------------------------------------

Owner<Geometry> makeLayer(const HostObj& host, double width, double from, double to) {
    // Wall layers are made too large on purpose: they start 1.0 below the wall and end 1.0 above
    // it, and openings are ignored. They must be intersected with the cut afterwards.
    Owner<Geometry> layer;
    if (const auto* roof = asKindOf<ProfileRoof>(&host))
        return roof->createLayers(from, to, &layer) ? nullptr : std::move(layer);
    const auto* wall = asKindOf<VWall>(&host);
    Outline box;
    if (!wall || !wall->getBBox(&box))
        return nullptr;
    const double inwards = wall->isFlipped_() ? -1.0 : 1.0;
    OwnerArr<CurveLoop> outline;
    // Distances count from the middle of the wall. For a width of 0.3, the layer from 0 to 0.1
    // lies between -0.15 and -0.05, or between 0.15 and 0.05 if the wall is flipped.
    outline.append(
        makeStripOutline(*wall, inwards * (from - 0.5 * width), inwards * (to - 0.5 * width), box.getMin().z - 1.0));
    layer = Owner<Geometry>(new Geometry);
    return outline[0] && !extrudeLoops(layer.get(), outline, {0, 0, 1}, 0.0, box.getSize().z + 2.0) ? std::move(layer)
                                                                                                    : nullptr;
}

// A null solid is accepted, so the result of makeLayer can be passed on unchecked.
Owner<Face> getSection(const Owner<Geometry>& solid, const Plane& plane) {
    OwnerArr<Face> sections;
    return solid && !solid->cutWithPlane(plane, &sections) && !sections.empty() ? sections[0]->standAloneCopy()
                                                                                : nullptr;
}

// If no opening or other element has cut the host, its layers are complete, too.
bool isWhole(const HostObj& host, const Face& cut, const Plane& plane, double width) {
    // The comparison is made for roofs alone, because the oversized solid of a wall would not
    // match the area of its cut.
    const Owner<Face> whole =
        asKindOf<ProfileRoof>(&host) ? getSection(makeLayer(host, width, 0.0, width), plane) : nullptr;
    return whole && std::fabs(whole->getArea() - cut.getArea()) <= kTolerance;
}

// ---- A single cut of a host -----------------------------------------------------------------------------------------

class LayerCutter {
public:
    LayerCutter(const HostObj& host, const Face& cut, const Plane& plane, double width)
        : m_host(host),
          m_cut(cut),
          m_plane(plane),
          m_width(width),
          m_isStack(findStack(host, width, &m_stack)),
          m_isConvex(m_isStack && getConvexOutlines(cut, &m_outlines)),
          m_isRing(!m_isStack && findRing(host, width, &m_ring)),
          m_isWhole(!m_isStack && !m_isRing && isWhole(host, cut, plane, width)) {}

    Owner<Face> cutOut(double from, double to) const {
        if (m_isConvex)
            return clipOutlines(from, to);
        if (m_isStack)
            return ::cutOut(m_cut, m_plane.getNorm(), m_stack, from, to);
        Owner<Face> part;
        // True with a null part ends the search as well, since the layer is known to be missing
        // from this cut.
        if (m_isRing && ::cutOut(m_cut, m_plane.getNorm(), m_ring, m_width, from, to, &part))
            return part;
        Owner<Face> section = getSection(makeLayer(m_host, m_width, from, to), m_plane);
        if (!section || m_isWhole)
            return section;
        // Intersecting with the actual cut removes openings and whatever the layer solid has in
        // excess.
        part = m_cut.standAloneCopy();
        return replaceByBoolean(part.get(), *section, BooleanOperation::Intersection) ? nullptr : std::move(part);
    }

private:
    Owner<Face> clipOutlines(double from, double to) const {
        std::vector<Polygon> clipped;
        // Fewer than three corners mean that the outline at most touches the layer.
        for (const Polygon& outline : m_outlines)
            if (Polygon polygon = clip(outline, m_stack, from, to); polygon.size() > 2)
                clipped.push_back(std::move(polygon));
        return makeFace(clipped, m_plane.getNorm());
    }

    const HostObj& m_host;
    const Face& m_cut;
    const Plane m_plane;
    const double m_width;
    // These three must stay above the flags. Members are initialised in order of declaration, and
    // the initialisers of the flags fill them.
    Stack m_stack;
    Ring m_ring;
    std::vector<Polygon> m_outlines;
    const bool m_isStack, m_isConvex, m_isRing, m_isWhole;
};

}  // namespace

OwnerArr<Face> divideIntoLayers(const HostObj& element, const Face& cut) {
    const auto* infill = asKindOf<HostInfill>(&element);  // its layers continue those of the surrounding wall
    const HostObj* around = infill ? infill->getUltimostHost() : nullptr;
    const HostObj& host = around ? *around : element;
    OwnerArr<Face> parts;
    const CompoundStructure* structure = host.getCompoundStructure_();
    XYZ point, normal;
    if (!structure || cut.evaluateAtCenterOfEnvelope(&point, &normal) != Err_Success)
        return parts;
    const LayerCutter cutter(host, cut, Plane(normal, point), structure->getTotalWidth());
    double from = 0.0;
    for (const CompoundLayer& layer : structure->getLayers()) {
        // Layers without thickness get a null entry, so that the index of a face is still that of
        // its layer.
        parts.append(layer.m_width > kTolerance ? cutter.cutOut(from, from + layer.m_width) : nullptr);
        from += layer.m_width;
    }
    return parts;
}
