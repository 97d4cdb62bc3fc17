#include "Formex/EdgeNames.h"
#include "Formex/FaceMover.h"
#include "Formex/FaceTools.h"
#include "Formex/GeomEdit.h"
#include "Formex/KernelModel.h"
#include "Formex/Plane.h"
#include "Formex/SolidQueries.h"
#include "Formex/SolidUpdate.h"
#include "Formex/Solids.h"

#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <Standard_Failure.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>

#include <algorithm>

namespace {
bool isFit(const Geometry* geometry, const Arr<Face*>& faces) {
    return geometry && !faces.empty() &&
           std::all_of(faces.begin(), faces.end(), [&](const Face* face) { return face && face->getGeometry() == geometry; });
}

XYZ middleOf(const Face& face) {
    XYZ middle;
    if (face.evaluateAtCenterOfEnvelope(&middle))
        middle = face.getLoop(0)->getUses()[0].start();
    return middle;
}

// The whole end on one surface: its corners slide along the sides.
Err sewOntoSurface(Geometry* geometry, const Surface& target, const Arr<Face*>& endFaces, Arr<Face*>* newFaces) {
    FaceMover mover(*geometry);
    SharedConst<Surface> surface(target.copy(false).release());
    std::vector<SharedConst<Surface>> oldSurfaces;
    std::vector<bool> oldReversed;
    for (const Face* face : endFaces) {
        const XYZ outward = face->getNormal(middleOf(*face));
        UV uv;
        if (target.projectPntToSurf(middleOf(*face), &uv))
            return Err_ModelingFailed;
        mover.setSurface(face, surface, vecDot(target.getNormalAt(uv), outward) < 0);
        oldSurfaces.push_back(face->getSharedSurface());
        oldReversed.push_back(face->isReversed());
    }
    if (mover.plan())
        return Err_ModelingFailed;
    mover.apply();
    GeomEdit edit(*geometry);
    for (int i = 0; i < endFaces.size(); ++i) {
        Face* old = endFaces[i];
        FaceHist history(FaceHistoryKind::SewnFace, i);
        Face* made = edit.addFace(old->getSharedSurface(), old->isReversed(), &history);
        made->setGStyleId(old->getGStyleId());
        made->setRenderStyleId(old->getRenderStyleId());
        Arr<EdgeLoop> loops;
        for (int k = 0; k < old->getNumLoops(); ++k)
            loops.push_back(*old->getLoop(k));
        old->replaceSurface(oldSurfaces[i]);
        old->setReversed(oldReversed[i]);
        edit.consumeFace(old);
        GeomEdit::setLoops(made, std::move(loops));
        if (newFaces)
            newFaces->push_back(made);
    }
    finishAndNameEdges(*geometry);
    return Err_Success;
}

// The end is first carried beyond the target, then the solid is divided there. The part that holds its far side stays.
Err sewOntoShell(Geometry* geometry, const Arr<const Face*>& target, const Arr<Face*>& endFaces, Arr<Face*>* newFaces) {
    const XYZ middle = middleOf(*endFaces[0]), outward = endFaces[0]->getNormal(middle);
    TargetHitStruct far;
    kvo::Closure1<const Face*, bool> isOther([&](const Face* face) { return endFaces.find(const_cast<Face*>(face)) < 0; });
    if (rayHitsTarget(middle - 1e-4 * outward, -outward, *geometry, 1e-6, &far, &isOther, true) || !far.isHit)
        return Err_ModelingFailed;
    const XYZ deep = middle - 0.98 * far.param * outward;
    Outline box;
    for (const Face* face : target)
        face->addToBBox(&box);
    double reach = 0;
    for (int i = 0; i < 8; ++i)
        reach = std::max(reach, vecDot(box.getCorner(i) - middle, outward));

    Geometry longer(*geometry);
    FaceMover mover(longer);
    for (const Face* face : endFaces)
        mover.setSurface(longer.getFace(face->getIndex()), SharedConst<Surface>(new Plane(outward, middle + (reach + 1) * outward)), false);
    if (mover.plan())
        return Err_ModelingFailed;
    mover.apply();

    Geometry shell;
    for (const Face* face : target)
        GeomEdit::faces(shell).append(Owner<Face>(new Face(*face)));  // apart, for their ids and surfaces
    try {
        KernelModel solid(longer);
        std::vector<std::unique_ptr<KernelModel>> faces;
        TopTools_ListOfShape arguments, tools;
        arguments.Append(solid.getShape());
        for (const Face* face : target) {
            faces.push_back(std::make_unique<KernelModel>(*face));
            tools.Append(faces.back()->getShape());
        }
        BRepAlgoAPI_Splitter splitter;
        splitter.SetArguments(arguments);
        splitter.SetTools(tools);
        splitter.SetFuzzyValue(geometry->getEpsCntrl().getVertexEps());
        splitter.SetNonDestructive(true);
        splitter.Build();
        if (splitter.HasErrors())
            return Err_ModelingFailed;
        std::vector<const KernelModel*> operands{&solid};
        for (const auto& face : faces)
            operands.push_back(face.get());
        KernelResult result(operands);
        auto trace = [&](const TopoDS_Shape& shape, auto add) {
            const TopTools_ListOfShape& pieces = splitter.Modified(shape);
            if (pieces.IsEmpty() && !splitter.IsDeleted(shape))
                add(shape);
            for (const TopoDS_Shape& piece : pieces)
                add(piece);
        };
        for (int operand = 0; operand < int(operands.size()); ++operand) {
            for (int i = 0; i < int(operands[operand]->getFaces().size()); ++i)
                for (const TopoDS_Shape& shape : operands[operand]->getShapesOfFace(i))
                    trace(shape, [&](const TopoDS_Shape& piece) { result.addFaceSource(piece, {operand, i}); });
            for (int i = 0; operand == 0 && i < int(operands[0]->getEdges().size()); ++i)
                for (const TopoDS_Shape& shape : operands[0]->getShapesOfEdge(i))
                    trace(shape, [&](const TopoDS_Shape& piece) { result.addEdgeSource(piece, {0, i}); });
        }
        for (TopExp_Explorer part(splitter.Shape(), TopAbs_SOLID); part.More(); part.Next()) {
            BRepClass3d_SolidClassifier classifier(part.Current(), gp_Pnt(deep.x, deep.y, deep.z), 1e-6);
            if (classifier.State() != TopAbs_IN)
                continue;
            SolidUpdate update;
            update.made = result.read(part.Current());
            update.faceSources = result.getFaceSources();
            update.edgeSources = result.getEdgeSources();
            for (KernelResult::Source& source : update.faceSources) {
                if (source.operand == 0 && endFaces.find(geometry->getFace(source.index)) >= 0)
                    return Err_ModelingFailed;  // the target does not close the solid
                if (source.operand > 0)
                    source = {1, source.operand - 1};
            }
            if (update.made->isGeometryOpen() || !(update.made->computeVolume() > 0))
                return Err_ModelingFailed;
            update.nameOther = [](int place) { return FaceHist(FaceHistoryKind::SewnFace, place); };
            update.apply(geometry, &shell, BooleanOptions());
            for (int i = 0; newFaces && i < geometry->getNumFaces(); ++i) {
                FaceHist history;
                if (geometry->getGenerator() && geometry->getGenerator()->getFaceHistForIdAndType(
                                                    geometry->getFace(i)->getTag(), FaceHistoryKind::SewnFace, &history))
                    newFaces->push_back(geometry->getFace(i));
            }
            return Err_Success;
        }
    } catch (const Standard_Failure&) {
    }
    return Err_ModelingFailed;
}
}  // namespace

