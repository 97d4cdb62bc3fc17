// Dragging the ends of members by their faces or handles, and the elements joined there.
#define A_SOURCE "Elem\\Positioning\\GeomPositioningUtil"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/PlaneTools.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/Reach.h"
#include "Ostrel/Trf.h"
#include "Pictal/GArc.h"
#include "Pictal/GEllipse.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Positioning/GeomPosTools.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/FindPickInGRep.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>

#define A_ENTRY(signature) \
    static constexpr EntryPoint ep { "gensrc\\GeomPositioningUtil.gen", signature }

using namespace GeomPosTools;
using AttachmentType = FamInstStructuralAttachment::AttachmentType;

namespace {

// The parameter that lengthens the solid at an end: its extension or, at a neighbour, the gap, which gets smaller.
struct EndValue {
    // Chosen for each end separately, so one member can use its gap at the start and its extension
    // at the end.
    ElementId param;
    double sign;

    EndValue(const FamilyInstance& member, int end) {
        const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
        const bool isGap = driver && driver->getAddCutback(end);
        param = isGap ? (end == 0 ? START_JOIN_CUTBACK : END_JOIN_CUTBACK) : end == 0 ? START_EXTENSION : END_EXTENSION;
        // A smaller gap makes the solid longer. Growing by 0.5 with a gap of 0.2 therefore writes
        // -0.3, while an extension of 0.2 becomes 0.7.
        sign = isGap ? -1.0 : 1.0;
    }
    // Only names the parameter that a drag would change. The member itself stays as it is.
    void report(const FamilyInstance& member, Arr<Atom>* atoms) const {
        atoms->append(Atom(AtomType::Param, member.getId(), param.getInt()));
    }
    void grow(FamilyInstance* member, double by) const {
        // Without this, a drag square to the member would still write the parameter although its
        // length stays the same.
        if (std::fabs(by) <= kVecTolerance)
            return;
        const Owner<ParameterValue> old = member->getParameterValue(param);
        // `by` is relative, so it is added to the present value. A parameter that is missing or
        // isn't a number counts as 0.
        const DoubleParameterValue value((old && old->isDouble() ? old->asDouble() : 0.0) + sign * by);
        member->setParameterValue(param, &value);
    }
};

// The curve along which drags are measured. It must be the one that carries the solid: the
// insertion curve where justification applies, otherwise the location curve. Null if the member
// has no curve driver.
const GCurve* getReferenceCurve(const FamilyInstance& member) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    if (!driver)
        return nullptr;
    return GeomPosUtil::isGeomJustificationEnabledForElement(&member) ? driver->getInsertionCurve()
                                                                      : driver->getCurve();
}

// How much longer the member gets if its end is moved like this.
double findGrowth(const FamilyInstance& member, int end, const XYZ& move) {
    // Only the part of the move along the line counts. With direction (1, 0, 0), a move of (-2, 1,
    // 0) lengthens the member by 2 at end 0 and shortens it by 2 at end 1.
    if (const auto* line = asKindOf<const GLine>(getReferenceCurve(member)))
        return (end == 0 ? -1.0 : 1.0) * vecDot(line->getDirection(), move);
    Owner<GCurve> solid;
    double param = 0.0;
    // Other curves have no single direction, so the moved end is projected back onto the extended
    // curve. If that fails, a growth of 0 is returned, which `grow` ignores.
    if (GeomPosUtil::computeExtendedInsertionCurve(&member, solid) ||
        solid->projectPoint(solid->getEnd(end) + move, nullptr, &param, true))
        return 0.0;
    // The parameter is taken as a fraction of the length, 0 at the start and 1 at the end. On a
    // length of 10, a parameter of 1.1 at end 1 gives 1, and -0.05 at end 0 gives 0.5.
    return (end == 0 ? -param : param - 1) * solid->exactLengthSlowlyComputed();
}

}  // namespace

// ---- Picks ---------------------------------------------------------------------------------------------------------

