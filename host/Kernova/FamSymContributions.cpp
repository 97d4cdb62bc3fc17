#define A_SOURCE "Kernova\\FamSymContributions"
#include "Kernova/FamSymContributions.h"

#include "Formex/Solids.h"
#include "Kernova/FamSymRegenArgs.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"

namespace {
constexpr int ModelCurves = 3;

// Members are named by their index in the family's content: the ids of the project are others.
GeomRef getMemberRef(const FamSymRegenArgs& args, int tag) { return GeomRef(ElementId(~args.m_memberIdx), tag); }

// The part of a solid on one side of a level plane; null when the plane misses it.
Owner<Geometry> getCutPiece(const Geometry& solid, double height, bool below) {
    Outline box;
    solid.addToBBox(&box);
    if (height <= box.getMin().z || height >= box.getMax().z)
        return Owner<Geometry>();
    Owner<Geometry> piece(new Geometry(solid));
    piece->setGenerator(nullptr);  // what the cut makes is named when the type takes it over
    const Plane plane(XYZ(0.0, 0.0, below ? 1.0 : -1.0), XYZ(0.0, 0.0, height));
    if (trimByPlane(piece.get(), plane) != Err_Success) {
        A_WARN("A solid of a family could not be cut for its plans");
        return Owner<Geometry>();
    }
    return piece;
}
}  // namespace

void addSolidToFamSym(FamSymRegenArgs* args, const Geometry& solid, const FamElemVisibility& visibility,
                      ElementId materialId, bool isNeverCut) {
    Owner<Geometry> below, above;
    if (args->m_cuttable && !isNeverCut) {
        below = getCutPiece(solid, args->m_cutPlaneHeights[0], true);
        above = getCutPiece(solid, args->m_cutPlaneHeights[1], false);
    }
    solid.addToBBox(&args->m_outline);
    solid.addToBBox(&args->m_modelBox);
    args->appendSolid(Owner<Geometry>(new Geometry(solid)), std::move(below), std::move(above), visibility, materialId);
}

void addRefPlaneToFamSym(FamSymRegenArgs* args, const Plane& plane, int refName, bool isReference, int tag) {
    args->appendRefPlane(plane, getMemberRef(*args, tag), refName, isReference, args->m_memberIdx);
}

void addCurveToFamSym(FamSymRegenArgs* args, const GCurve& curve, const FamElemVisibility& visibility,
                      const XYZ* symbolicNormal) {
    int axis = -1;
    for (int i = 0; symbolicNormal && i < 3; ++i)
        if (vecsAreParallel(*symbolicNormal, vecGetBasis(i)))
            axis = i;
    if (symbolicNormal && axis < 0)
        return;  // seen from no side that a view of an instance has
    Owner<GCurve> copy = curve.copy();
    copy->setTag(args->m_memberIdx);  // for the time being
    curve.addToBBox(&args->m_outline);
    curve.addToBBox(symbolicNormal ? &args->m_planarBox : &args->m_modelBox);
    if (symbolicNormal)
        args->appendPlanar(std::move(copy), visibility, axis);
    else
        args->m_curves[ModelCurves].append(std::move(copy));
}
