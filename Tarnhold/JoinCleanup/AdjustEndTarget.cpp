// Works out where an end of a member stops against its neighbours, and cuts it there.
// joinStructElemGeom drives this: it finds the member's place in the merged list, has the target
// faces built, sews the end's solids to them, and finally stores the handles and updates the
// bounding box. The first two members are cut against each other, and later ones through
// buildLaterElementTargetGeom. Err_NotApplicable from a builder means that the end stays uncut,
// which joinStructElemGeom reports as success.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/AdjustEndTarget.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/CurveTools.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/GeometryOwner.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/MiterCut.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "Pictal/GOutliner.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/GRepAccessSetter.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

// Walls are asked for their own width before the curve driver is tried. A null element, or one
// without a driver, gives 0, and clampJoinOffset then reduces every offset to 0.
double getHalfJoinWidth(const Element* element) {
    if (const auto* wall = asKindOf<VWall>(element))
        return 0.5 * wall->getWidth();
    const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
    return driver ? 0.5 * driver->getJoinWidth(element) : 0.0;
}

// Offsets below the tolerance become exactly 0. Others are limited to the half width: with a half
// width of 0.5, an offset of 0.8 becomes 0.5 and -0.8 becomes -0.5. The half width must not be
// negative, because std::clamp needs its lower bound not to exceed the upper one.
double clampJoinOffset(double offset, double halfWidth) {
    return std::fabs(offset) < kVecTolerance ? 0.0 : std::clamp(offset, -halfWidth, halfWidth);
}

ShapeHandleForEndAdjust makeEndHandle(const XYZ& point, const XYZ& direction, ElementId joinedId) {
    return {point - XYZ(0, 0, 0.5), direction, joinedId};
}

// Sweeps a vertical line along the centre curve of the neighbour and offsets the result. The
// caller owns the surface. Null also stands for a failed centre curve or a side other than 0 and
// 1, so callers must test for it.
Owner<Surface> getJoinTargetSurface(const OffsetEndInfo& record, const Element* joined, int side) {
    const CurveDriver* driver = joined ? joined->getCurveDriver() : nullptr;
    Owner<GCurve> middle;
    if (!driver || (side != 0 && side != 1) ||
        (!asKindOf<VWall>(joined) && joined->getCategoryId() != OST_StructuralFraming) ||
        driver->getCenterCurve(joined, middle, VCurveShiftDir::None, HCurveShiftDir::None))
        return nullptr;
    // The line points up for side 0 and down for side 1. This reverses the orientation of the
    // surface, and with it the direction in which the offset below moves it.
    const XYZ start = middle->getEnd(0), up(0, 0, side == 0 ? 1 : -1);
    const Owner<Surface> surface = createSurfaceFromCurves(GLine(start, start + up), *middle);
    return surface ? surface->offset(-clampJoinOffset(record.getOffset(), getHalfJoinWidth(joined))) : nullptr;
}

// The instance must have a curve driver, since it is used here without a test. If the centre curve
// or the projection fails, only the handle is left out and the face is still added.
void buildSideJoinTargetFace(const FamilyInstance* inst, int end, ElementId joinedId, Owner<Surface> surface,
                             Geometry* target, Arr<ShapeHandleForEndAdjust>* handles) {
    Owner<GCurve> middle;
    UV foot;
    if (!inst->getCurveDriver()->getCenterCurve(inst, middle, VCurveShiftDir::None, HCurveShiftDir::None) &&
        !surface->projectPntToSurf(middle->getEnd(end), &foot))
        handles->push_back(makeEndHandle(surface->getPoint(foot), -surface->getNormalAt(foot), joinedId));
    // The surface is given away here, so the handle above has to be computed first.
    target->acquireFace(Owner<Face>(new Face(std::move(surface), false)));
}

