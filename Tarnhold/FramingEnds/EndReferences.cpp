// Decides whether an end of a framing member may be cut off at a picked face or line, and follows
// such references from member to member. canSetEndRef answers for the end as a whole, while
// isEndReferencePickValid repeats the joint tests for the picked element and then tests its
// geometry; both rely on getNeighbors and mayBeCutOff. isEndReferenceOf reads the picks stored in
// the curve drivers. The functions at the end report failures by posting a message to the member's
// document.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "FramingEnds/EndReferences.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FramingWarnings.h"
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Placement/SnapReferences.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/FindPickInGRep.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <deque>

namespace {

// Other members at the end that aren't structural references.
Arr<EndInfo> getNeighbors(const FamilyInstance& inst, int end) {
    // The joint can list the member itself. Its own entries are dropped, so an empty result means
    // that nothing else is joined there.
    Arr<EndInfo> joint, others;
    FamInstUtil::getLogicalEndJoins(&inst, end, &joint, false);
    for (const EndInfo& info : joint)
        if (info.getElementId() != inst.getId())
            others.append(info);
    return others;
}

// The leading member at a joint isn't cut off there.
bool mayBeCutOff(const FamilyInstance& inst, const FamInstCurveDriver& driver, int end) {
    // Attachment to a wall is enough by itself: there, even the leading member may be cut off.
    return driver.isAttachedToWall(&inst, end, nullptr) ||
           !DLLAccess_Trussel::getInstance().isPrimaryAtEnd(&inst, end, true);
}

}  // namespace

// ---- Valid references ----------------------------------------------------------------------------------------------

bool FamInstCurveDriver::canSetEndRef(const FamilyInstance* inst, int end) {
    if (!inst || !isEnd(end) || inst->getCategoryId() != OST_StructuralFraming)
        return false;
    // A missing symbol or family gives a warning, whereas the ordinary refusals before and after
    // are silent.
    const FamilySymbol* type = inst->getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return A_WARNED(false, type ? "Could not get family." : "Could not get family symbol.");
    const FamInstCurveDriver* driver = inst->getFamInstCurveDriver();
    // The driver is tested before its curve is read. Concrete members and members that don't
    // follow a straight line are refused.
    if (family->getStructMaterialType() == StructuralMaterialType::Concrete || !driver ||
        !asKindOf<const GLine>(driver->getCurve()))
        return false;
    // A carrier or a neighbour will do, so the neighbours are collected only if there is no
    // carrier.
    const bool isJoined = driver->hasCarrier(end) || !getNeighbors(*inst, end).empty();
    return isJoined && mayBeCutOff(*inst, *driver, end);
}

namespace {

// The member can't end at a face that it runs along.
bool cutsMember(const GNode* node, const Trf& place, const GCurve& curve) {
    // For a line only the display code counts; its direction isn't compared with the member.
    if (asKindOf<const GLine>(node))
        return node->getDisplayCode() == 0;
    const auto* face = asKindOf<const Face>(node);
    const auto* surface = face ? asKindOf<const Plane>(face->getSurface()) : nullptr;
    // Unlike a line, a planar face with a non-zero display code is still accepted if it carries
    // the Reference flag.
    if (!surface || (node->getDisplayCode() != 0 && !node->hasFlag(NodeFlag::Reference)))
        return false;
    // transform changes the plane in place and returns true on failure, hence the copy of the
    // face's surface.
    Plane plane = *surface;
    if (plane.transform(place))
        return false;
    // If all three points are equally far from the plane, the curve runs along it: distances 2, 2,
    // 2 are refused and 0, 3, 6 accepted. The middle point is needed for curves whose ends are
    // equally far, such as 0, 1, 0.
    const double start = plane.signedDistance(curve.getPoint(0));
    return std::abs(start - plane.signedDistance(curve.getPoint(0.5))) > kVecTolerance ||
           std::abs(start - plane.signedDistance(curve.getPoint(1))) > kVecTolerance;
}

}  // namespace

