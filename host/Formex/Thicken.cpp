// Creates solids from single planar faces, by extruding their loops.
#include "Formex/BadInput.h"
#include "Formex/CurveLoop.h"
#include "Formex/Cylinder.h"
#include "Formex/EdgeNames.h"
#include "Formex/GeomEdit.h"
#include "Formex/KernelShapes.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Pictal/GArc.h"

#include <algorithm>

namespace {
// Curves numbered by edge, so that each side can be traced to its edge.
OwnerArr<CurveLoop> loopsOf(const Face& face, Arr<const Edge*>* edges) {
    // The tag is the edge's index in `edges`, read before the edge is pushed. Numbering runs on
    // across loops: an outer loop of 4 edges takes tags 0 to 3, and a following hole starts at 4.
    // thickenFace uses the same number to get back from a swept side to its source edge.
    OwnerArr<CurveLoop> loops;
    for (int i = 0; i < face.getNumLoops(); ++i) {
        loops.append(new CurveLoop);
        for (const EdgeUse& use : face.getLoop(i)->getUses()) {
            Owner<GCurve> curve = use.edge->convertToCrv(&face);
            curve->setTag(edges->size());
            edges->push_back(use.edge);
            loops[i]->append(std::move(curve));
        }
    }
    return loops;
}
}  // namespace

// Sweeps the loops of a planar face along its normal from `start` to `end`. The solid is built
// apart under a local generator, whose histories tell caps from sides; the ids are then made anew
// with the target's generator. The target is changed only once the extrusion has succeeded.
Err thickenFace(Geometry* target, const Face& face, double start, double end, int baseKind, int capKind) {
    if (!target || !isFinite(start) || !isFinite(end))
        return badInput("thickenFace");
    if (!face.isPlanar() || !face.getNumLoops())
        return Err_InvalidInput;
    // Declared before the solid that points to it, so it is still alive if an early return
    // destroys the solid.
    LocalGeomGenerator passing;
    Owner<Geometry> solid(new Geometry(target->getEpsCntrl()));
    solid->setGenerator(&passing);
    Arr<const Edge*> sources;
    if (Err err = extrudeLoops(solid.get(), loopsOf(face, &sources), face.getNormal(XYZ()), start, end))
        return err;
    GeomGenerator* generator = target->getGenerator();
    // The base is the cap at `start`. Cap 0 is the low end, so a sweep against the normal, such as
    // 0 to -2, has its base at cap 1.
    Face* base = solid->getFaceWithTag(passing.getFaceId(FaceHist(FaceHistoryKind::SweepCap, end > start ? 0 : 1)));
    struct Side {
        Face* face;
        Edge* foot;
        int sourceTag;
    };
    // The sides must be collected while the faces still carry the local ids, since the history
    // lookup goes by tag.
    std::vector<Side> sides;
    std::vector<Face*> ends;
    for (int i = 0; i < solid->getNumFaces(); ++i) {
        Face* made = solid->getFace(i);
        FaceHist history;
        passing.getFaceHistForId(made->getTag(), &history);
        if (history.getType() != FaceHistoryKind::SweepSide) {
            ends.push_back(made);
            continue;
        }
        // The foot is the edge that a side shares with the base. Key 1 of the side's history is
        // the curve tag set in loopsOf, so it indexes `sources`.
        for (int loop = 0; loop < made->getNumLoops(); ++loop)
            for (const EdgeUse& use : made->getLoop(loop)->getUses())
                if (use.edge->getOtherFace(made) == base)
                    sides.push_back({made, use.edge, sources[history.getKey(1)]->getTag()});
    }
    // Local ids mean nothing to the target's generator, so they are all cleared. Without a
    // generator on the target, the tags stay at -1 here.
    for (int i = 0; i < solid->getNumEdges(); ++i)
        solid->getEdge(i)->setTag(-1);
    for (int i = 0; i < solid->getNumFaces(); ++i)
        solid->getFace(i)->setTag(-1);
    if (generator) {
        for (Face* made : ends)
            generator->updateForFace(made, FaceHist(made == base ? baseKind : capKind, face.getTag()));
        for (const Side& side : sides)  // side faces are named after their edge of the base
            generator->updateForEdge(side.foot, EdgeHist(EdgeHistoryKind::BaseEdge, side.sourceTag));
        // This needs a second pass after the edges are named, because each side's history is built
        // from the new tag of its foot.
        for (const Side& side : sides)
            generator->updateForFace(side.face, FaceHist(FaceHistoryKind::SideFace, side.foot->getTag()));
    }
    // The local generator ends with this function while the geometry lives on in the target, so
    // the link has to be cut first.
    solid->setGenerator(nullptr);
    target->acquireGeometry(std::move(solid));
    finishAndNameEdges(*target, true);
    return Err_Success;
}