namespace {

// Which sides of the member reach the surface near the end, as a bit mask. Sides are numbered as in FamInstCurveDriver.
Err getTouchingBoundingSurfaces(const FamilyInstance* inst, int end, const Surface& target, unsigned* mask) {
    // A side counts if its surface meets the target in a curve that passes close enough to the end
    // of the centre curve. Without a FamInstCurveDriver, or if its surfaces or curve can't be had,
    // this fails and the mask isn't set.
    const FamInstCurveDriver* driver = inst->getFamInstCurveDriver();
    OwnerArr<Surface> surfaces;
    Owner<GCurve> middle;
    if (!driver || driver->getBoundingSurfaces(inst, &surfaces) ||
        driver->getCenterCurve(inst, middle, VCurveShiftDir::None, HCurveShiftDir::None))
        return Err_Failure;
    const XYZ point = middle->getEnd(end);
    // Meetings far along the member must not count as reached. A member 0.5 wide accepts curves up
    // to 2 away from its end, plus the tolerance.
    const double reach = 4 * driver->getWidth(inst) + kVecTolerance;
    *mask = 0;
    // Bit n stands for side n, so sides 1 and 3 together give 2 + 8 = 10. Missing surfaces leave
    // their bit at 0.
    for (int side = 0; side < surfaces.size(); ++side) {
        OwnerArr<GCurve> meetings;
        if (surfaces[side])
            intersectSurfaces(*surfaces[side], target, &meetings);
        for (const GCurve* curve : meetings)
            if (double distance = 0;
                !curve->projectPoint(point, nullptr, nullptr, false, nullptr, &distance) && distance < reach)
                *mask |= 1u << side;
    }
    return Err_Success;
}

// At a column, or at the end of a wall, the member is cut off at the end of its curve, perpendicular in plan.
Err addSquareEnd(const FamilyInstance* inst, int end, Geometry* target) {
    XYZ outward;
    if (!getCurveDirectionAtEnd(inst, end, &outward, false))
        return Err_Failure;
    // Dropping the slope makes the cut vertical: (0.6, 0, 0.8) becomes (0.6, 0, 0) and then the
    // unit vector (1, 0, 0). A vertical member keeps its z, because otherwise nothing would be
    // left to normalize.
    if (std::max(std::fabs(outward.x), std::fabs(outward.y)) > kVecTolerance)
        outward.z = 0;
    const Err err = vecUnit(&outward);
    if (!err)
        target->acquireFace(Owner<Face>(
            new Face(Owner<Surface>(new Plane(outward, inst->getCurveDriver()->getCurve()->getEnd(end))), true)));
    return err;
}

}  // namespace

// Chooses the target by how the other member takes part. Framing that meets with its end goes to
// buildEndJoinTargetFace. Columns, footings and ends of walls give a square end, and the side of a
// wall or beam gives a surface along its centre.
Err buildFirstElementsTargetGeom(int index, const FamilyInstance* inst, int end, const Arr<OffsetEndInfo>& merged,
                                 Geometry* target, Arr<ShapeHandleForEndAdjust>* handles) {
    if (!inst->getCurveDriver())
        return A_WARNED(Err_Failure, "Non-existent or corrupt current joiner");
    if (merged.size() < 2)
        return Err_NotApplicable;
    // The index must be 0 or 1, so that 1 - index is the other one of the first two members.
    const OffsetEndInfo& record = merged[1 - index];
    const Element* other = inst->getDocument()->getElement(record.getElementId());
    const bool isWall = asKindOf<VWall>(other) && other->getCurveDriver();
    const bool isFraming =
        asKindOf<FamilyInstance>(other) && other->getCurveDriver() && other->getCategoryId() == OST_StructuralFraming;
    if (!isWall && !isFraming && !isColumnOrFooting(other))
        return A_WARNED(Err_Failure, "Illegal joiner.");
    const bool isSide = record.getEndInfo().isSide();
    if (isFraming && !isSide)
        return buildEndJoinTargetFace(index, inst, end, merged, target, 1 - index);
    if (!isSide || !(isWall || isFraming))
        return addSquareEnd(inst, end, target);
    // Subtracting LeftSide turns the recorded side into the 0 or 1 that getJoinTargetSurface
    // expects. Other values yield null and end in a failure.
    Owner<Surface> surface = getJoinTargetSurface(record, other, record.getEnd() - LeftSide);
    if (!surface)
        return Err_Failure;
    unsigned touching = 0;
    constexpr unsigned bothSides = 1u << 1 | 1u << 3;
    if (const Err err = getTouchingBoundingSurfaces(inst, end, *surface, &touching))
        return err;
    // Sides 1 and 3 must both reach the surface. If only one does, as with a mask of 2, the end
    // stays as it is.
    if ((touching & bothSides) != bothSides)
        return Err_NotApplicable;
    buildSideJoinTargetFace(inst, end, other->getId(), std::move(surface), target, handles);
    return Err_Success;
}

// ---- Cutting the end -----------------------------------------------------------------------------------------------

namespace {

// Puts each handle at the middle of the new face whose normal equals the handle's direction. The
// centre of the bounding box is projected onto the face's surface to get that point. A handle that
// matches no face keeps its place.
void moveHandlesToSewnFaces(const Arr<Face*>& faces, Arr<ShapeHandleForEndAdjust>* handles) {
    for (const Face* face : faces) {
        Outline box;
        XYZ center;
        if (GOutliner::computeOutline(face, &box) ||
            face->projectPntToSurf(0.5 * (box.getMin() + box.getMax()), nullptr, nullptr, &center))
            continue;
        for (ShapeHandleForEndAdjust& handle : *handles)
            if (vecAlmostEqual(face->getNormal(center), handle.m_dirVec))
                handle.m_vPoint = center;
    }
}

}  // namespace

