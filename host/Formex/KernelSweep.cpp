/*
 * Sweeps a flat profile along a path with the kernel's pipe and adds the resulting bodies to the
 * target. The profile first becomes a face in a temporary geometry, whose generator can tell for
 * each edge tag where the edge came from. For each piece of that face, the new faces are tied to
 * histories naming a cap or a pair of profile and path curves, and these are applied once the body
 * has been read back. Bodies are collected separately and reach the target only after the last
 * piece has succeeded.
 */
#include "Formex/KernelSweep.h"

#include "Formex/CurveLoop.h"
#include "Formex/EdgeNames.h"
#include "Formex/Geometry.h"
#include "Formex/KernelResult.h"
#include "Formex/KernelShapes.h"
#include "Formex/Plane.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepLib.hxx>
#include <BRepOffsetAPI_MakePipe.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <Standard_Failure.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Solid.hxx>

namespace {
TopoDS_Wire makeSpine(const CurveLoop& path) {
    BRepBuilderAPI_MakeWire wire;
    for (const GCurve* curve : path) {
        // The end parameters fit the kernel's curve because toKernel keeps raw parameters. Each
        // edge must touch the wire built so far, so the order of the path matters; the exception
        // ends up as Err_ModelingFailed in sweepByKernel.
        wire.Add(BRepBuilderAPI_MakeEdge(toKernel(*curve), curve->getEndParam(0), curve->getEndParam(1)).Edge());
        if (!wire.IsDone())
            throw Standard_Failure("The path has a gap");
    }
    return wire.Wire();
}

// The histories of the new faces, in the order in which they get their ids.
struct Names {
    std::vector<FaceHist> histories;
    void add(KernelResult& result, const TopoDS_Shape& made, const FaceHist& history) {
        // The index is the place that the history takes below, so the faces must be added before
        // it is appended.
        for (TopExp_Explorer face(made, TopAbs_FACE); face.More(); face.Next())
            result.addFaceSource(face.Current(), {-1, int(histories.size())});
        histories.push_back(history);
    }
};
}  // namespace

Err sweepByKernel(Geometry* target, const CurveLoop& path, const Plane& start, const OwnerArr<CurveLoop>& profile) {
    LocalGeomGenerator tags;
    Geometry flat(target->getEpsCntrl());
    flat.setGenerator(&tags);
    const Face* section = flat.addFace(start, profile);
    if (!section)
        return Err_InvalidInput;
    try {
        KernelModel model(*section);
        const TopoDS_Wire spine = makeSpine(path);
        Owner<Geometry> swept(new Geometry(target->getEpsCntrl()));
        for (const TopoDS_Shape& piece : model.getShapesOfFace(0)) {
            BRepOffsetAPI_MakePipe pipe(spine, piece);
            if (!pipe.IsDone())
                return Err_ModelingFailed;
            KernelResult result({});
            Names names;
            names.add(result, pipe.FirstShape(), FaceHist(FaceHistoryKind::SweepCap, 0));
            names.add(result, pipe.LastShape(), FaceHist(FaceHistoryKind::SweepCap, 1));
            for (int i = 0; i < int(model.getEdges().size()); ++i) {
                EdgeHist named;
                tags.getEdgeHistForId(model.getEdges()[i]->getTag(), &named);
                int curve = 0;
                // The explorer follows the spine from edge to edge, and makeSpine made one edge
                // for each curve, so the counter matches the path. Four profile edges of one shape
                // each and two path curves give 8 side histories after the 2 caps.
                for (BRepTools_WireExplorer along(spine); along.More(); along.Next(), ++curve)
                    for (const TopoDS_Shape& edge : model.getShapesOfEdge(i))
                        names.add(result, pipe.Generated(along.Current(), edge),
                                  FaceHist(FaceHistoryKind::SweepSide, named[1], path.getCurve(curve)->getTag()));
            }
            TopoDS_Shape shape = pipe.Shape();
            for (TopExp_Explorer solid(shape, TopAbs_SOLID); solid.More(); solid.Next()) {
                TopoDS_Solid body = TopoDS::Solid(solid.Current());
                // Turns the shell if necessary, so that the material is inside and not the
                // infinite space around it.
                BRepLib::OrientClosedSolid(body);
                shape = body;
            }
            Owner<Geometry> made = result.read(shape);
            made->setGenerator(target->getGenerator());
            reserveEndIds(target->getGenerator());
            // Going through the histories first hands out ids in their order, caps before sides,
            // and not in the order in which the kernel lists the faces. Without a generator there
            // is nothing to name.
            for (std::size_t name = 0; name < names.histories.size() && made->getGenerator(); ++name)
                for (int i = 0; i < made->getNumFaces(); ++i)
                    if (result.getFaceSources()[i].index == int(name))
                        made->getGenerator()->updateForFace(made->getFace(i), names.histories[name]);
            if (!made->validate())
                return Err_ModelingFailed;
            swept->acquireGeometry(std::move(made));
        }
        target->acquireGeometry(std::move(swept));
        finishAndNameEdges(*target, true);
        return Err_Success;
    } catch (const Standard_Failure&) {
        return Err_ModelingFailed;
    }
}