bool FamInstCurveDriver::isEndReferencePickValid(const FamilyInstance* inst, const Pick& pick, int end) {
    const FamInstCurveDriver* driver = inst ? inst->getFamInstCurveDriver() : nullptr;
    const GCurve* curve = driver ? driver->getInsertionCurve() : nullptr;
    if (!curve)
        return A_WARNED(false, driver ? "Could not get insertion curve." : "Bad arguments");
    const ADocument* doc = inst->getDocument();
    const ElementId id = pick.isNull() ? ElementId() : pick.getElemId();
    const Element* element = doc->getElement(id);
    if (!element)
        return A_WARNED(false, "Invalid pick");
    // If `end` isn't an end of the member, the joint tests are skipped and the geometry alone
    // decides.
    if (isEnd(end)) {
        const Arr<EndInfo> neighbors = getNeighbors(*inst, end);
        // Here it isn't enough that something is joined to the end, as in canSetEndRef: it must be
        // the picked element.
        const bool isJoined =
            driver->isCarriedBy(id, end) || std::any_of(neighbors.begin(), neighbors.end(),
                                                        [&](const EndInfo& info) { return info.getElementId() == id; });
        if (!isJoined || !mayBeCutOff(*inst, *driver, end))
            return false;
    }
    GeomRef ref;
    // cutsMember takes `place` by reference, so it sees what getGNodeFromPick wrote, in whatever
    // order the arguments are evaluated. `ref` is filled before that, by the left side of the &&.
    Trf place;
    return element->convertPickToGeomRef(pick, &ref) &&
           cutsMember(getGNodeFromPick(doc, pick, ref, ElementId(), &place), place, *curve);
}

// Searches breadth-first from `other` along the end references. If A refers to B and B to `inst`,
// the answer for A is true, but false with `directOnly`.
bool FamInstCurveDriver::isEndReferenceOf(const FamilyInstance* inst, ElementId other, bool directOnly) {
    if (!inst || !other.isValid())
        return A_WARNED(false, "Invalid arguments");
    std::deque<ElementId> waiting{other};
    kvo::Set<ElementId> seen;
    while (!waiting.empty()) {
        const ElementId id = waiting.front();
        waiting.pop_front();
        // Without this record, two members that refer to each other would keep the loop running
        // forever.
        seen.insert(id);
        const auto* member = inst->getDocument()->getElementAs<FamilyInstance>(id);
        const FamInstCurveDriver* driver = member ? member->getFamInstCurveDriver() : nullptr;
        // An element without a framing driver has no references to follow, so the chain ends
        // there.
        for (int end = 0; driver && end < 2; ++end) {
            const Pick* pick = driver->getEndRef(end);
            const ElementId next = pick->isNull() ? ElementId() : pick->getElemId();
            if (next == inst->getId())
                return true;
            if (next.isValid() && !seen.contains(next))
                waiting.push_back(next);
        }
        // The first round has looked at both ends of `other`, which is all that a direct reference
        // needs.
        if (directOnly)
            break;
    }
    return false;
}

// The ends of beams are picked by their snap points.
bool FamInstCurveDriver::isEndPick(const Element* element, const Pick& pick, int* end) const {
    const auto* inst = asKindOf<const FamilyInstance>(element);
    if (!inst || inst->getStructType() != StructuralType::Beam)
        return StructCurveDriverBase::isEndPick(element, pick, end);
    // The sub-tag of the pick serves as the number of the end. `end` may be null; otherwise it
    // gets -1 if no end was picked.
    const bool isPicked = isEnd(pick.getSubTag()) && isStruct3DSnappingPick(inst, pick);
    if (end)
        *end = isPicked ? pick.getSubTag() : -1;
    return isPicked;
}

// ---- Failures ------------------------------------------------------------------------------------------------------

Err postEndReferenceError(const FamilyInstance* inst, ElementId referenced, int end, bool asWarning) {
    // Bad arguments only give a warning and Err_Failure; no message reaches the document.
    if (!inst || !isEnd(end) || !referenced.isValid())
        return A_WARNED(Err_Failure, "Invalid arguments.");
    Owner<FailureMessage> message(
        new FailureMessage(asWarning ? JoinElementsFailures::CannotKeepReferenceOfJoinedElementWarning
                                     : JoinElementsFailures::CannotKeepReferenceOfJoinedElement));
    message->setFailingElements({inst->getId(), referenced});
    if (!asWarning)
        message->addResolution(FailureResolutionType::Detach, new RemoveEndReference(inst->getId(), end));
    // The message is moved into the document here and must not be used afterwards.
    inst->getDocument()->postError(std::move(message));
    return Err_Success;
}

void FamInstCurveDriver::postStructInvalidPlaneError(const FamilyInstance* inst) const {
    A_ASSERT(inst->getCurveDriver() == this);
    const FamilySymbol* type = inst->getComputedSymbol();
    // Without a symbol both names stay empty and the text is just " : ", but the error is still
    // posted.
    AString name;
    if (type)
        type->getName(&name);
    Owner<FailureMessage> message(new FailureMessage(TrussFailures::InvalidWorkplaneForStructuralFraming));
    message->setMessageString((type ? type->getFamilyName() : AString()) + " : " + name);
    message->setFailingElement(inst->getId());
    inst->getDocument()->postError(std::move(message));
}
