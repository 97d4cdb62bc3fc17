// Draws walls in plans: one face per layer, with shell layers that wrap round openings. Positions are measured along
// the wall and to the right of its driving curve.
#include "Formex/CurveLoop.h"
#include "Formex/Edge.h"
#include "Formex/FaceBooleans.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/AuxClosureInfo.h"
#include "Wallix/CompoundStructure.h"
#include "Wallix/CutLayers.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr XYZ kUp(0, 0, 1);
constexpr double kTolerance = 1e-6;
constexpr int kUnnamed = -1;  // for edges across the wall

// The extent of a layer, measured from the driving curve.
struct Strip {
    // An index into the layers of the structure. It can differ from the position of the strip,
    // because thin layers are skipped and strips can be reversed.
    int layer;
    // Signed distances, positive to the right. Either can be the larger one, depending on the side
    // from which the layers are counted.
    double outer, inner;
};

std::vector<Strip> findStrips(const CompoundStructure& layers, const VWall& wall) {
    // The exterior is on the left unless the wall is flipped.
    const double inwards = wall.isFlipped_() ? -1.0 : 1.0;
    // The driving curve lies in the middle of the layers. Widths of 0.1, 0.3 and 0.1 give strips
    // from -0.25 to -0.15, on to 0.15 and on to 0.25; if the wall is flipped, all signs are
    // reversed.
    double at = -0.5 * inwards * layers.getTotalWidth();
    std::vector<Strip> strips;
    for (int i = 0; i < layers.getLayers().size(); ++i) {
        const double next = at + inwards * layers.getLayers()[i].m_width;
        if (std::abs(next - at) > kTolerance)
            strips.push_back({i, at, next});
        at = next;
    }
    return strips;
}

// The corners must be at one height and in order round the outline; the last is joined to the
// first. The holder owns the new face and ends with this function, so a copy is returned, or null
// if no face can be made.
Owner<Face> makeFace(const Arr<XYZ>& corners) {
    CurveLoop outline;
    for (int i = 0; i < corners.size(); ++i)
        outline.append(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % corners.size()])));
    Geometry holder;
    const Face* face = holder.addFace(Plane(kUp, corners[0]), outline);
    return face ? face->standAloneCopy() : nullptr;
}

// Null if there is no curve at one of the two distances, or if the outline doesn't give a face.
Owner<Face> makeStripFace(const VWall& wall, const Strip& strip, double z) {
    Geometry holder;
    const Owner<CurveLoop> outline = makeStripOutline(wall, strip.outer, strip.inner, z);
    const Face* face = outline ? holder.addFace(Plane(kUp, outline->getCurve(0)->getEnd(0)), *outline) : nullptr;
    return face ? face->standAloneCopy() : nullptr;
}

// Names edges along the wall, but not those across it.
void nameEdges(Face* face, const GCurve& wallCurve) {
    // The point is brought to the height of the curve first, so that only the distance in plan
    // counts. If the projection fails, the distance is 0.
    const auto distance = [&](XYZ point) {
        XYZ foot;
        point.z = wallCurve.getEnd(0).z;
        return wallCurve.projectPoint(point, &foot) ? 0.0 : vecDist(point, foot);
    };
    Arr<Edge*> edges;
    face->getEdges(&edges);
    int name = 0;
    for (Edge* edge : edges) {
        // Both ends of an edge along the wall are equally far from the driving curve, which holds
        // for arcs too.
        const bool isAlong = almostEqual(distance(edge->getVertex(0)), distance(edge->getVertex(1)));
        // Names are counted from 0 in each face, in the order in which the face lists its edges.
        edge->setTag(isAlong ? name++ : kUnnamed);
    }
}

// ---- Openings ------------------------------------------------------------------------------------------------------

// The edge of an opening: its position along the wall, and the direction in which the wall continues.
struct Jamb {
    double place, inwards;
    friend bool operator==(const Jamb& a, const Jamb& b) {
        // The direction is only 1 or -1 and can be compared exactly, whereas places are computed
        // from the faces of different layers.
        return std::abs(a.place - b.place) <= kTolerance && a.inwards == b.inwards;
    }
};