// Turns a shell of one planar face into a solid. The direction may point along or against the face
// normal but must be parallel to it, and only its sense is used: with normal (0,0,1), direction
// (0,0,-1) and distance 2, thickenFace gets the range 0 to -2.
Err extrudeOpenShell(Geometry* shell, const XYZ& direction, double distance) {
    if (!shell || !isFinite(direction) || !isFinite(distance))
        return badInput("extrudeOpenShell");
    if (shell->getNumFaces() != 1)
        return Err_InvalidInput;
    Face* face = shell->getFace(0);
    const XYZ normal = face->getNormal(XYZ());
    const int sense = vecsAreParallel(normal, direction);
    if (!face->isPlanar() || !sense || !(distance > 0))
        return Err_InvalidInput;
    // Built separately because `face` belongs to the shell and is read until the shell is
    // overwritten.
    Geometry solid(shell->getEpsCntrl());
    solid.setGenerator(shell->getGenerator());
    if (Err err = thickenFace(&solid, *face, 0, sense * distance))
        return err;
    // The base replaces the old face and keeps its id and appearance.
    Face* base = nullptr;
    // Normals point out of the solid, so the base is the face that looks against the direction.
    // The far cap looks along it and the sides look across it.
    for (int i = 0; i < solid.getNumFaces() && !base; ++i)
        if (vecsAreParallel(solid.getFace(i)->getNormal(XYZ()), direction) < 0)
            base = solid.getFace(i);
    base->assignGInfo(*face);
    base->setRenderStyleId(face->getRenderStyleId());
    GeomGenerator* generator = shell->getGenerator();
    *shell = solid;
    shell->setGenerator(generator);
    GeomEdit(*shell).finish(true);
    return Err_Success;
}

