// Makes a solid end at other surfaces: its end faces are replaced, and the faces along it are extended or shortened.
#include "Formex/BadInput.h"
#include "Formex/CurveLoop.h"
#include "Formex/Cylinder.h"
#include "Formex/EdgeNames.h"
#include "Formex/FaceMover.h"
#include "Formex/FaceTools.h"
#include "Formex/GeomEdit.h"
#include "Formex/KernelModel.h"
#include "Formex/Plane.h"
#include "Formex/SolidQueries.h"
#include "Formex/SolidUpdate.h"
#include "Formex/Solids.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"

#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <Standard_Failure.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>

#include <algorithm>
#include <numbers>
#include <set>

namespace {
// The functions below read endFaces[0] without a test and look faces up by their index in the
// solid, so an empty list or a foreign face must stop here.
bool isFit(const Geometry* geometry, const Arr<Face*>& faces) {
    return geometry && !faces.empty() &&
           std::all_of(faces.begin(), faces.end(), [&](const Face* face) { return geometry->hasFace(face); });
}

// The centre of the envelope may lie beside the face, for example in a hole. If it can't be
// evaluated, the start of the first edge serves instead, so the face needs a loop.
XYZ middleOf(const Face& face) {
    XYZ middle;
    if (face.evaluateAtCenterOfEnvelope(&middle))
        middle = face.getLoop(0)->getUses()[0].start();
    return middle;
}

// A point well inside the face: its centre or, if a curved face doesn't contain that, a point next to a long edge.
XYZ pointInside(const Face& face) {
    XYZ best = middleOf(face);
    int state = 0;
    if (!face.pntxyzWithinFace(best, TessEpsCntrl(), &state) && state == PointInFace::Inside)
        return best;
    // Each edge is tried at its middle with 0.25, 0.125 and so on of its chord: for a chord of 8,
    // at the depths 2, 1, 0.5. A point must beat the depth found so far, so the deepest one of all
    // edges wins. A closed edge has a chord of 0 and drops out by the same test. If nothing
    // passes, the centre is returned although it isn't inside.
    double most = 0;
    for (const EdgeUse& use : face.getLoop(0)->getUses())
        for (double share = 0.25; share > 1e-3; share /= 2) {
            XYZ middle, along;
            use.edge->evalxyz(0.5, &middle, &along, &face);
            const double depth = share * vecDist(use.start(), use.end());
            const XYZ point = middle + depth * vecCross(face.getNormal(middle), along);
            if (depth <= most || face.pntxyzWithinFace(point, TessEpsCntrl(), &state) || state != PointInFace::Inside)
                continue;
            most = depth;
            best = point;
        }
    return best;
}

// A single step can close several solids, or both ends of one. The history therefore contains the old end face.
FaceHist nameOfNewFace(int place, const Arr<Face*>& endFaces) {
    // As unsigned, the tag -1 is the largest number: tags -1, 12 and 7 give 7, in whatever order
    // the faces come. If none has an id, the result turns back into -1.
    unsigned end = endFaces[0]->getTag();  // faces without an id come last
    for (const Face* face : endFaces)
        end = std::min(end, unsigned(face->getTag()));
    return FaceHist(FaceHistoryKind::SewnFace, place, int(end));
}

// If the whole end is on one surface, its corners only slide along the sides.
Err slideOntoSurface(Geometry* geometry, const Surface& target, const Arr<Face*>& endFaces, Arr<Face*>* newFaces) {
    // Every return with an error comes before mover.apply(), because sewOntoSurface() goes on with
    // the same geometry if this fails.
    FaceMover mover(*geometry);
    SharedConst<Surface> surface(target.copy(false).release());
    std::vector<SharedConst<Surface>> oldSurfaces;
    std::vector<bool> oldReversed;
    for (const Face* face : endFaces) {
        const XYZ outward = face->getNormal(middleOf(*face));
        UV uv;
        if (target.projectPntToSurf(middleOf(*face), &uv))
            return Err_ModelingFailed;
        // The new face must look the same way as the old one. If the target's normal at the
        // projected middle points against the old outward direction, the face is marked as
        // reversed.
        mover.setSurface(face, surface, vecDot(target.getNormalAt(uv), outward) < 0);
        oldSurfaces.push_back(face->getSharedSurface());
        oldReversed.push_back(face->isReversed());
    }
    if (mover.plan())
        return Err_ModelingFailed;
    mover.apply();
    GeomEdit edit(*geometry);
    const FaceHist history = nameOfNewFace(0, endFaces);
    // Since apply(), the end faces lie on the target, so the first one supplies the surface and
    // orientation of the new face.
    Face* made = edit.addFace(endFaces[0]->getSharedSurface(), endFaces[0]->isReversed(), &history);
    made->setGStyleId(endFaces[0]->getGStyleId());
    made->setRenderStyleId(endFaces[0]->getRenderStyleId());
    Arr<EdgeLoop> loops;
    for (int i = 0; i < endFaces.size(); ++i) {
        // One new face takes over the loops of all the end faces. Each old face gets back its own
        // surface and orientation first, so that it is consumed as it was before the move.
        Face* old = endFaces[i];
        for (int k = 0; k < old->getNumLoops(); ++k)
            loops.push_back(*old->getLoop(k));
        old->replaceSurface(oldSurfaces[i]);
        old->setReversed(oldReversed[i]);
        edit.consumeFace(old);
    }
    GeomEdit::setLoops(made, std::move(loops));
    GeomEdit::updateEnvelope(made);
    if (newFaces)
        newFaces->push_back(made);
    finishAndNameEdges(*geometry);
    return Err_Success;
}

// The new end edges of the sides keep the identity of the old ones.
void followEndEdges(const Geometry& geometry, const Arr<Face*>& endFaces, SolidUpdate* update) {
    // An edge qualifies if it has no source yet and separates a face of the solid (operand 0) from
    // one of the target (operand 1). This needs the sources as rewritten by sewOntoShell(), with
    // all target faces under operand 1.
    for (int i = 0; i < update->made->getNumEdges(); ++i) {
        Edge* edge = update->made->getEdge(i);
        KernelResult::Source sides[2];
        for (int k = 0; k < 2; ++k)
            sides[k] = update->faceSources[edge->getFace(k)->getIndex()];
        const int old = sides[0].operand == 0 ? 0 : 1;
        if (update->edgeSources[i].operand >= 0 || sides[old].operand != 0 || sides[1 - old].operand != 1)
            continue;
        Arr<Edge*> candidates;
        geometry.getFace(sides[old].index)->getEdges(&candidates);
        // The old edge is the first one that the same side face shared with an end face. The
        // indices fit the original solid because the extended one is its copy.
        for (const Edge* candidate : candidates) {
            if (endFaces.find(candidate->getOtherFace(geometry.getFace(sides[old].index))) < 0)
                continue;
            XYZ along, oldAlong;
            edge->evalxyz(0.5, nullptr, &along);
            candidate->evalxyz(0.5, nullptr, &oldAlong);
            if (vecDot(along, oldAlong) < 0)
                GeomEdit::flip(edge);
            // With operand 0 as its source, the edge later counts as a piece of the old one and
            // inherits its id in SolidUpdate.
            update->edgeSources[i] = {0, candidate->getIndex()};
            break;
        }
    }
}

// Extends the end of a copy of the solid beyond the target.
Err extendEndBeyond(const Arr<const Face*>& target, const Arr<Face*>& endFaces, const XYZ& middle, const XYZ& outward,
                    Geometry* longer) {
    Outline box;
    for (const Face* face : target)
        face->addToBBox(&box);
    // The farthest corner of the target's box, measured outwards. Corners from -3 to 5 give 5, and
    // the end goes to 6. If the target lies wholly behind the end, reach stays 0 and the end moves
    // out by 1.
    double reach = 0;
    for (int i = 0; i < 8; ++i)
        reach = std::max(reach, vecDot(box.getCorner(i) - middle, outward));
    FaceMover mover(*longer);
    for (const Face* face : endFaces)
        mover.setSurface(longer->getFace(face->getIndex()),
                         SharedConst<Surface>(new Plane(outward, middle + (reach + 1) * outward)), false);
    if (mover.plan())
        return Err_ModelingFailed;
    mover.apply();
    return Err_Success;
}

// Lets the kernel split a solid by faces. Operand 0 is the solid, the others are the faces.
class Division {
public:
    Division(const Geometry& solid, const Arr<const Face*>& faces, double eps) {
        m_operands.push_back(std::make_unique<KernelModel>(solid));
        TopTools_ListOfShape arguments, tools;
        arguments.Append(m_operands[0]->getShape());
        for (const Face* face : faces) {
            m_operands.push_back(std::make_unique<KernelModel>(*face));
            tools.Append(m_operands.back()->getShape());
        }
        m_splitter.SetArguments(arguments);
        m_splitter.SetTools(tools);
        m_splitter.SetFuzzyValue(eps);
        m_splitter.SetNonDestructive(true);
        m_splitter.Build();
    }

