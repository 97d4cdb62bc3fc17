// Keeps the points that place an adaptive family instance in line with the family. A membership
// cell on a point leads to the instance, and from there to the family's data for that point and to
// the instance's CSys point. The cell supplies one regen step, which gathers these facts afresh
// and then either lists its parent atoms or acts: it sets the name and compares the point's
// carrier with the constraint. Where they disagree, it posts a new carrier on the CSys plane or
// axis, keeping another host through an intersection where it can, or takes the CSys host away.
#define A_SOURCE "Elem\\Adaptive\\PointAdaptiveInstanceMembership"
#include "Adaptive/PointAdaptiveInstanceMembership.h"

#include "Adaptive/AdaptiveInstanceCSysPointRef.h"
#include "Adaptive/FlexGeomFamRef.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/PointCarriers.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

A_CLASS_DEF(PointAdaptiveInstanceMembership, PointAdaptiveInstanceMembershipBase, A_CREATE)
A_FIELDS(PointAdaptiveInstanceMembership, 0)

using Utils = PointElementReferenceUtil;
using Meetings = PointOnIntersectionBaseUtils;

namespace {

// A true result promises that the instance exists and that its family ref 0 is a
// FlexGeomInstFamRef, which getCSysId relies on for its static casts. A ref of another kind gives
// false with no warning, whereas a missing point, membership or instance is warned about.
bool isMemberOfAdaptiveInstance(const PointElement* point) {
    if (!point)
        return A_WARNED(false, "Where is the PointElement?");
    const auto* membership = PointAdaptiveInstanceMembershipBase::findInElement(point);
    if (!membership)
        return A_WARNED(false, "Where is the Membership?");
    const auto* instance = point->getDocument()->getElementAs<FamilyInstance>(membership->getMemberOfId());
    if (!instance)
        return A_WARNED(false, "Where is the FamilyInstance?");
    return asKindOf<FlexGeomInstFamRef>(instance->getFamilyRef(0));
}

bool isCSysPointElement(const ControlledConstDocAccess& doc, ElementId id) {
    const auto* membership = PointAdaptiveInstanceMembershipBase::findInElement(doc->getElementAs<PointElement>(id));
    return membership && membership->isCSysElem();
}

// Answers two questions with one search: with wantCSysHost true, whether a host is the CSys point,
// with false, whether a host is something else. If the hosts are the CSys point and a line, both
// answers are true. The CSys point itself must not be passed in; that is warned about and gives
// false.
bool pointHasAnExternalHost(const PointAdaptiveInstanceMembership& membership, bool wantCSysHost) {
    const auto* point = asKindOf<PointElement>(membership.getElement_());
    if (!point)
        return A_WARNED(false, "Where is the Point?");
    const PointElementReference* carrier = point->getPointElementReference();
    if (!carrier)
        return false;
    const ElementId csysId = membership.getCSysId();
    if (csysId == point->getId())
        return A_WARNED(false, "Why are we calling this for CSys Element?");
    if (!csysId.isValid())
        return A_WARNED(false, "How could there be no CSys Id?");
    Arr<ElementId> hosts;
    carrier->getHosts(&hosts);
    return std::any_of(hosts.begin(), hosts.end(), [&](ElementId id) { return (id == csysId) == wantCSysHost; });
}

}  // namespace

// ---- The cell ------------------------------------------------------------------------------------------------------

ElementId PointAdaptiveInstanceMembership::getCSysId() const {
    const auto* point = asKindOf<PointElement>(getElement_());
    if (!point)
        return A_WARNED(ElementId(), "Could not find PointElement");
    if (!isMemberOfAdaptiveInstance(point))
        return ElementId();
    // Both casts are unchecked and hold only because isMemberOfAdaptiveInstance has just verified
    // the instance and the kind of its family ref 0. Keep that test ahead of them.
    const auto* instance = static_cast<const FamilyInstance*>(getOtherElement_(getMemberOfId()));
    return static_cast<const FlexGeomInstFamRef*>(instance->getFamilyRef(0))->getCSysId();
}