namespace {

// The end that a flat face closes: it faces along the member, and no part of the solids is further out. -1 if it isn't
// an end face.
int findEndOfFace(const FamilyInstance& member, const Face& face, const Trf& trf) {
    XYZ centre, normal;
    Owner<GCurve> solid;
    // The extended curve is used because its ends lie where the solid ends, including extensions
    // and gaps.
    if (!face.isPlanar() || face.evaluateAtCenterOfEnvelope(&centre, &normal) ||
        GeomPosUtil::computeExtendedInsertionCurve(&member, solid))
        return -1;
    // `trf` comes with the face from the pick. The centre, the normal and the vertices below must
    // all pass through it before they are compared with the member's curve and solids.
    centre = trf.mapPoint(centre);
    normal = trf.mapVector(normal);
    const bool isStraight = asKindOf<const GLine>(solid.get());
    // On a straight member the normal alone tells the end: along the direction means 1, against it
    // 0. On a curved one the direction changes along the way, so the end nearer to the face's
    // centre is taken.
    const int end = isStraight ? vecDot(normal, solid->getTangent(0)) > 0
                               : vecDist(centre, solid->getEnd(1)) < vecDist(centre, solid->getEnd(0));
    // Tangents point from start to end, so the one at the start is reversed to point out of the
    // member.
    const XYZ outward = end == 0 ? -solid->getTangent(0) : solid->getTangent(1);
    // Drops side faces, whose normal is square to the member, and faces that look inwards. A
    // slanted cut still passes, because any outward share of the normal is enough.
    if (vecDot(normal, outward) <= kVecTolerance)
        return -1;
    // The face is flat, so the vertices of its edges are used to tell how far out it reaches.
    Arr<Edge*> edges;
    face.getEdges(&edges);
    Reach ofFace, ofAll;
    for (const Edge* edge : edges)
        for (const int vertex : {0, 1})
            ofFace.add(vecDot(trf.mapPoint(edge->getVertex(vertex)), outward));
    OwnerArr<ElemGeometry> solids;
    ElemGeometry::makeElemGeometries(&member, &solids);
    for (const ElemGeometry* one : solids)
        ofAll.add(one->makeModelGeometry()->getReach(outward));
    constexpr double near = 1e-6;
    // A notch also has a face looking outwards. If that face reaches 9.5 while the solids reach
    // 10, it isn't the end, and the result is -1.
    return ofFace.high >= ofAll.high - near ? end : -1;
}

}  // namespace

bool GeomPosUtil::isBeamEndFacePick(const FamilyInstance* instance, const Pick& pick, int* end) {
    A_ENTRY("bool __cdecl GeomPosUtil::isBeamEndFacePick(const class FamilyInstance *,const class Pick &,int *)");
    ep.notNull(__LINE__, instance, "pFamInst");
    // Set before any return, so the caller finds -1 in `end` whenever the pick turns out not to be
    // an end face.
    if (end)
        *end = -1;
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type)
        return A_WARNED(false, "Family instance does not contain a computed symbol!");
    const Family* family = type->getSymbolFamily();
    GeomRef ref;
    Trf trf;
    // These conditions concern the member and its family, not the picked face. They come before
    // the face is looked up and measured, which needs all solids of the member.
    if ((family && findExtensionParamFormulasInFamily(family, nullptr)) ||
        !isParameterizedJoinCutbackEnabledForElement(instance) || !instance->convertPickToGeomRef(pick, &ref))
        return false;
    const auto* face = asKindOf<const Face>(getGNodeFromPick(instance->getDocument(), pick, ref, ElementId(), &trf));
    const int found = face ? findEndOfFace(*instance, *face, trf) : -1;
    if (end)
        *end = found;
    return found >= 0;
}

bool GeomPosUtil::isStructFramShapeHandlePick(const FamilyInstance* instance, const Pick& pick, int* end) {
    A_ENTRY(
        "bool __cdecl GeomPosUtil::isStructFramShapeHandlePick(const class FamilyInstance *,const class Pick &,int *)");
    ep.notNull(__LINE__, instance, "pFamInst");
    if (end)
        *end = -1;
    // Only curve-driven framing has such handles. The user data recognises the pick and fills in
    // `end`, which otherwise stays at -1.
    const FamInstUserData* data = instance->isCurveDrivenFramer() ? instance->getFamInstUserData() : nullptr;
    return data && data->isShapeHandlePick(pick, end);
}