    // Returns the part that contains the point. False if there is none.
    bool takePart(const XYZ& point, SolidUpdate* update) {
        if (m_splitter.HasErrors())
            return false;
        for (TopExp_Explorer part(m_splitter.Shape(), TopAbs_SOLID); part.More(); part.Next()) {
            BRepClass3d_SolidClassifier classifier(part.Current(), gp_Pnt(point.x, point.y, point.z), 1e-6);
            if (classifier.State() != TopAbs_IN)
                continue;
            // The traced shapes are registered before read(). Afterwards the sources come out as
            // lists indexed like the faces and edges of the result.
            KernelResult result(getOperands());
            addSources(&result);
            update->made = result.read(part.Current());
            update->faceSources = result.getFaceSources();
            update->edgeSources = result.getEdgeSources();
            return true;
        }
        return false;
    }

private:
    std::vector<KernelResult::Operand> getOperands() const {
        std::vector<KernelResult::Operand> operands;
        for (const auto& operand : m_operands)
            operands.push_back(*operand);
        return operands;
    }
    template <class Add>
    void trace(const TopoDS_Shape& shape, Add add) {
        // Modified() is empty both for a shape that stayed whole and for one that vanished;
        // IsDeleted() tells them apart. A whole shape is its own only piece.
        const TopTools_ListOfShape& pieces = m_splitter.Modified(shape);
        if (pieces.IsEmpty() && !m_splitter.IsDeleted(shape))
            add(shape);
        for (const TopoDS_Shape& piece : pieces)
            add(piece);
    }
    void addSources(KernelResult* result) {
        for (int operand = 0; operand < int(m_operands.size()); ++operand)
            for (int i = 0; i < int(m_operands[operand]->getFaces().size()); ++i)
                for (const TopoDS_Shape& shape : m_operands[operand]->getShapesOfFace(i))
                    trace(shape, [&](const TopoDS_Shape& piece) { result->addFaceSource(piece, {operand, i}); });
        // Only edges of the solid are traced. Edges where it meets the target thus get no source
        // here, and followEndEdges() picks them by that.
        for (int i = 0; i < int(m_operands[0]->getEdges().size()); ++i)
            for (const TopoDS_Shape& shape : m_operands[0]->getShapesOfEdge(i))
                trace(shape, [&](const TopoDS_Shape& piece) { result->addEdgeSource(piece, {0, i}); });
    }