// Searches backwards: the driving map leads from the family's point ids to refs in the document,
// so the entry whose ref equals this point is sought and its id is resolved in the family. The
// CSys point gets null early and without a warning, since findFacts calls this for it too. Null at
// the end means that no entry with data matches, which findFacts takes as no constraint.
const AdaptiveElementData* PointAdaptiveInstanceMembership::getAdaptiveElementData() const {
    const AdaptiveElementData* none = nullptr;
    const auto* point = asKindOf<PointElement>(getElement_());
    if (!point)
        return A_WARNED(none, "Where is the PointElement?");
    if (isCSysElem())
        return nullptr;
    const auto* instance = asKindOf<FamilyInstance>(getOtherElement_(getMemberOfId()));
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return A_WARNED(none, !instance ? "Could not find FamilyInstance"
                              : !type   ? "Could not find FamilySymbol"
                                        : "Could not find Family");
    if (!hasAdaptiveLoadedFamBaseCell(family))
        return A_WARNED(none, "Could not find Flex Cell");
    const auto* ref = asKindOf<const FlexGeomInstFamRef>(instance->getFamilyRef(0));
    GeomRefMap map;
    if (!ref || ref->getDrivingGeomRefMap(family, &map) != Err_Success)
        return A_WARNED(none, "Could not find FlexGeomInstFamRef");
    for (const auto& [id, geomRef] : map)
        if (geomRef.compare(GeomRef(point->getId())) == 0)
            if (const AdaptiveElementData* data = id.getAdaptiveElementData(family))
                return data;
    return nullptr;
}

bool PointAdaptiveInstanceMembership::pointHasValidExternalHost() const { return pointHasAnExternalHost(*this, false); }
bool PointAdaptiveInstanceMembership::pointHasCSysHost() const { return pointHasAnExternalHost(*this, true); }

// Offers the adaptive instance as owner, with priority 9, before asking GroupMembership. The
// returned answer comes from GroupMembership, whether or not an owner was passed.
bool PointAdaptiveInstanceMembership::isSubordinateOfGroup(PartitionMembershipOwner* owner) const {
    constexpr int kPriority = 9;
    if (owner)
        owner->assignOwnerIfHigherPriority(getMemberOfId(), kPriority, false);
    return GroupMembership::isSubordinateOfGroup(owner);
}

// The name is locked because the step writes it from the family's data whenever it executes, so a
// typed name would be overwritten.
TrueFalseMaybe PointAdaptiveInstanceMembership::isParameterModifiable_(ElementId paramId) const {
    return paramId == POINT_NAME_PARAM ? TrueFalseMaybe::False : CellInterface::isParameterModifiable_(paramId);
}

// This atom has the same type and element id as the one that
// PointAdaptiveInstanceMembershipValidateStep hands to RegenStep. Change both together, or the
// step would stand for an atom that the cell doesn't list.
void PointAdaptiveInstanceMembership::getAllAtoms(const Element* element, Arr<Atom>* atoms) const {
    if (element)
        atoms->append(Atom(AtomType::AdaptivePointMembership, element->getId()));
    else
        A_WARN("Invalid Input");
}

// ---- Hosts of a point ----------------------------------------------------------------------------------------------

