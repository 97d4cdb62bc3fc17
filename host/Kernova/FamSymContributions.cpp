#define A_SOURCE "Kernova\\FamSymContributions"
#include "Kernova/FamSymContributions.h"

#include "Formex/CurveLoop.h"
#include "Formex/Enumerations.h"
#include "Formex/Solids.h"
#include "Kernova/FamSymRegenArgs.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"

#include <algorithm>

namespace {
constexpr int ModelCurves = 3;

// Members are named by their index in the family's content: the ids of the project are others.
GeomRef getMemberRef(const FamSymRegenArgs& args, int tag) { return GeomRef(ElementId(~args.m_memberIdx), tag); }

// A box over the whole extent of the solid, from the height up or down and beyond its end.
Owner<Geometry> makeHalfSpace(const Outline& box, double height, bool up) {
    constexpr double Margin = 1.0;
    const XYZ min = box.getMin(), max = box.getMax();
    const XYZ corners[4] = {{min.x - Margin, min.y - Margin, 0.0},
                            {max.x + Margin, min.y - Margin, 0.0},
                            {max.x + Margin, max.y + Margin, 0.0},
                            {min.x - Margin, max.y + Margin, 0.0}};
    Owner<CurveLoop> loop(new CurveLoop);
    for (int i = 0; i < 4; ++i)
        loop->append(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 4])));
    OwnerArr<CurveLoop> loops;
    loops.append(std::move(loop));
    Owner<Geometry> space(new Geometry);
    const double end = up ? max.z + Margin : min.z - Margin;
    if (extrudeLoops(space.get(), loops, XYZ(0.0, 0.0, 1.0), std::min(height, end), std::max(height, end)) != Err_Success)
        space.reset();
    return space;
}

// The part of a solid on one side of a level plane; null when the plane misses it.
Owner<Geometry> getCutPiece(const Geometry& solid, double height, bool below) {
    Outline box;
    solid.addToBBox(&box);
    if (height <= box.getMin().z || height >= box.getMax().z)
        return Owner<Geometry>();
    Owner<Geometry> piece(new Geometry(solid));
    Owner<Geometry> rest = makeHalfSpace(box, height, below);
    if (!rest || booleanSolidsAbsorbSecondOperand(piece.get(), std::move(rest), BooleanOperation::Difference) != Err_Success) {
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

void addCurveToFamSym(FamSymRegenArgs* args, const GCurve& curve, const XYZ* symbolicNormal) {
    int list = ModelCurves;
    for (int axis = 0; symbolicNormal && axis < 3; ++axis)
        if (vecsAreParallel(*symbolicNormal, vecGetBasis(axis)))
            list = axis;
    if (symbolicNormal && list == ModelCurves)
        return;  // seen from no side that a view of an instance has
    Owner<GCurve> copy = curve.copy();
    copy->setTag(args->m_memberIdx);
    curve.addToBBox(&args->m_outline);
    curve.addToBBox(symbolicNormal ? &args->m_planarBox : &args->m_modelBox);
    args->m_curves[list].append(std::move(copy));
}