    std::vector<std::unique_ptr<KernelModel>> m_operands;
    BRepAlgoAPI_Splitter m_splitter;
};

// Replaces the solid by one part. The new end faces get the appearance of the old ones.
void applyPart(Geometry* geometry, const Geometry& shell, const Arr<Face*>& endFaces, SolidUpdate* part,
               Arr<Face*>* newFaces) {
    // Has to run before apply(), while the geometry still has the old side and end faces to
    // compare with.
    followEndEdges(*geometry, endFaces, part);
    part->nameOther = [&endFaces](int place) { return nameOfNewFace(place, endFaces); };
    // Surviving faces keep their objects, so after apply() a face that isn't in this set is new.
    // The styles are read now because apply() consumes the end faces.
    const std::set<const Face*> before(GeomEdit::faces(*geometry).begin(), GeomEdit::faces(*geometry).end());
    const ElementId style = endFaces[0]->getGStyleId(), material = endFaces[0]->getRenderStyleId();
    part->apply(geometry, &shell, BooleanOptions());
    for (int i = 0; i < geometry->getNumFaces(); ++i) {
        Face* face = geometry->getFace(i);
        if (before.contains(face))
            continue;
        face->setGStyleId(style);
        face->setRenderStyleId(material);
        if (newFaces)
            newFaces->push_back(face);
    }
}

// Extends the end beyond the target, then splits the solid there. The part with the opposite end is kept.
Err sewOntoShell(Geometry* geometry, const Arr<const Face*>& target, const Arr<Face*>& endFaces, Arr<Face*>* newFaces) {
    const XYZ middle = pointInside(*endFaces[0]), outward = endFaces[0]->getNormal(middle);
    TargetHitStruct far;
    kvo::Closure1<const Face*, bool> isOther(
        [&](const Face* face) { return endFaces.find(const_cast<Face*>(face)) < 0; });
    // The ray starts slightly inside and runs backwards through the solid. The filter leaves out
    // the end faces, so the hit is the nearest other face.
    if (rayHitsTarget(middle - 1e-4 * outward, -outward, *geometry, 1e-6, &far, &isOther, true) || !far.isHit)
        return Err_ModelingFailed;
    // A point just before the far side marks the part to keep: with the hit at 10, it lies 9.8
    // behind the end.
    const XYZ deep = middle - 0.98 * far.param * outward;
    // Only copies are changed until applyPart(), so each failure before it leaves the solid as it
    // was.
    Geometry longer(*geometry), shell;
    if (extendEndBeyond(target, endFaces, middle, outward, &longer))
        return Err_ModelingFailed;
    for (const Face* face : target)
        GeomEdit::faces(shell).append(Owner<Face>(new Face(*face)));  // copies, for their ids and surfaces
    try {
        SolidUpdate part;
        if (!Division(longer, target, geometry->getEpsCntrl().getVertexEps()).takePart(deep, &part))
            return Err_ModelingFailed;
        for (KernelResult::Source& source : part.faceSources) {
            if (source.operand == 0 && endFaces.find(geometry->getFace(source.index)) >= 0)
                return Err_ModelingFailed;  // the target doesn't close the solid
            // The division has one operand per target face, but SolidUpdate expects one other
            // solid with several faces: operand 3 becomes face 2 of operand 1.
            if (source.operand > 0)
                source = {1, source.operand - 1};
        }
        if (part.made->isGeometryOpen() || !(part.made->computeVolume() > 0))
            return Err_ModelingFailed;
        applyPart(geometry, shell, endFaces, &part, newFaces);
        return Err_Success;
    } catch (const Standard_Failure&) {
        return Err_ModelingFailed;
    }
}

// The part of a surface that the solid can reach, as a bounded face. For a cylinder, the half facing the end.
Owner<Geometry> makeTargetFace(const Surface& surface, const Geometry& solid, const Face& end) {
    Outline box;
    solid.addToBBox(&box);
    // More than the solid's extent: a diagonal of 10 gives 21, and the face reaches that far to
    // either side of the foot.
    const double size = 2 * vecLength(box.getSize()) + 1;
    const XYZ middle = middleOf(end);
    XYZ foot;
    if (surface.projectPntToSurf(middle, nullptr, nullptr, &foot))
        return nullptr;
    Owner<Geometry> shell(new Geometry);
    CurveLoop loop;
    XYZ direction;
    if (const auto* cylinder = asKindOf<Cylinder>(&surface)) {
        // The axis point level with the foot. From there, out points to the foot, the place on the
        // cylinder nearest to the end's middle.
        const XYZ axis = cylinder->getAxis(),
                  center = cylinder->getCenter() + vecDot(foot - cylinder->getCenter(), axis) * axis;
        const XYZ out = (foot - center).unit();
        direction = axis;
        // The arc's angle is pi/2 in the direction of out, so the half circle is centred on the
        // foot. It falls 0.01 short at both ends.
        loop.append(Owner<GCurve>(new GArc(center - size * axis, -vecCross(axis, out), out, cylinder->getRadius(), 0.01,
                                           std::numbers::pi - 0.01)));
    } else if (const auto* plane = asKindOf<Plane>(&surface)) {
        direction = plane->getY();
        const XYZ start = foot - size * direction;
        loop.append(Owner<GCurve>(new GLine(start - size * plane->getX(), start + size * plane->getX())));
    } else {
        // For other kinds of surfaces no bounded face is made, so they succeed only by sliding.
        return nullptr;
    }
    return extrudeShellFromCurveLoop(shell.get(), loop, direction, 2 * size) ? nullptr : std::move(shell);
}

Err sewOntoSurface(Geometry* geometry, const Surface& target, const Arr<Face*>& endFaces, Arr<Face*>* newFaces,
                   const BooleanOptions& options) {
    if (!options.forceKernel && !slideOntoSurface(geometry, target, endFaces, newFaces))
        return Err_Success;
    const Owner<Geometry> shell = makeTargetFace(target, *geometry, *endFaces[0]);
    return shell ? sewOntoShell(geometry, {shell->getFace(0)}, endFaces, newFaces) : Err_ModelingFailed;
}
}  // namespace