namespace {

// If the point is on an intersection with `ref`, returns its other host.
bool pointHasACurveGeomRef(const PointElement* point, const GeomRef& ref, GeomRef* other, bool* otherIsFace) {
    if (!point || !other)
        return A_WARNED(false, "NULL inputs to pointHasACurveGeomRef()");
    const ControlledConstDocAccess doc(point->getDocument());
    Arr<GeomRef> hosts;
    if (const PointElementReference* carrier = point->getPointElementReference())
        carrier->getHostGeomRefs(&hosts);
    // The first suitable host wins. CSys points are passed over, because the result is to be kept
    // beside the CSys ref and must not come from the CSys itself. `other` is written only on
    // success.
    for (const GeomRef& host : hosts)
        if (!isCSysPointElement(doc, host.getElementId()) &&
            Meetings::canIntersectGeomRefs(doc, ref, host, otherIsFace)) {
            *other = host;
            return true;
        }
    return false;
}

// Whether the point is on the intersection of `ref` with something that still exists.
bool isOnIntersectionWith(const PointElement* point, const GeomRef& ref) {
    const auto* meeting = asKindOf<PointOnIntersectionBase>(point->getPointElementReference());
    const ControlledConstDocAccess doc(point->getDocument());
    Trf trf;
    // The qualified call runs PointElementReference's own getTrf even if the carrier's class
    // overrides it. If it fails, the intersection isn't accepted and the step goes on to build a
    // new carrier.
    return meeting && meeting->getDrivingRef() == ref &&
           !isCSysPointElement(doc, meeting->getOtherRef().getElementId()) &&
           meeting->PointElementReference::getTrf(&trf) == Err_Success;
}

// Accepts a carrier directly on the face, or an edge-face intersection driven by it. The axis
// version below leaves the kind of intersection open, because an axis can meet a face or another
// edge.
bool pointIsHostedByFaceRef(const PointElement* point, const GeomRef& face) {
    if (!point)
        return A_WARNED(false, "Invalid input");
    const PointElementReference* carrier = point->getPointElementReference();
    if (const auto* onFace = asKindOf<PointOnFaceData>(carrier))
        return onFace->getGeomRef() == face;
    return asKindOf<PointOnEdgeFaceIntersectionData>(carrier) && isOnIntersectionWith(point, face);
}

bool pointIsHostedByAxisRef(const PointElement* point, const GeomRef& axis) {
    if (!point)
        return A_WARNED(false, "Invalid input");
    const PointElementReference* carrier = point->getPointElementReference();
    if (const auto* onCurve = asKindOf<PointOnCurveElementData>(carrier))
        return onCurve->getGeomRef() == axis;
    return isOnIntersectionWith(point, axis);
}

// ---- The step ------------------------------------------------------------------------------------------------------

class PointAdaptiveInstanceMembershipValidateStep : public RegenStep {
public:
    explicit PointAdaptiveInstanceMembershipValidateStep(ElementId pointId)
        : RegenStep(AtomType::AdaptivePointMembership, pointId) {}

    // Runs in two modes: with a list it only reports parents, without one it does the work.
    // findFacts comes first in both, so a broken link between point, instance and family fails the
    // step before anything is changed.
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        Facts facts;
        if (const Err err = findFacts(doc, &facts))
            return err;
        return parents ? addParents(doc, facts, parents) : execute(doc, facts);
    }

private:
    // Gathered anew for each call and not kept in the step. Once findFacts succeeds, the pointers
    // are all non-null. The constraint and the name keep their defaults unless the family has
    // point data for this point, so they do for the CSys point.
    struct Facts {
        PointElement* point = nullptr;
        const PointAdaptiveInstanceMembershipBase* membership = nullptr;
        const FamilyInstance* instance = nullptr;
        const Family* family = nullptr;
        const PointElement* csys = nullptr;
        bool isCSys = false;
        AdaptivePointConstraintType::Enum constraint = AdaptivePointConstraintType::None;
        AString name;
    };

    Err findFacts(const ControlledDocAccess& doc, Facts* facts) const {
        facts->point = doc->getElementAs<PointElement>(getElementId());
        if (!facts->point)
            return A_WARNED(Err_Failure, "Could not find PointElement");
        facts->membership = PointAdaptiveInstanceMembershipBase::findInElement(facts->point);
        if (!facts->membership)
            return A_WARNED(Err_Failure, "PointAdaptiveInstanceMembershipBase not found");
        const ElementId csysId = facts->membership->getCSysId();
        facts->isCSys = csysId == getElementId();
        const AdaptiveElementData* data = facts->membership->getAdaptiveElementData();
        if (data && facts->isCSys)
            return A_WARNED(Err_Failure, "Where is the data for non CSys Element?");
        if (data) {
            const auto* pointData = asKindOf<const AdaptivePointElementData>(data);
            if (data->getAdaptiveElementType() == AdaptiveElementType::Point && !pointData)
                return A_WARNED(Err_Failure, "Where is the Point Data?");
            if (pointData) {
                facts->constraint = pointData->getConstraintType();
                facts->name = pointData->getName();
            }
        }
        facts->csys = doc->getElementAs<PointElement>(csysId);
        if (!facts->csys)
            return A_WARNED(Err_Failure, "Could not find CSys Element");
        facts->instance = doc->getElementAs<FamilyInstance>(facts->membership->getMemberOfId());
        if (!facts->instance)
            return A_WARNED(Err_Failure, "Could not find FamilyInstance");
        const FamilySymbol* type = facts->instance->getComputedSymbol();
        facts->family = type ? type->getSymbolFamily() : nullptr;
        if (!facts->family)
            return A_WARNED(Err_Failure, type ? "Could not find Family" : "Could not find FamilySymbol");
        return hasAdaptiveLoadedFamBaseCell(facts->family) ? Err_Success
                                                           : A_WARNED(Err_Failure, "Could not find Flex Cell");
    }

