// Lengthens the end of a member's solids until it closes against a target, and reports the faces
// that now close it. extendEndToTargetGeom checks its input and hands changeEnds a callback into
// EndExtension, which works on one solid at a time. A target with a single face is sewn to
// directly; otherwise the solid is first lengthened by the setback, and the target is then
// subtracted. A straight member is lengthened by sewing alone, while a curved one gets a straight
// swept piece united to it. Face tags noted beforehand tell new faces from old ones.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/ConcreteJoinEnds.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/CurveLoop.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/GeometryOwner.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "JoinCleanup/TaggedSweep.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "Pictal/GPolyCurve.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ElementEnumerations.h"
#include "TovelDB/Regeneration/GeomStep.h"

namespace {

// Extends the end of a bent member straight on, with the same section.
Err makeCurvedEndExtension(const FamilyInstance* member, int end, double length, Geometry* solid, int* tagCounter) {
    const FamInstCurveDriver* driver = member->getFamInstCurveDriver();
    Owner<GCurve> driving, middle;
    Owner<GPolyCurve> profile;
    XYZ outward;
    if (!driver ||
        !member->getDrivingCurveAndProfilePolycurve(driving, profile, nullptr, ViewDetailLevel::Middle, false, true,
                                                    true, ProfilePosOnCurveDriver::Default) ||
        driver->getCenterCurve(member, middle, VCurveShiftDir::None, HCurveShiftDir::None) ||
        !getCurveDirectionAtEnd(member, end, &outward, false) || vecUnit(&outward))
        return Err_Failure;
    // The sweep takes exactly one closed loop, so a profile with a hole or a gap fails here.
    OwnerArr<CurveLoop> sections;
    if (makeCurveLoopsFromCurves(profile->getParts(), &sections) != 1 || sections[0]->isOpen())
        return Err_Failure;
    CurveLoop* section = sections[0];
    if (driver->isCurvedBeam(member)) {
        Trf turn;
        turn.setToRotation({0, 0, 1}, -driver->getRotation());
        section->transform(turn);
    }
    // `along` follows the curve's own sense at both ends, so the section isn't mirrored at end 0.
    // With up (0, 0, 1) and outward (-1, 0, 0) at end 0, along is (1, 0, 0) and the section's x
    // axis goes to (0, 1, 0), as it does at end 1 of a member along x.
    const XYZ point = middle->getEnd(end), up = member->getTrf().getZ(), along = end == 0 ? -outward : outward;
    if (const Err err = section->transform(Trf(vecCross(up, along), up, along, point)))
        return err;
    if (section->isCCW(outward))
        section->flip();
    CurveLoop path;
    path.append(Owner<GCurve>(new GLine(point, point + length * outward)));
    return createSweptSolidWithTaggedCurves(solid, &path, 0, path.getCurve(0)->getEndParam(0), &sections, tagCounter);
}

class EndExtension {
public:
    // Reads the curve driver without a check, so the caller must make sure that the member has
    // one.
    EndExtension(const FamilyInstance* member, int end, const Geometry& target, GeomStep* step, double setback,
                 int* tagCounter)
        : m_member(member),
          m_end(end),
          m_target(target),
          m_step(step),
          m_setback(setback),
          m_tagCounter(tagCounter),
          m_isStraight(asKindOf<const GLine>(member->getCurveDriver()->getGeomCurve())) {}

    Err extend(const EndFaces& end, Arr<Face*>* newFaces) const {
        if (m_target.getNumFaces() == 1)
            return SewShell(end.solid, *m_target.getFace(0)->getSurface(), end.faces, newFaces);
        // With tags 1, 2, 3 before and 1, 2, 7, 8 after, a planar 7 is reported, while 8 is left
        // out if it is curved.
        kvo::Set<int> oldTags;
        for (int i = 0; i < end.solid->getNumFaces(); ++i)
            oldTags.insert(end.solid->getFace(i)->getTag());
        if (const Err err = extendAndCut(end))
            return err;
        for (int i = 0; i < end.solid->getNumFaces(); ++i)
            if (Face* face = end.solid->getFace(i); face->isPlanar() && oldTags.count(face->getTag()) == 0)
                newFaces->push_back(face);
        return Err_Success;
    }

private:
    Err extendAndCut(const EndFaces& end) const {
        XYZ outward;
        Owner<GCurve> curve;
        if (!getCurveDirectionAtEnd(m_member, m_end, &outward, false) || vecUnit(&outward) ||
            GeomPosUtil::getOrCalcInsertionCurve(m_member->getCurveDriver(), &curve))
            return Err_Failure;
        const XYZ point = curve->getEnd(m_end);
        // For a curve that ends at x = 10 with outward (1, 0, 0) and a setback of 2, `close` is x
        // = 10 and `far` is x = 12. A straight member is sewn to 12 at once; a curved one is sewn
        // to 10, and addExtension fills 10 to 12.
        const Plane close(outward, point), far(outward, point + m_setback * outward);
        Arr<Face*> newFaces;
        if (const Err err = SewShell(end.solid, m_isStraight ? far : close, end.faces, &newFaces))
            return err;
        if (!m_isStraight)
            if (const Err err = addExtension(end.solid, newFaces, far))
                return err;
        // The target is copied because it is const and has to cut the other solids of the end as
        // well.
        return booleanSolidsCopySecondOperand(end.solid, m_target, BooleanOperation::Difference);
    }

    Err addExtension(Geometry* solid, const Arr<Face*>& endFaces, const Plane& far) const {
        GeometryOwner extension(Owner<Geometry>(new Geometry), m_step);
        if (const Err err = makeCurvedEndExtension(m_member, m_end, m_setback, extension.get(), m_tagCounter))
            return err;
        const Err err = booleanSolidsAbsorbSecondOperand(solid, extension.release(), BooleanOperation::Union);
        // Success and Err_HelperFailed both return here; another failure of the union falls back
        // to sewing the end faces to `far`. The faces made by that needn't be passed on, since
        // extend() finds them by tag.
        if (!err || err == Err_HelperFailed)
            return err;
        A_WARN_SEVERITY(5, "Linear extension method failed, attempting curved extension");
        Arr<Face*> newFaces;
        return SewShell(solid, far, endFaces, &newFaces);
    }

    const FamilyInstance* m_member;
    int m_end;
    const Geometry& m_target;
    GeomStep* m_step;
    double m_setback;
    int* m_tagCounter;
    bool m_isStraight;
};

}  // namespace

Err extendEndToTargetGeom(FamilyInstance* member, int end, const Geometry& target,
                          const std::vector<EndFaces>& endFaces, GeomStep* step, double setback, int* tagCounter) {
    if (!member || !member->getCurveDriver() || !step)
        return Err_Failure;
    if (!target.hasFaces())
        return A_WARNED(Err_Failure, "Not enough target faces");
    const EndExtension extension(member, end, target, step, setback, tagCounter);
    return changeEnds(endFaces, step,
                      [&](const EndFaces& one, Arr<Face*>* newFaces) { return extension.extend(one, newFaces); });
}