Err SewShell(Geometry* geometry, const Surface& target, const Arr<Face*>& endFaces, Arr<Face*>* newFaces,
             const BooleanOptions& options) {
    if (!isFit(geometry, endFaces))
        return badInput("SewShell");
    return sewOntoSurface(geometry, target, endFaces, newFaces, options);
}

Err SewShell(Geometry* geometry, const Arr<const Face*>& target, const Arr<Face*>& endFaces, Arr<Face*>* newFaces,
             const BooleanOptions& options) {
    if (!isFit(geometry, endFaces) || target.empty() || target.find(nullptr) >= 0)
        return badInput("SewShell");
    // A single face counts as its whole surface, so its edges don't limit the new end. Several
    // faces can't be reached by sliding onto one surface and go straight to the kernel.
    return target.size() == 1 ? sewOntoSurface(geometry, *target[0]->getSurface(), endFaces, newFaces, options)
                              : sewOntoShell(geometry, target, endFaces, newFaces);
}

Err offsetFaces(Geometry* geometry, const Arr<Face*>& faces, double distance) {
    if (!isFit(geometry, faces) || !std::isfinite(distance))
        return badInput("offsetFaces");
    FaceMover mover(*geometry);
    for (const Face* face : faces) {
        // Positive distances move outwards. On a reversed face the surface's own normal points
        // into the solid, so a distance of 2 becomes an offset of -2.
        Owner<Surface> moved = face->getSurface()->offset(face->isReversed() ? -distance : distance);
        if (!moved)
            return Err_ModelingFailed;
        mover.setSurface(face, SharedConst<Surface>(moved.release()), face->isReversed());
    }
    if (mover.plan())
        return Err_ModelingFailed;
    mover.apply();
    // A plane has the same normal everywhere, so the origin will do for asking. The content of
    // curved faces isn't moved.
    for (Face* face : faces)
        if (face->isPlanar())
            face->transformContent(Trf::translation(distance * face->getNormal(XYZ())));
    return Err_Success;
}
