#include "Wallix/CutLayers.h"

#include "Formex/CurveTools.h"
#include "Formex/Edge.h"
#include "Formex/FaceBooleans.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr double kTolerance = 1e-6;

// The first layer begins at a point, and the others follow in a direction.
struct Stack {
    XYZ start, inwards;
    double getDepth(const XYZ& point) const { return vecDot(point - start, inwards); }
};

bool findStack(const HostObj& host, double width, Stack* stack) {
    if (const auto* wall = asKindOf<VWall>(&host)) {
        const auto* line = asKindOf<GLine>(wall->getCurve());
        if (!line)
            return false;
        const XYZ right = vecCross(line->getDirection(), {0, 0, 1});
        stack->inwards = wall->isFlipped_() ? -right : right;
        stack->start = line->getEnd(0) - 0.5 * width * stack->inwards;
        return true;
    }
    const auto* sketched = asKindOf<ProfileRoof>(&host) ? nullptr : asKindOf<SketchedHost>(&host);
    const Sketch* sketch = sketched ? sketched->getSketch() : nullptr;
    const Geometry* solid = host.getGeometry();
    if (!sketch || !solid)
        return false;
    const XYZ up = sketch->getNorm().z < 0.0 ? -sketch->getNorm() : sketch->getNorm();
    const Reach reach = solid->getReach(up);
    *stack = {reach.high * up, -up};
    return std::fabs(reach.high - reach.low - width) <= kTolerance;
}

// ---- Outlines with straight sides that turn nowhere inwards: most walls and slabs -----------------------------------

using Polygon = std::vector<XYZ>;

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
            if (vecDot(vecCross(at - from, to - at), normal) < -kTolerance)
                return false;
        }
        outlines->push_back(std::move(polygon));
    }
    return true;
}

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
            if ((depthA < -kTolerance && depthB > kTolerance) || (depthA > kTolerance && depthB < -kTolerance))
                part.push_back(a + depthA / (depthA - depthB) * (b - a));
        }
    }
    return part;
}

Owner<Face> makeFace(const std::vector<Polygon>& outlines, const XYZ& normal) {
    OwnerArr<CurveLoop> loops;
    for (const Polygon& outline : outlines)
        loops.append(makePolygon(Arr<XYZ>(outline.begin(), outline.end())));
    Geometry holder;
    const Face* face = loops.empty() ? nullptr : holder.addFace(Plane(normal, outlines[0][0]), loops);
    return face ? face->standAloneCopy() : nullptr;
}

// ---- All others -----------------------------------------------------------------------------------------------------

Owner<Face> cutOut(const Face& cut, const XYZ& normal, const Stack& stack, double from, double to) {
    Outline box;
    cut.getBBox(&box);
    XYZ across = stack.inwards - vecDot(stack.inwards, normal) * normal;
    const double slope = vecLength(across);
    if (vecUnit(&across) != Err_Success)
        return nullptr;
    const XYZ along = vecCross(normal, across), middle = box.getCenter();
    const double reach = vecLength(box.getSize()) + 1.0;
    const auto at = [&](double depth, double side) {
        return middle + (depth - stack.getDepth(middle)) / slope * across + side * reach * along;
    };
    const Owner<Face> band = makeFace({{at(from, -1), at(from, 1), at(to, 1), at(to, -1)}}, normal);
    Owner<Face> part = cut.standAloneCopy();
    return band && !replaceByBoolean(part.get(), *band, BooleanOperation::Intersection) ? std::move(part) : nullptr;
}

// ---- Layers that are no slabs: those of round walls and pitched roofs
// ------------------------------------------------

Owner<Geometry> makeLayer(const HostObj& host, double width, double from, double to) {
    Owner<Geometry> layer;
    if (const auto* roof = asKindOf<ProfileRoof>(&host))
        return roof->createLayers(from, to, &layer) ? nullptr : std::move(layer);
    const auto* wall = asKindOf<VWall>(&host);
    Outline box;
    if (!wall || !wall->getBBox(&box))
        return nullptr;
    const double inwards = wall->isFlipped_() ? -1.0 : 1.0;
    OwnerArr<CurveLoop> outline;
    outline.append(
        makeStripOutline(*wall, inwards * (from - 0.5 * width), inwards * (to - 0.5 * width), box.getMin().z - 1.0));
    layer = Owner<Geometry>(new Geometry);
    return outline[0] && !extrudeLoops(layer.get(), outline, {0, 0, 1}, 0.0, box.getSize().z + 2.0) ? std::move(layer)
                                                                                                    : nullptr;
}

// The layer is cut in the same plane.
Owner<Face> cutOut(const Face& cut, const Plane& plane, const Geometry& layer) {
    OwnerArr<Face> sections;
    if (layer.cutWithPlane(plane, &sections) || sections.empty())
        return nullptr;
    for (int i = 1; i < sections.size(); ++i)
        if (replaceByBoolean(sections[0], *sections[i], BooleanOperation::Union))
            return nullptr;
    Owner<Face> part = cut.standAloneCopy();
    return replaceByBoolean(part.get(), *sections[0], BooleanOperation::Intersection) ? nullptr : std::move(part);
}

}  // namespace

OwnerArr<Face> divideIntoLayers(const HostObj& host, const Face& cut) {
    OwnerArr<Face> parts;
    const CompoundStructure* structure = host.getCompoundStructure_();
    XYZ point, normal;
    if (!structure || cut.evaluateAtCenterOfEnvelope(&point, &normal) != Err_Success)
        return parts;
    const double width = structure->getTotalWidth();
    Stack stack;
    const bool isStack = findStack(host, width, &stack);
    std::vector<Polygon> outlines;
    const bool isConvex = isStack && getConvexOutlines(cut, &outlines);
    double from = 0.0;
    for (const CompoundLayer& layer : structure->getLayers()) {
        const double to = from + layer.m_width;
        Owner<Face> part;
        if (isConvex && layer.m_width > kTolerance) {
            std::vector<Polygon> clipped;
            for (const Polygon& outline : outlines)
                if (Polygon polygon = clip(outline, stack, from, to); polygon.size() > 2)
                    clipped.push_back(std::move(polygon));
            part = makeFace(clipped, normal);
        } else if (isStack && layer.m_width > kTolerance) {
            part = cutOut(cut, normal, stack, from, to);
        } else if (layer.m_width > kTolerance) {
            if (const Owner<Geometry> solid = makeLayer(host, width, from, to))
                part = cutOut(cut, Plane(normal, point), *solid);
        }
        parts.append(std::move(part));
        from = to;
    }
    return parts;
}
