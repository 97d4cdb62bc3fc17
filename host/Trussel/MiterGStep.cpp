/*
 * Mitres two joined members by giving each a step that cuts its end at the mitre plane. make adds
 * the two steps as mirror images, each with its own end and the partner's id and end, so that find
 * and undo can start from either member. On regeneration a step derives the plane from both centre
 * curves and the corners that DLLAccess_Trussel computes, then closes the member's solids there.
 */
#include "Trussel/MiterGStep.h"

#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Wallix/HostSolids.h"

A_CLASS_DEF(MiterGStep, PairBaseGStep, A_CREATE)
A_FIELDS(MiterGStep, 1, A_F(m_end), A_F(m_otherEnd))

namespace {

// A member without a curve driver leaves the list empty and counts as not joined. touchJoint
// relies on this: it uses the driver unchecked, after make or undo has found the end joined.
bool areJoined(const Element& member, int end, const EndInfo& other) {
    Arr<EndInfo> joint;
    if (const CurveDriver* driver = member.getCurveDriver())
        driver->getElemsAtControlJoin(end, &joint);
    return joint.contains(other);
}

bool isOfConcrete(const Element& member) {
    const auto* type = member.getDocument()->getElementAs<ElementType>(member.getTypeId());
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    return family && family->getStructMaterialType() == StructuralMaterialType::Concrete;
}

// The leading member determines the ends of all others at the joint.
void touchJoint(const Element& member, int end) {
    Arr<EndInfo> joint;
    member.getCurveDriver()->getElemsAtControlJoin(end, &joint);
    for (const EndInfo& info : joint)
        if (Element* element = member.getDocument()->getElement(info.getElementId()))
            element->markAtomTouched(AtomType::CurveControl, info.getEnd());
}

// Tangents run from end 0 to end 1, so the one at end 0 points into the member and has to be
// negated.
bool findOutward(const Element& member, int end, XYZ* outward, XYZ* tip = nullptr) {
    Owner<GCurve> middle;
    if (member.getCurveDriver()->getCenterCurve(&member, middle, VCurveShiftDir::None, HCurveShiftDir::None) || !middle)
        return false;
    *outward = end == 0 ? -middle->getTangent(0) : middle->getTangent(1);
    if (tip)
        *tip = middle->getEnd(end);
    return vecUnit(outward) == Err_Success;
}

bool findMiterPlane(const Element& member, int end, const Element& other, int otherEnd, Plane* plane) {
    Arr<XYZ> corners;
    XYZ outward, others, tip;
    if (!findOutward(member, end, &outward, &tip) || !findOutward(other, otherEnd, &others))
        return false;
    // Opposite directions mean that the members continue each other in a straight line; they get a
    // square cut at the tip.
    if (vecsAreParallel(outward, others) == -1) {
        *plane = Plane(outward, tip);
        return true;
    }
    if (DLLAccess_Trussel::getInstance().computeMiter(&member, end, &other, otherEnd, &corners))
        return false;
    // The normal lies in the plane of the two members, at right angles to the line through the
    // corners. With outward (1, 0, 0), others (0, 1, 0) and corners (-1, -1, 0) and (1, 1, 0) it
    // becomes (-2, 2, 0) before scaling. Its product with outward is negative, so it is reversed
    // to point out of the member.
    XYZ normal = vecCross(vecCross(outward, others), corners[1] - corners[0]);
    if (vecUnit(&normal))
        return false;
    *plane = Plane(vecDot(normal, outward) < 0 ? -normal : normal, corners[0]);
    return true;
}

// The outermost faces with a normal along the member.
Arr<Face*> findEndFaces(Geometry* solid, const XYZ& outward) {
    Arr<Face*> faces;
    double furthest = -1e30;
    for (int i = 0; i < solid->getNumFaces(); ++i) {
        Face* face = solid->getFace(i);
        XYZ centre, normal;
        if (!face->isPlanar() || face->evaluateAtCenterOfEnvelope(&centre, &normal) ||
            vecsAreParallel(normal, outward) != 1)
            continue;
        const double reach = vecDot(centre, outward);
        // Reaches of 5, 10 and 10 leave the last two faces: the first 10 clears the list, the
        // second is within the tolerance and joins it.
        if (reach > furthest + kVecTolerance)
            faces.clear();
        if (reach < furthest - kVecTolerance)
            continue;
        furthest = std::max(furthest, reach);
        faces.push_back(face);
    }
    return faces;
}

}  // namespace