Err SewShell(Geometry* geometry, const Surface& target, const Arr<Face*>& endFaces, Arr<Face*>* newFaces) {
    if (!isFit(geometry, endFaces))
        return Err_InvalidInput;
    return sewOntoSurface(geometry, target, endFaces, newFaces);
}

Err SewShell(Geometry* geometry, const Arr<const Face*>& target, const Arr<Face*>& endFaces, Arr<Face*>* newFaces) {
    if (!isFit(geometry, endFaces) || target.empty() || target.find(nullptr) >= 0)
        return Err_InvalidInput;
    return target.size() == 1 ? sewOntoSurface(geometry, *target[0]->getSurface(), endFaces, newFaces)
                              : sewOntoShell(geometry, target, endFaces, newFaces);
}

Err offsetFaces(Geometry* geometry, const Arr<Face*>& faces, double distance) {
    if (!isFit(geometry, faces))
        return Err_InvalidInput;
    FaceMover mover(*geometry);
    for (const Face* face : faces) {
        Owner<Surface> moved = face->getSurface()->offset(face->isReversed() ? -distance : distance);
        if (!moved)
            return Err_ModelingFailed;
        mover.setSurface(face, SharedConst<Surface>(moved.release()), face->isReversed());
    }
    if (mover.plan())
        return Err_ModelingFailed;
    mover.apply();
    return Err_Success;
}