bool GeomPosUtil::movePickIfApplicable(FamilyInstance* instance, const double moveVec[], const Pick& pick,
                                       Arr<Atom>* atoms) {
    A_ENTRY(
        "bool __cdecl GeomPosUtil::movePickIfApplicable(class FamilyInstance *,const double [],const class Pick &,"
        "class Arr<class Atom> *)");
    ep.notNull(__LINE__, instance, "pFamInst");
    ep.notNull(__LINE__, moveVec, "moveVec");
    // The list is cleared even if the pick then proves not to apply, so old entries are never
    // mistaken for an answer.
    if (atoms)
        atoms->clear();
    int end = -1;
    // Handles are asked first, end faces second. Each call resets `end`, so the value left is that
    // of the call which accepted the pick.
    if (!isStructFramShapeHandlePick(instance, pick, &end) && !isBeamEndFacePick(instance, pick, &end))
        return false;
    if (end != 0 && end != 1)
        return A_WARNED(false, "Unexpected parameter value.");
    const EndValue value(*instance, end);
    // Two modes: with `atoms` the call only reports which parameter a drag would change, without
    // it the parameter is changed. Both return true, so the result tells that the pick applies,
    // not that the length has changed.
    if (atoms)
        value.report(*instance, atoms);
    else
        value.grow(instance, findGrowth(*instance, end, moveVec));
    return true;
}

// The handle of an arc moves along the arc. `axis` is the axis of the arc.
bool GeomPosUtil::rotatePickIfApplicable(FamilyInstance* instance, const GLine* axis, double angle, const Pick& pick,
                                         Arr<Atom>* atoms) {
    A_ENTRY(
        "bool __cdecl GeomPosUtil::rotatePickIfApplicable(class FamilyInstance *,const class GLine *,double,"
        "const class Pick &,class Arr<class Atom> *)");
    ep.notNull(__LINE__, instance, "pFamInst");
    ep.notNull(__LINE__, axis, "pAxis");
    if (atoms)
        atoms->clear();
    int end = -1;
    const auto* arc = asKindOf<const GArc>(getReferenceCurve(*instance));
    // End faces aren't accepted here, unlike in `movePickIfApplicable`, and neither are members
    // whose reference curve isn't an arc.
    if (!arc || !isStructFramShapeHandlePick(instance, pick, &end) || (end != 0 && end != 1))
        return false;
    const EndValue value(*instance, end);
    // The growth is the arc length, angle times radius. Turning by 0.1 at a radius of 10 lengthens
    // the member by 1 at end 1 and shortens it by 1 at end 0, since a positive angle moves the
    // start inwards.
    if (atoms)
        value.report(*instance, atoms);
    else
        value.grow(instance, (end == 0 ? -1.0 : 1.0) * angle * arc->getRadius());
    return true;
}

bool GeomPosUtil::shouldSnapStructFramToCurveElem(const CurveElem* curveElem) {
    A_ENTRY("bool __cdecl GeomPosUtil::shouldSnapStructFramToCurveElem(const class CurveElem *)");
    ep.notNull(__LINE__, curveElem, "pCurveElem");
    // Curve elements of all other types are refused, as are those that exclude themselves from
    // remote snapping.
    const CurveElem::Type::Enum type = curveElem->getCurveElementType();
    return !curveElem->noDimsAndRemoteSnapping() &&
           (type == CurveElem::Type::Model || type == CurveElem::Type::Symbolic);
}

// ---- Joined elements -----------------------------------------------------------------------------------------------

Err GeomPosUtil::getJoinedElemsAtEnd(const FamilyInstance* instance, int end, Arr<ElementId>* joinedIds) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::getJoinedElemsAtEnd(const class FamilyInstance *,int,"
        "class Arr<class ElementId> *)");
    ep.notNull(__LINE__, instance, "famInst");
    ep.notNull(__LINE__, joinedIds, "joinedIds");
    if (end != 0 && end != 1)
        return warn(__LINE__, "Bad argument", Err_InvalidInput);
    // Ids are appended to whatever the list already holds, and nothing removes duplicates: an
    // element that is both a carrier and part of the joint appears twice.
    if (const FamInstCurveDriver* driver = instance->getFamInstCurveDriver())
        for (const ElementId carrier : driver->getCarriers(end))
            if (carrier.isValid())
                joinedIds->append(carrier);
    Arr<EndInfo> joint;
    FamInstUtil::getLogicalEndJoins(instance, end, &joint, false);
    // The joint can list the member itself, which must not be reported as its own neighbour.
    for (const EndInfo& member : joint)
        if (member.getElementId().isValid() && member.getElementId() != instance->getId())
            joinedIds->append(member.getElementId());
    return Err_Success;
}

