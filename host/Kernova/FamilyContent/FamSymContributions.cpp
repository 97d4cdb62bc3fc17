// Copies the geometry of one family member into the lists of FamSymRegenArgs, from which a type is
// built. The caller sets the member's index and style in the arguments first, because the helpers
// read them from there. Solids and curves are bent if there is a bender, then styled, measured
// into the bounding boxes and handed over. References to members carry the complement of the
// index, so member 4 becomes id -5. Profile curves accumulate instead, and the loops are derived
// again from the whole set when a new curve may have closed one.
#define A_SOURCE "Kernova\\FamSymContributions"
#include "Kernova/FamilyContent/FamSymContributions.h"

#include "Formex/CurveTools.h"
#include "Formex/GeometryBender.h"
#include "Formex/Solids.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Selvo/CutFaceTags.h"
#include "TovelDB/Document/BuiltInIds.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace {
constexpr int kModelCurves = 3;

// Members are identified by their index in the family's content, because they have different ids in the project.
GeomRef getMemberRef(const FamSymRegenArgs& args, int tag) { return GeomRef(ElementId(~args.m_memberIdx), tag); }

// The part of a solid on one side of a horizontal plane; null if the plane doesn't intersect it.
Owner<Geometry> getCutPiece(const Geometry& solid, double height, bool below) {
    // For a solid from z = 0 to z = 7 and a height of 4, `below` gives the part from 0 to 4 and
    // otherwise the part from 4 to 7. A plane that only touches the top or bottom, at 0 or 7, cuts
    // nothing and gives null.
    Outline box;
    solid.addToBBox(&box);
    if (height <= box.getMin().z || height >= box.getMax().z)
        return Owner<Geometry>();
    // Trims a copy, because the caller still adds the whole solid.
    Owner<Geometry> piece(new Geometry(solid));
    piece->setGenerator(nullptr);  // the cut face doesn't belong to the member
    // The normal points away from the part that is kept: up for the lower piece, down for the
    // upper one.
    const Plane plane(XYZ(0.0, 0.0, below ? 1.0 : -1.0), XYZ(0.0, 0.0, height));
    if (trimByPlane(piece.get(), plane) != Err_Success) {
        // Only this piece is lost; the caller still adds the solid itself.
        A_WARN("A solid of a family could not be cut for its plans");
        return Owner<Geometry>();
    }
    // Faces without a tag get distinct ones, counting down from First, so two cut faces have First
    // and First - 1.
    int cutTag = CutFaceTags::First;
    for (int i = 0; i < piece->getNumFaces(); ++i)
        if (piece->getFace(i)->getTag() == -1)
            piece->getFace(i)->setTag(cutTag--);
    return piece;
}

// True if no curve collected so far ends at the point, which includes the case of no curves at
// all.
bool isOpenEnd(const XYZ& point, const OwnerArr<GCurve>& curves, double eps) {
    return std::none_of(curves.begin(), curves.end(), [&](const GCurve* curve) {
        return vecDist(curve->getEnd(0), point) <= eps || vecDist(curve->getEnd(1), point) <= eps;
    });
}
}  // namespace

Owner<Geometry> copyForFamSym(const FamSymRegenArgs& args, const Geometry& solid) {
    // Callers get a copy of their own in either case, so they can restyle it without changing the
    // member.
    if (!args.m_bender)
        return Owner<Geometry>(new Geometry(solid));
    Owner<Geometry> bent;
    if (args.m_bender->bendGeometry(solid, &bent) != Err_Success)
        A_WARN("A solid of a family cannot be bent with its type");
    return bent;
}

Err addSolidToFamSym(FamSymRegenArgs* args, const Geometry& member, const FamElemVisibility& visibility,
                     ElementId materialId, bool isNeverCut) {
    Owner<Geometry> solid = copyForFamSym(*args, member), below, above;
    // Nothing has been added to the arguments yet, so a failure leaves them as they were.
    if (!solid)
        return Err_Failure;
    // Style and materials must be set before the cuts, because the pieces are copied from this
    // solid.
    if (args->m_memberStyleId.isValid())
        solid->setGStyleId(args->m_memberStyleId);
    for (int i = 0; materialId.isValid() && i < solid->getNumFaces(); ++i)  // hatch cut faces like those around them
        if (!solid->getFace(i)->getRenderStyleId().isValid())
            solid->getFace(i)->setRenderStyleId(materialId);
    // The first height limits the lower piece and the second the upper one. Both pieces stay null
    // for solids that are never cut, and appendSolid still stores the nulls.
    if (args->m_cuttable && !isNeverCut) {
        below = getCutPiece(*solid, args->m_cutPlaneHeights[0], true);
        above = getCutPiece(*solid, args->m_cutPlaneHeights[1], false);
    }
    // The boxes have to be extended before the solid is moved away below.
    solid->addToBBox(&args->m_outline);
    solid->addToBBox(&args->m_modelBox);
    args->appendSolid(std::move(solid), std::move(below), std::move(above), visibility, materialId);
    return Err_Success;
}