// Raises a wall over each curve of the loop and adds no caps. The loop may be open or closed. The
// direction is scaled to unit length, so `depth` is a true length whatever length the caller's
// vector has.
Err extrudeShellFromCurveLoop(Geometry* target, const CurveLoop& loop, const XYZ& direction, double depth) {
    if (!target || !isFinite(direction) || !isFinite(depth))
        return badInput("extrudeShellFromCurveLoop");
    XYZ up = direction;
    if (vecUnit(&up) || !(depth > 0) || !loop.isValid(target->getEpsCntrl(), 2))
        return Err_InvalidInput;
    const int count = loop.getNumCurves();
    const bool isClosed = vecAlmostEqual(loop.getCurve(0)->getEnd(0), loop.getCurve(count - 1)->getEnd(1),
                                         target->getEpsCntrl().getVertexEps());
    // All surfaces are made before the first edit, so a failure here leaves the target as it was.
    // The flag beside each surface says whether its face is reversed.
    std::vector<std::pair<SharedConst<Surface>, bool>> surfaces;
    for (int i = 0; i < count; ++i) {
        const GCurve& curve = *loop.getCurve(i);
        const auto* arc = asKindOf<GArc>(&curve);
        if (curve.curveType() == CurveType::Line) {
            const XYZ along = curve.getTangent(0);
            // The normal is along x up, which looks outward for a loop that runs counterclockwise
            // about `up`: along (1,0,0) and up (0,0,1) give (0,-1,0).
            surfaces.emplace_back(SharedConst<Surface>(new Plane(along, up, vecCross(along, up), curve.getEnd(0))),
                                  false);
        } else {
            surfaces.emplace_back(makeExtrudedSurface(curve, up, 0), false);
            // An arc whose axis is parallel to `up` gets a true cylinder in place of the general
            // extruded surface. The cylinder's frame is always built about `up`, so an arc running
            // clockwise about it needs the reversed flag.
            if (arc && vecsAreParallel(arc->getNorm(), up)) {
                Owner<Cylinder> cylinder(
                    new Cylinder(arc->getCenter(), arc->getX(), vecCross(up, arc->getX()), up, arc->getRadius()));
                surfaces.back() = {SharedConst<Surface>(cylinder.release()), vecDot(arc->getNorm(), up) < 0};
            }
        }
        if (!surfaces.back().first)
            return Err_ModelingFailed;
    }
    GeomEdit edit(*target);
    std::vector<Edge*> uprights;
    // Neighbouring walls share an upright. A closed loop of 4 curves needs 4, while an open chain
    // of 3 also needs 4, the last one standing at the chain's end.
    for (int i = 0; i < count + !isClosed; ++i) {
        const XYZ foot = i < count ? loop.getCurve(i)->getEnd(0) : loop.getCurve(count - 1)->getEnd(1);
        uprights.push_back(edit.addEdge(foot, foot + depth * up));
    }
    for (int i = 0; i < count; ++i) {
        const GCurve& curve = *loop.getCurve(i);
        FaceHist history(FaceHistoryKind::SweepSide, curve.getTag());
        Face* face = edit.addFace(surfaces[i].first, surfaces[i].second, &history);
        // Left null for lines; other curves get their own copies, so the loop's curves are not
        // moved.
        SharedConst<GCurve> low, high;
        if (curve.curveType() != CurveType::Line) {
            Owner<GCurve> raised = curve.copy();
            raised->move(depth * up);
            low.reset(curve.copy().release());
            high.reset(raised.release());
        }
        Edge* foot = edit.addEdge(curve.getEnd(0), curve.getEnd(1), low);
        Edge* head = edit.addEdge(curve.getEnd(0) + depth * up, curve.getEnd(1) + depth * up, high);
        Edge* next = uprights[isClosed ? (i + 1) % count : i + 1];
        // Runs along the foot, up the next upright, back along the head and down the wall's own
        // upright. The head is made in the same direction as the foot, hence its side 1. On a
        // closed loop of 4, wall 3 takes upright 0 as its next.
        GeomEdit::setLoops(face, {EdgeLoop({{foot, 0}, {next, 0}, {head, 1}, {uprights[i], 1}})});
        GeomEdit::updateEnvelope(face);
    }
    finishAndNameEdges(*target);
    return Err_Success;
}

Face* makeFaceForEnvelope(Geometry* target, const Plane& plane, const Envelope& envelope, const FaceHist& history,
                          const EdgeHist (&edgeHistories)[4]) {
    // Adding the two points lets one test cover both, as an infinite or NaN coordinate in either
    // keeps the sum from being finite.
    if (!target || !isFinite(plane.toPoint(envelope.getMin()) + plane.toPoint(envelope.getMax()))) {
        badInput("makeFaceForEnvelope");
        return nullptr;
    }
    if (envelope.isEmpty())
        return nullptr;
    GeomEdit edit(*target);
    Face* face = edit.addFace(SharedConst<Surface>(plane.copy(false).release()), false, &history);
    Arr<EdgeUse> uses;
    // Edge i runs from corner i to corner i + 1, and the last returns to corner 0, so
    // `edgeHistories` must be in corner order.
    for (int i = 0; i < 4; ++i)
        uses.push_back({edit.addEdge(plane.toPoint(envelope.getCorner(i)),
                                     plane.toPoint(envelope.getCorner((i + 1) % 4)), nullptr, &edgeHistories[i]),
                        0});
    if (plane.isLeftHanded()) {  // the corners are in clockwise order
        // Reversing both the list and each use walks the same edges the other way: 0,1,2,3 becomes
        // 3,2,1,0, visiting corners 0,3,2,1. Histories stay with their edges.
        std::reverse(uses.begin(), uses.end());
        for (EdgeUse& use : uses)
            use.side = 1;
    }
    GeomEdit::setLoops(face, {EdgeLoop(std::move(uses))});
    GeomEdit::updateEnvelope(face);
    edit.finish();
    return face;
}