bool GeomPosUtil::isJoinedAtEnd(const FamilyInstance* instance, ElementId id, int& end) {
    A_ENTRY("bool __cdecl GeomPosUtil::isJoinedAtEnd(const class FamilyInstance *,class ElementId,int &)");
    ep.notNull(__LINE__, instance, "famInst");
    if (!id.isValid())
        return A_WARNED(false, "Unexpected parameter value.");
    // The loop below uses the curve driver without testing it, so members that aren't curve-driven
    // must leave here. `end` is written only when the result is true.
    if (!instance->isCurveDrivenFramer())
        return false;
    // Even slots belong to the start and odd ones to the end, so a match in slot 2 gives end 0 and
    // one in slot 3 gives end 1.
    for (int slot = 0; slot < 4; ++slot)
        if (instance->getFamInstCurveDriver()->getStructRef(slot) == id) {
            end = slot % 2;
            return true;
        }
    // Reached only if no slot matched. The start is searched first, so an element in both joints
    // is reported at end 0.
    for (int i = 0; i < 2; ++i) {
        Arr<EndInfo> joint;
        FamInstUtil::getLogicalEndJoins(instance, i, &joint, false);
        if (id != instance->getId() && std::any_of(joint.begin(), joint.end(), [&](const EndInfo& member) {
                return member.getElementId() == id;
            })) {
            end = i;
            return true;
        }
    }
    return false;
}

XYZ GeomPosTools::findAttachedPoint(const GCurve& curve, const FamInstStructuralAttachment& attachment, int end,
                                    int fromEnd) {
    // `end` selects the attachment's setting, while `fromEnd` is the end of this curve from which
    // the distance is measured; the two can differ. A ratio becomes a distance first: 0.25 on a
    // length of 12 gives 3.
    const double length = curve.exactLengthSlowlyComputed();
    const bool isRatio = attachment.getAttachmentType(end) == AttachmentType::Ratio;
    const double distance =
        isRatio ? attachment.getAttachmentRatio(end) * length : attachment.getAttachmentDistance(end);
    const XYZ from = curve.getEnd(fromEnd);
    const XYZ inwards = fromEnd == 0 ? curve.getTangent(0) : -curve.getTangent(1);
    // A line isn't clamped, so a distance greater than its length gives a point beyond the far
    // end.
    if (asKindOf<const GLine>(&curve))
        return from + distance * inwards;
    if (const auto* arc = asKindOf<const GArc>(&curve)) {
        // The distance along an arc divided by the radius is the angle. A distance of 5 at a
        // radius of 10 gives +0.5 from the start and -0.5 from the end.
        const double angle = distance / arc->getRadius() * (fromEnd == 0 ? 1 : -1);  // arcs run counter-clockwise
        return arc->getPoint(arc->getEndParam(fromEnd) + angle, false);
    }
    if (!isRatio && asKindOf<const GEllipse>(&curve))
        return curve.getPoint(std::clamp(distance, curve.getEndParam(0), curve.getEndParam(1)), false);
    // Other curves are evaluated by fraction: a distance of 3 on a length of 12 gives 0.25 from
    // the start and 0.75 from the end. A curve without length uses 0, which avoids the division
    // and gives the end itself.
    const double part = length > kVecTolerance ? std::clamp(distance / length, 0.0, 1.0) : 0.0;
    return curve.getPoint(fromEnd == 0 ? part : 1 - part);
}

Err GeomPosUtil::getAttachmentPoint(const FamilyInstance* instance, const FamInstStructuralAttachment& attachment,
                                    int end, XYZ& point) {
    A_ENTRY(
        "enum Err __cdecl GeomPosUtil::getAttachmentPoint(const class FamilyInstance *,"
        "const class FamInstStructuralAttachment &,int,class XYZ &)");
    ep.notNull(__LINE__, instance, "pFamInst");
    if (end != 0 && end != 1)
        return warn(__LINE__, "Argument out of range!");
    const int fromEnd = attachment.getEndOfReferencedElement(end);
    Owner<GCurve> justified;
    // The attachment may name neither end of the referenced member. That fails like a curve that
    // can't be computed, and `point` keeps its value.
    if ((fromEnd != 0 && fromEnd != 1) || computeJustifiedCurve(instance, justified, false))
        return Err_Failure;
    point = findAttachedPoint(*justified, attachment, end, fromEnd);
    return Err_Success;
}