// Looks for edges at right angles to the line. The layers have separate faces, so the same jamb
// turns up repeatedly but is kept once.
std::vector<Jamb> findJambs(const std::vector<Owner<Face>>& faces, const GLine& line) {
    std::vector<Jamb> jambs;
    const auto along = [&](const XYZ& point) { return vecDot(point - line.getEnd(0), line.getDirection()); };
    for (const Owner<Face>& face : faces)
        for (const EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop())
            for (int i = 0; i < loop->getNumEdges(); ++i) {
                const EdgeUse &use = loop->getUses()[i], &next = loop->getUses()[(i + 1) % loop->getNumEdges()];
                const double place = along(use.start());
                const bool isSquare = std::abs(place - along(use.end())) <= kTolerance;
                // Edges at the ends of the wall, or beyond them in a corner, don't belong to an
                // opening.
                if (!isSquare || place <= kTolerance || place >= line.approxLength() - kTolerance)
                    continue;
                // The next edge of the loop runs along the material. With an opening from 3 to 5,
                // the face that ends at 3 gives -1 and the one that starts at 5 gives 1.
                const Jamb jamb{place, along(next.end()) > place ? 1.0 : -1.0};
                if (std::find(jambs.begin(), jambs.end(), jamb) == jambs.end())
                    jambs.push_back(jamb);
            }
    return jambs;
}

// Adds the band to one layer and removes it from all others.
void giveToLayer(std::vector<Owner<Face>>& faces, const Face& band, int tag) {
    // A layer can have several faces, for example on both sides of an opening. Only the first one
    // that overlaps the band is extended by it.
    bool isGiven = false;
    for (Owner<Face>& face : faces) {
        const bool isOwn = face->getTag() == tag;
        if (isOwn) {
            // The intersection is made on a copy because it only tests whether this face overlaps
            // the band; the face itself must stay whole for the union.
            Owner<Face> common = face->standAloneCopy();
            if (!isGiven && !replaceByBoolean(common.get(), band, BooleanOperation::Intersection))
                isGiven = !replaceByBoolean(face.get(), band, BooleanOperation::Union);
        } else {
            if (replaceByBoolean(face.get(), band, BooleanOperation::Difference) == Err_Failure)
                face = nullptr;  // nothing is left
        }
    }
    // Faces are only set to null in the loop and removed here, so that the loop isn't disturbed.
    std::erase_if(faces, [](const Owner<Face>& face) { return !face; });
}

// Wraps the shell layers of a wall round its openings.
class LayerWraps {
public:
    // The jambs are found once, before any wrapping, because the bands add further edges across
    // the wall. The line and the faces are held by reference and must outlive this object.
    LayerWraps(const GLine& line, double elevation, std::vector<Owner<Face>>* faces)
        : m_line(line), m_elevation(elevation), m_jambs(findJambs(*faces, line)), m_faces(*faces) {}

    double measureBeside(const XYZ& point) const { return vecDot(point - m_line.getEnd(0), m_right); }