    // The part of the coordinate system that hosts the point.
    static Err findCSysRef(const Facts& facts, GeomRef* ref) {
        *ref = AdaptiveConstraintUtils::getCSysGeomRef(facts.csys, facts.constraint);
        // A ref that belongs to another element means that the constraint has no counterpart on
        // the CSys point, so there is nothing to host the point on.
        return ref->getElementId() == facts.csys->getId() ? Err_Success
                                                          : A_WARNED(Err_Failure, "Could not find CSys GeomRef");
    }

    // Lists the present hosts as well as the CSys part that the constraint asks for. The two can
    // differ until execute has replaced the carrier, so neither can stand in for the other.
    static Err addParents(const ControlledDocAccess& doc, const Facts& facts, Arr<Atom>* parents) {
        const ElementId pointId = facts.point->getId();
        parents->append(Atom(AtomType::TypeInUse, facts.instance->getId()));
        parents->append(Atom(AtomType::FamilyContents, facts.family->getId()));
        parents->append(facts.point->getPointAtom());
        Arr<GeomRef> hosts;
        if (const PointElementReference* carrier = facts.point->getPointElementReference())
            carrier->getHostGeomRefs(&hosts);
        for (const GeomRef& host : hosts)
            if (host.getElementId().isValid())
                Ref::addRefAtoms(host, parents, doc);
        parents->append(Atom(AtomType::AdaptivePointCarrier, pointId));
        if (facts.constraint == AdaptivePointConstraintType::None)
            return Err_Success;
        GeomRef ref;
        if (const Err err = findCSysRef(facts, &ref))
            return err;
        Ref::addRefAtoms(ref, parents, doc);
        return Err_Success;
    }

    // The order of the tests matters. The CSys point comes first, since its constraint is None too
    // and it would otherwise reach removeCSysHost, where pointHasCSysHost warns about a CSys
    // point. After that the constraint picks a plane or an axis, and a carrier that already fits
    // is left alone, so that repeated runs settle.
    Err execute(const ControlledDocAccess& doc, const Facts& facts) {
        facts.point->setPointName(facts.name);
        if (facts.isCSys)
            return keepCSysPoint(facts);
        if (facts.constraint == AdaptivePointConstraintType::None)
            return removeCSysHost(doc, facts);
        GeomRef ref;
        if (const Err err = findCSysRef(facts, &ref))
            return err;
        if (AdaptiveConstraintUtils::isPlaneConstraintType(facts.constraint))
            return pointIsHostedByFaceRef(facts.point, ref) ? keep() : putOnPlane(doc, facts, ref);
        if (AdaptiveConstraintUtils::isAxisConstraintType(facts.constraint))
            return pointIsHostedByAxisRef(facts.point, ref) ? keep() : putOnAxis(doc, facts, ref);
        return A_WARNED(Err_Failure, "Invalid constraint type");
    }

    Err keep() {
        setStepDidNothing();
        return Err_Success;
    }
    static Err replace(const Facts& facts, Owner<PointElementReference> carrier) {
        Utils::postCBToReplaceCell(facts.point, std::move(carrier));
        return Err_Success;
    }