void addRefPlaneToFamSym(FamSymRegenArgs* args, const Plane& plane, int refName, bool isReference, int tag) {
    args->appendRefPlane(plane, getMemberRef(*args, tag), refName, isReference, args->m_memberIdx);
}

Err addCurveToFamSym(FamSymRegenArgs* args, const GCurve& curve, const FamElemVisibility& visibility,
                     const XYZ* symbolicNormal) {
    // Stays -1 for model curves. A symbolic curve with the normal (0, 0, 1) gets 2, and in a bent
    // type the normal is mapped first, so the axis is that of the bent position.
    int axis = -1;
    for (int i = 0; symbolicNormal && i < 3; ++i)
        if (vecsAreParallel(args->m_bender ? args->m_bendTrf.mapVector(*symbolicNormal) : *symbolicNormal,
                            vecGetBasis(i)))
            axis = i;
    if (symbolicNormal && axis < 0)
        return Err_Success;  // not visible from any side that a view of an instance can have
    Owner<GCurve> copy = curve.copy();
    if (args->m_bender && args->m_bender->bendCurve(curve, &copy) != Err_Success)
        return A_WARNED(Err_Failure, "A curve of a family cannot be bent with its type");
    copy->setTag(args->m_memberIdx);  // temporary
    if (args->m_memberStyleId.isValid())
        copy->setGStyleId(args->m_memberStyleId);
    // Measured after bending, so the boxes enclose the curve where the type really has it.
    copy->addToBBox(&args->m_outline);
    copy->addToBBox(symbolicNormal ? &args->m_planarBox : &args->m_modelBox);
    // The shared list of model curves has no visibility settings, so a model curve that is missing
    // at some detail level goes to the planar nodes too, with axis -1.
    if (symbolicNormal || !visibility.hasAllDetailLevels())
        args->appendPlanar(std::move(copy), visibility, axis);
    else
        args->m_curves[kModelCurves].append(std::move(copy));
    return Err_Success;
}

void addProfileCurveToFamSym(FamSymRegenArgs* args, const GCurve& curve) {
    const TessEpsCntrl eps;
    OwnerArr<GCurve>& curves = args->m_profileCurves;
    // Tested before the curve is appended, since it would otherwise match its own ends. Of four
    // lines drawn around a rectangle, the first three each leave an end free and skip the search
    // for loops; the fourth meets others at both ends and starts it.
    const bool closesNothing = !curve.isClosed() && (isOpenEnd(curve.getEnd(0), curves, eps.getVertexEps()) ||
                                                     isOpenEnd(curve.getEnd(1), curves, eps.getVertexEps()));
    Owner<GCurve> copy = curve.copy();
    copy->setTag(args->m_memberIdx);
    curves.append(std::move(copy));
    const Arr<const GCurve*> all(curves.begin(), curves.end());
    if (args->m_categoryId == OST_DivisionProfile) {  // the sides of a gap cross it without enclosing an area
        args->m_profileLoops.clear();
        getCurveLoopsFromCurvesOLD(all, &args->m_profileLoops, eps, true);
        return;
    }
    // The curve itself has been stored, so a later one can still complete a loop with it.
    if (closesNothing)
        return;
    const XYZ up(0.0, 0.0, 1.0);
    OwnerArr<CurveLoop> loops;
    getCurveLoopsFromCurvesOLD(all, &loops, eps);
    // An empty result also replaces the previous loops below, so a profile that has become
    // ambiguous doesn't keep an outdated shape.
    if (loops.empty() || checkAndFlipCurveLoops(&loops, up, eps) != Err_Success)
        loops.clear();  // intersecting lines don't form a profile
    const auto getArea = [&](int loop) { return std::abs(loops[loop]->getSignedArea(up)); };
    std::vector<int> order(loops.size());
    std::iota(order.begin(), order.end(), 0);
    // Largest loop first: areas of 2, 9 and 4 give the order 1, 2, 0. Loops of equal area keep
    // their sequence.
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return getArea(a) > getArea(b); });
    args->m_profileLoops.clear();
    for (const int loop : order)
        args->m_profileLoops.append(loops.release(loop));
}