    // The strips are wrapped from the outermost to the core, each behind the previous one. All end at the closure.
    void wrap(const std::vector<Strip>& strips, const CompoundStructure& structure, double closure) {
        // The distance from the jamb that earlier layers have taken up. If layers of 0.1 and 0.05
        // wrap, the first band covers 0 to 0.1 and the second 0.1 to 0.15.
        double depth = 0.0;
        for (const Strip& strip : strips) {
            const CompoundLayer& layer = structure.getLayers()[strip.layer];
            // Ends the whole pass, so layers behind the core are reached only by a pass from the
            // other face.
            if (layer.m_isCore)
                return;
            // Such a layer adds no depth, so the next one that wraps moves up to the jamb in its
            // place.
            if (!layer.m_wraps)
                continue;
            for (const Jamb& jamb : m_jambs)
                wrapAt(jamb, layer, depth, strip.outer, closure);
            depth += layer.m_width;
        }
    }

private:
    void wrapAt(const Jamb& jamb, const CompoundLayer& layer, double depth, double outer, double closure) {
        // The band lies within the wall. For a jamb at 3 with direction -1, a depth of 0.1 and a
        // width of 0.05, it runs from 2.9 to 2.85.
        const double from = jamb.place + jamb.inwards * depth, to = from + jamb.inwards * layer.m_width;
        const Owner<Face> band =
            makeFace({toPoint(from, outer), toPoint(to, outer), toPoint(to, closure), toPoint(from, closure)});
        if (band)
            giveToLayer(m_faces, *band, CompoundStructure::getCutFaceTag(layer));
    }
    // The height of the line is replaced by that of the cut, in which all faces lie.
    XYZ toPoint(double along, double beside) const {
        const XYZ point = m_line.getEnd(0) + along * m_line.getDirection() + beside * m_right;
        return {point.x, point.y, m_elevation};
    }

    const GLine& m_line;
    double m_elevation;
    // For a line along X this is -Y, the side on which the distances of strips are positive. The
    // initializer reads m_line, which must therefore be declared earlier.
    XYZ m_right = vecCross(m_line.getDirection(), kUp);
    std::vector<Jamb> m_jambs;
    // The caller's list, which the wraps change in place.
    std::vector<Owner<Face>>& m_faces;
};

// The same strips, measured from the other face.
std::vector<Strip> turnRound(std::vector<Strip> strips) {
    // Both steps are needed: the order makes the wrapping start at the interior, and the swap
    // makes each band start at the face of its layer that is nearer to it. A last strip from 0.15
    // to 0.25 becomes the first, from 0.25 to 0.15.
    std::reverse(strips.begin(), strips.end());
    for (Strip& strip : strips)
        std::swap(strip.outer, strip.inner);
    return strips;
}

}  // namespace

// Extends the curve beyond both ends, because the wall may continue into a corner.
static Owner<GCurve> makeLongCurve(const VWall& wall, double beside, double z) {
    Owner<GCurve> curve = wall.makeCurveBeside(beside);
    if (!curve)
        return curve;
    const auto* arc = asKindOf<GArc>(curve.get());
    // Long enough for mitres at sharp angles, where a layer reaches far beyond the end of the
    // driving curve.
    const double start = curve->getEndParam(0), end = curve->getEndParam(1), corner = 20 * wall.getWidth();
    // On an arc, the limit keeps the two extensions from meeting. A quarter circle leaves 270
    // degrees, of which each end takes at most 121.5, so 27 remain open.
    const double reach = arc ? std::min(corner / arc->getRadius(), 0.45 * (2 * M_PI - (end - start))) : corner;
    curve->boundCurve(start - reach, end + reach);
    curve->move({0, 0, z - curve->getEnd(0).z});
    return curve;
}

Owner<CurveLoop> makeStripOutline(const VWall& wall, double from, double to, double z) {
    Owner<GCurve> outer = makeLongCurve(wall, from, z), inner = makeLongCurve(wall, to, z);
    if (!outer || !inner)
        return nullptr;
    // The loop runs forwards along one side and back along the other, so the second curve has to
    // be reversed before its ends are read.
    inner->flip();
    // Read before the curves are moved into the outline, after which the pointers are empty.
    const XYZ corners[] = {outer->getEnd(0), outer->getEnd(1), inner->getEnd(0), inner->getEnd(1)};
    Owner<CurveLoop> outline(new CurveLoop);
    outline->append(std::move(outer));
    outline->append(Owner<GCurve>(new GLine(corners[1], corners[2])));
    outline->append(std::move(inner));
    outline->append(Owner<GCurve>(new GLine(corners[3], corners[0])));
    return outline;
}

