// Turns the region behind a joined member into geometry in `target`. The member's profile and the
// directions from JoinSolidParams go to removeProfileShadows, which gives a loop in the plane of
// the section; the loop is then placed at the start of a path along the member and swept. If the
// far side is flat and the options allow it, a single plane face ends the work before the sweep.
// The checks and the placing of the loop come first, so a failure there leaves `target` untouched.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/FarSideSolid.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/CurveLoop.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/FarSideProfile.h"
#include "JoinCleanup/JoinSolidParams.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "JoinCleanup/TaggedSweep.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "Pictal/GPolyCurve.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ElementEnumerations.h"

namespace {

// The full length of the member, extended at the end that doesn't meet the other one.
CurveLoop makeCappedPath(const GCurve& curve, int joinedEnd, const JoinSolidParams& params) {
    CurveLoop path;
    if (!asKindOf<const GLine>(&curve)) {
        path.append(curve.copy());
        return path;
    }
    const int far = 1 - joinedEnd;
    // Tangents follow the curve from end 0 to end 1, so the one at end 0 is reversed to point out
    // of the member. With `joinedEnd` 1, `far` is 0 and the start moves back by the footprint.
    const XYZ outward = far == 0 ? -curve.getTangent(0) : curve.getTangent(1);
    XYZ ends[] = {curve.getEnd(0), curve.getEnd(1)};
    if (params.isBeyondEnd(far))
        ends[far] += params.getFootprint(far) * outward;
    path.append(Owner<GCurve>(new GLine(ends[0], ends[1])));
    return path;
}

// The transform from the plane of the profile to the start of the path.
Trf getPlaceOnPath(const CurveLoop& path, const XYZ& upwards) {
    // These axes must match the `across`, `upwards` and `along` given to removeProfileShadows, or
    // the section would land mirrored or turned.
    const XYZ along = path.getCurve(0)->getTangent(0);
    return Trf(vecCross(upwards, along), upwards, along, path.getCurve(0)->getEnd(0));
}

}  // namespace

Err buildFarSideSolid(const FamilyInstance* joined, int joinedEnd, const FamilyInstance* member, int end,
                      double setback, Geometry* target, int* tagCounter, const FarSideOptions& options) {
    Owner<GCurve> driving;
    Owner<GPolyCurve> profile;
    if (!joined || !member || !joined->getFamInstCurveDriver() ||
        !joined->getDrivingCurveAndProfilePolycurve(driving, profile, nullptr, ViewDetailLevel::Middle, false, true,
                                                    true, ProfilePosOnCurveDriver::Default))
        return Err_Failure;
    const JoinSolidParams params(member, end, joined, joinedEnd, setback);
    // At a corner the member may be past the end of the other; extend the far side there.
    if (params.getStartBeyondEnd() != -1 && params.getStartBeyondEnd() != joinedEnd)
        return Err_NotApplicable;
    const XYZ along = params.getJoinedDirection();
    if (vecsAreParallel(params.getMemberDirection(), along))
        return A_WARNED(Err_Failure, "Trying to get far side solid of parallel beam");
    // The section is perpendicular to the curve, however that is bent.
    XYZ upwards;
    if (vecDecompose(joined->getTrf().getZ(), along, nullptr, &upwards) || vecUnit(&upwards))
        return Err_Failure;
    Owner<CurveLoop> section;
    bool isFlat = false;
    if (removeProfileShadows({profile.get(), vecCross(upwards, along), upwards, along, params.getMemberDirection(),
                              params.getExtension(), params.getMemberSpan()},
                             &section, &isFlat))
        return Err_Failure;

    const GCurve& curve = *GeomPosUtil::getInsertionCurve(joined->getCurveDriver());
    const bool isCapped = options.isCappedAtEnd && isEnd(joinedEnd);
    CurveLoop path = isCapped ? makeCappedPath(curve, joinedEnd, params) : params.makePath(curve);
    // On a bent path the tangent at the start differs from the direction at the joint, so the
    // upright axis is found again here; with the old one, the axes of the transform would not be
    // perpendicular.
    const XYZ start = path.getCurve(0)->getTangent(0);
    if (vecDecompose(joined->getTrf().getZ(), start, nullptr, &upwards) || vecUnit(&upwards) ||
        section->transform(getPlaceOnPath(path, upwards)))
        return Err_Failure;
    // A bent member would stay bent up to the face.
    if (isFlat && options.mayBeFace && asKindOf<const GLine>(&curve) &&
        asKindOf<const GLine>(member->getCurveDriver()->getGeomCurve())) {
        // The plane holds this side and the direction of the path, so their cross product is its
        // normal.
        const GCurve& side = *section->getCurve(0);  // the longest one, which contains the far side
        const XYZ normal = vecCross(side.getTangent(0), start);
        target->acquireFace(Owner<Face>(new Face(Owner<Surface>(new Plane(normal, side.getEnd(0))))));
        return Err_Success;
    }
    Plane caps[2];
    if (isCapped) {
        // The normal is levelled so that the caps stand upright even on a sloping member: (0.6, 0,
        // 0.8) becomes (1, 0, 0). A vertical member leaves nothing to normalise, and its caps lie
        // flat.
        XYZ normal = joinedEnd == 1 ? curve.getTangent(1) : -curve.getTangent(0);
        normal.z = 0;
        if (vecUnit(&normal))
            normal = XYZ(0, 0, 1);
        for (int i = 0; i < 2; ++i)
            caps[i] = Plane(normal, path.getCurve(0)->getEnd(i));
    }
    // The sweep gets a loop that runs counter-clockwise about the reversed path direction,
    // whichever way the transform left it.
    if (!section->isCCW(-start))
        section->flip();
    OwnerArr<CurveLoop> sections;
    sections.append(std::move(section));
    return createSweptSolidWithTaggedCurves(target, &path, 0, path.getCurve(0)->getEndParam(0), &sections, tagCounter,
                                            isCapped ? &caps[0] : nullptr, isCapped ? &caps[1] : nullptr)
               ? Err_Failure
               : Err_Success;
}