// The end as it would be without neighbours: perpendicular to its line, and as long. Null on failure, and for members
// with curved sides, whose faces couldn't be distinguished afterwards.
static Owner<Geometry> makeSquareEnd(const FamilyInstance& inst, int whichEnd, const EndFaces& end) {
    XYZ outward;
    if (!getCurveDirectionAtEnd(&inst, whichEnd, &outward, false) || vecUnit(&outward))
        return nullptr;
    // Works on a copy, so the solid that is about to be cut stays untouched. The loop relies on
    // the copy having its faces in the same order, as it uses one index for both.
    Owner<Geometry> square(new Geometry(*end.solid));
    Arr<Face*> faces, newFaces;
    for (int i = 0; i < end.solid->getNumFaces(); ++i)
        if (!end.solid->getFace(i)->isPlanar())
            return nullptr;
        else if (end.faces.contains(end.solid->getFace(i)))
            faces.push_back(square->getFace(i));
    const Plane close(outward, inst.getCurveDriver()->getCurve()->getEnd(whichEnd));
    return SewShell(square.get(), close, faces, &newFaces) ? nullptr : std::move(square);
}

// Where several members meet and some of them slope, a neighbour may stop short of the line at which this end is cut,
// and leave a gap that this end must fill. This requires that it is cut by all members before it, which isn't so in
// older documents. With five or more members, a small gap may remain, or one of them can't be cut and a warning is
// posted.
static bool mustFillGapAtEnd(const FamilyInstance& inst, const Arr<OffsetEndInfo>& merged, int index) {
    // For the third of four members, index is 2 and records 0 and 1 are checked. Each must meet
    // with its end, not its side, and must be in a cutting pair with this member.
    constexpr int kFewest = 4;
    return index >= 2 && merged.size() >= kFewest &&
           std::all_of(merged.begin(), merged.begin() + index, [&](const OffsetEndInfo& before) {
               return !before.getEndInfo().isSide() && CutPairGStep::cuttingWith(&inst, before.getElementId());
           });
}

// Unites the square end with the cut solid and rebuilds the list of new faces. Faces are
// recognized by tag rather than by pointer: the tags of all old faces are noted before the union,
// and any face with another tag afterwards counts as new.
static Err addRoom(const Geometry& room, Geometry* solid, Arr<Face*>* newFaces) {
    kvo::Set<int> known;
    for (int i = 0; i < solid->getNumFaces(); ++i)
        if (!newFaces->contains(solid->getFace(i)))
            known.insert(solid->getFace(i)->getTag());
    if (const Err err = booleanSolidsCopySecondOperand(solid, room, BooleanOperation::Union))
        return err;
    newFaces->clear();
    for (int i = 0; i < solid->getNumFaces(); ++i)
        if (!known.count(solid->getFace(i)->getTag()))
            newFaces->push_back(solid->getFace(i));
    return Err_Success;
}

static Err sewEndToTargetGeom(const Geometry& target, const std::vector<EndFaces>& endFaces, AdjustEndGStep* step,
                              const FamilyInstance& inst, bool fillsRoom, Arr<ShapeHandleForEndAdjust>* handles) {
    Arr<const Face*> faces;
    for (int i = 0; i < target.getNumFaces(); ++i)
        faces.push_back(target.getFace(i));
    return changeEnds(endFaces, step, [&](const EndFaces& end, Arr<Face*>* newFaces) {
        // This must precede SewShell, which changes the solid that the square end is copied from.
        const Owner<Geometry> room = fillsRoom ? makeSquareEnd(inst, step->getEnd(), end) : nullptr;
        // With a single target face only its surface is used, so its extent doesn't matter.
        // Several faces are passed on as they are.
        const Err err = faces.size() == 1 ? SewShell(end.solid, *faces[0]->getSurface(), end.faces, newFaces)
                                          : SewShell(end.solid, faces, end.faces, newFaces);
        if (!err)
            moveHandlesToSewnFaces(*newFaces, handles);
        // If no square end could be made, the result is simply the cut end, without an error.
        return err || !room ? err : addRoom(*room, end.solid, newFaces);
    });
}

Err AdjustEndGStep::joinStructElemGeom(FamilyInstance* inst, const std::vector<EndFaces>& endFaces,
                                       const Arr<OffsetEndInfo>& merged) {
    int index = -1;
    if (merged.empty())
        return Err_Success;
    // The member itself must be in the list, since its position decides which members it is cut
    // against.
    if (getElemIndexInEndInfoList(inst->getId(), merged, &index))
        return Err_Failure;
    GeometryOwner target(Owner<Geometry>(new Geometry), Owner<GeomGenerator>(new LocalGeomGenerator));
    Arr<ShapeHandleForEndAdjust> handles;
    const Err built = index < 2 ? buildFirstElementsTargetGeom(index, inst, m_end, merged, target.get(), &handles)
                                : buildLaterElementTargetGeom(index, inst, merged, target.get(), handles);
    if (built)
        return built == Err_NotApplicable ? Err_Success : Err_Failure;
    if (const Err err =
            sewEndToTargetGeom(*target, endFaces, this, *inst, mustFillGapAtEnd(*inst, merged, index), &handles))
        return err;
    // Reached only once every end has been cut, so a failed cut leaves the stored handles alone.
    // The bounding box comes last because it depends on the new geometry.
    mergeHandles(inst, handles);
    GRepAccessSetter::computeAndSetBBox(inst);
    return Err_Success;
}