Owner<GRep> VWall::generateGRepExt_(const DBView* view, const AuxClosureInfo*, bool* visible) const {
    // Set first, so that every early return reports the wall as not drawn.
    if (visible)
        *visible = false;
    const auto* plan = asKindOf<const DBViewPlan>(view);
    const CompoundStructure* layers = getCompoundStructure_();
    OwnerArr<Face> sections;
    // The wall's own geometry is cut, so the sections already show its openings and joined ends.
    // The strips only divide these sections into layers.
    if (!plan || !layers || !getGeometry() ||
        getGeometry()->cutWithPlane(Plane(kUp, XYZ(0, 0, plan->getCutPlaneElev_())), &sections))
        return nullptr;
    Owner<Geometry> cut(new Geometry);
    for (const Strip& strip : findStrips(*layers, *this)) {
        const CompoundLayer& layer = layers->getLayers()[strip.layer];
        const Owner<Face> whole = makeStripFace(*this, strip, plan->getCutPlaneElev_());
        for (const Face* section : sections) {
            Owner<Face> part = section->standAloneCopy();
            // A strip that misses this section, or can't be built, adds no face.
            if (!whole || replaceByBoolean(part.get(), *whole, BooleanOperation::Intersection))
                continue;
            nameEdges(part.get(), *getCurve());
            // This tag is how resolveOpeningsCaps later finds the faces of a layer.
            part->setTag(CompoundStructure::getCutFaceTag(layer));
            part->setRenderStyleId(layer.m_materialId);
            cut->acquireFace(std::move(part));
        }
    }
    if (!cut->hasFaces())
        return nullptr;
    if (visible)
        *visible = true;
    Owner<GRep> graphics(createBaseGRep());
    graphics->attachSubNode(std::move(cut));
    return graphics;
}

// Works on faces that are already tagged by layer: it copies them, wraps the copies and puts them
// back. If it returns Err_NotApplicable, the graphics are unchanged.
Err resolveOpeningsCaps(const DBViewAccess4ROC& view, const VWall* wall, GRep* grep, const AuxClosureInfo& closures) {
    const auto* line = asKindOf<const GLine>(wall->getCurve());
    const auto* plan = asKindOf<const DBViewPlan>(view.m_view);
    Geometry* cut = grep ? grep->getGeometry() : nullptr;
    CompoundStructure layers;
    if (!line || !plan || !cut || closures.m_planes.empty() ||
        wall->getSimpleCompoundStructure_(plan->getCutPlaneElev_(), &layers))
        return Err_NotApplicable;
    std::vector<Owner<Face>> faces;
    for (int i = 0; i < cut->getNumFaces(); ++i) {
        faces.push_back(cut->getFace(i)->standAloneCopy());
        // The wraps choose faces by tag, so each copy is given the tag of its original.
        faces.back()->setTag(cut->getFace(i)->getTag());
    }
    LayerWraps wraps(*line, plan->getCutPlaneElev_(), &faces);
    // Either the wall's own setting decides or the flags of the closure, never both.
    const auto wrapsOn = [&](int side, bool isAsked) {
        return closures.m_closureByHost ? (layers.getOpeningWrapping() & side) != 0 : isAsked;
    };
    const std::vector<Strip> strips = findStrips(layers, *wall);
    // The exterior layers end at the first closure plane and the interior ones at the last. With a
    // single plane, both end at the same distance.
    if (wrapsOn(LayerWrapping::Exterior, closures.m_exteriorClosure))
        wraps.wrap(strips, layers, wraps.measureBeside(closures.m_planes[0].getOrigin()));
    if (wrapsOn(LayerWrapping::Interior, closures.m_interiorClosure))
        wraps.wrap(turnRound(strips), layers, wraps.measureBeside(closures.m_planes.back().getOrigin()));
    cut->removeAll();
    for (Owner<Face>& face : faces) {
        // Edges are named afresh, because the bands have changed the outlines.
        nameEdges(face.get(), *line);
        cut->acquireFace(std::move(face));
    }
    return Err_Success;
}