    Err keepCSysPoint(const Facts& facts) {
        // Records the state before a carrier is posted. The step counts as having done nothing
        // only if the carrier and the axes were both in place already; a new carrier with existing
        // axes counts as work.
        const bool isCarried = asKindOf<AdaptiveInstanceCSysPointRef>(facts.point->getPointElementReference());
        if (!isCarried)
            replace(facts, Owner<PointElementReference>(new AdaptiveInstanceCSysPointRef));
        if (!facts.point->getCreateAxes())
            Utils::postCBToCreateAxes(facts.point, true);
        else if (isCarried)
            setStepDidNothing();
        return Err_Success;
    }

    static Err putOnPlane(const ControlledDocAccess& doc, const Facts& facts, const GeomRef& plane) {
        GeomRef other;
        bool isFace = false;
        // A point that also lies on a curve keeps it: the new carrier is the intersection of that
        // curve with the plane. A second face is refused, as two faces generally meet in a curve
        // and fix no point. The last argument is 1 here and 0 in putOnAxis, in each call the
        // position of the CSys ref in the pair.
        if (pointHasACurveGeomRef(facts.point, plane, &other, &isFace))
            return isFace ? A_WARNED(Err_Failure, "Can't intersect two faces")
                          : replace(facts, Owner<PointElementReference>(
                                               new PointOnEdgeFaceIntersectionData(doc, other, plane, 1)));
        PointOnFaceRef face;
        // Without another host, the point goes onto the plane through a pick on the CSys. Its
        // present position is passed along, and setDataXYZ must accept it before a carrier is
        // made.
        const Owner<Pick> pick = AdaptiveConstraintUtils::getCSysFacePick(facts.csys, facts.constraint);
        if (!pick || face.setDataXYZ(doc, *pick, facts.point->getPosition()) != Err_Success)
            return A_WARNED(Err_Failure, "Invalid data to create new Cell");
        return replace(facts, Owner<PointElementReference>(new PointOnFaceData(face)));
    }

    static Err putOnAxis(const ControlledDocAccess& doc, const Facts& facts, const GeomRef& axis) {
        GeomRef other;
        bool isFace = false;
        if (pointHasACurveGeomRef(facts.point, axis, &other, &isFace)) {
            Owner<PointElementReference> meeting;
            if (isFace)
                meeting.reset(new PointOnEdgeFaceIntersectionData(doc, axis, other, 0));
            else
                meeting.reset(new PointOnEdgeEdgeIntersectionData(doc, axis, other, 0));
            return replace(facts, std::move(meeting));
        }
        Owner<GCurve> curve;
        bool isPoint = false;
        if (Utils::getGCurveFromGeomRef(doc, axis, &curve, &isPoint) != Err_Success || isPoint)
            return A_WARNED(Err_Failure, "Not a valid Axis Ref");
        XYZ foot;
        double param = 0.0;
        // The carrier is built from the curve parameter of the projected position; `foot` is
        // filled by the call but not needed afterwards.
        if (curve->projectPoint(facts.point->getPosition(), &foot, &param) != Err_Success)
            return Err_Failure;
        return replace(facts, Owner<PointElementReference>(new PointOnCurveElementData(doc, axis, param)));
    }

    // The family no longer constrains the point. Its other host, if any, is kept.
    Err removeCSysHost(const ControlledDocAccess& doc, const Facts& facts) {
        if (!facts.membership->pointHasCSysHost())
            return keep();
        const auto* meeting = asKindOf<PointOnIntersectionBase>(facts.point->getPointElementReference());
        // An intersection has a second host, which carries the point alone from now on, starting
        // from its present position. If that host is a CSys point as well, or the carrier isn't an
        // intersection, an empty Owner is posted instead of a carrier.
        const bool hasOther = meeting && !isCSysPointElement(doc, meeting->getOtherRef().getElementId());
        return replace(facts, hasOther
                                  ? Utils::createNewHostCell(doc, meeting->getOtherRef(), facts.point->getPosition())
                                  : Owner<PointElementReference>());
    }
};

}  // namespace

void PointAdaptiveInstanceMembership::getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const {
    steps->append(new PointAdaptiveInstanceMembershipValidateStep(element->getId()));
}