const MiterGStep* MiterGStep::find(const Element* member, int end) {
    if (member && member->hasGeomSteps())
        for (const GeomStep* step : member->getGeomSteps().getGList(GStepType::Join))
            if (const auto* miter = asKindOf<MiterGStep>(step);
                miter && miter->m_end == end && areJoined(*member, end, {miter->getWithId(), miter->m_otherEnd}))
                return miter;
    return nullptr;
}

Err MiterGStep::make(Element* member, int end, Element* other, int otherEnd) {
    const EarlierCalls::Whole call(member ? member->getDocument() : nullptr);  // they may have just been joined
    if (!member || !other || member == other || !areJoined(*member, end, {other->getId(), otherEnd}))
        return Err_InvalidInput;
    // Tested before undo, so that a refused pair keeps its earlier mitres. A single concrete
    // member doesn't prevent a mitre.
    if (isOfConcrete(*member) && isOfConcrete(*other))
        return Err_NotApplicable;
    undo(member, end);
    undo(other, otherEnd);
    for (Element* each : {member, other}) {
        const bool isFirst = each == member;
        CopyGeomToInstGStep::addCopyGeomToInstGStep(each);
        if (const Err err =
                addPairStep(each, Owner<PairBaseGStep>(new MiterGStep(each, isFirst ? end : otherEnd,
                                                                      isFirst ? other->getId() : member->getId(),
                                                                      isFirst ? otherEnd : end))))
            return err;
    }
    touchJoint(*member, end);
    return Err_Success;
}

void MiterGStep::undo(Element* member, int end) {
    const MiterGStep* step = find(member, end);
    if (!step)
        return;
    Element* other = member->getDocument()->getElement(step->getWithId());
    const auto removeFrom = [](Element* element, const MiterGStep* own) {
        if (!own)
            return;
        removeCopyStepFromInst(element, own->getId());
        removePairStep(element, own);
    };
    // Looked up before any removal, as it needs m_otherEnd from the member's step. If the partner
    // no longer exists, find returns null and only the member's step is removed.
    const MiterGStep* others = find(other, step->m_otherEnd);
    touchJoint(*member, end);
    removeFrom(other, others);
    removeFrom(member, step);
}

void MiterGStep::getParents(Arr<Atom>* parents) const {
    for (const ElementId id : {getElement()->getId(), getWithId()})
        for (const int type : {AtomType::InsertionCurve, AtomType::TypeInUse})
            parents->push_back(Atom(type, id));
    // touchJoint marks this same atom, which ties the step to changes at its joint.
    parents->push_back(Atom(AtomType::CurveControl, getElement()->getId(), m_end));
}

// If the member can't be mitred, it keeps its square end.
Err MiterGStep::regen(Element* member) {
    Plane plane;
    XYZ outward;
    const Element* other = getOtherElement(getWithId());
    // find returns the first step for this end whose members are still joined; a step that isn't
    // the one found leaves the solids alone.
    if (!member->getGRep() || !other || find(member, m_end) != this ||
        !findMiterPlane(*member, m_end, *other, m_otherEnd, &plane) || !findOutward(*member, m_end, &outward))
        return Err_Success;
    for (Geometry* solid : findSolids(member)) {
        // The solid is cut in place. This copy brings back the square end if no end face is found,
        // sewing fails or no faces remain.
        Owner<Geometry> square(new Geometry(*solid));
        solid->setGenerator(this);
        Arr<Face*> newFaces;
        const Arr<Face*> ends = findEndFaces(solid, outward);
        if (ends.empty() || SewShell(solid, plane, ends, &newFaces) || !solid->hasFaces())
            solid->acquireGeometry(std::move(square));
    }
    return Err_Success;
}
