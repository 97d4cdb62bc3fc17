// The rules that the join code queries for framing: which elements it joins, when an end must be unjoined, and what
// depends on a member.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Wallix/VWall.h"

#include <algorithm>

// ---- Leaning columns -----------------------------------------------------------------------------------------------

void FamInstCurveDriver::getCurveJoinedColumns(const FamilyInstance* inst, int end, Arr<ElementId>* ids,
                                               Arr<int>* ends) const {
    // Nothing is cleared here: columns are appended to what the lists already hold. A null
    // argument or a member that isn't a beam leaves both lists as they were, so
    // hasCurveJoinedColumns gives false for braces and columns.
    if (!inst || !ids || inst->getStructType() != StructuralType::Beam)
        return;
    Arr<EndInfo> joined;
    getElemsAtControlJoin(end, &joined);
    for (const EndInfo& info : joined) {
        const auto* other = inst->getDocument()->getElementAs<FamilyInstance>(info.getElementId());
        if (!other || !other->isCurveDrivenColumn())
            continue;
        ids->append(info.getElementId());
        // The entry at an index of ends belongs to the entry at the same index of ids.
        // addStepsAfterColumnMove relies on that pairing. A caller that needs just the ids passes
        // null.
        if (ends)
            ends->append(info.getEnd());
    }
}

bool FamInstCurveDriver::hasCurveJoinedColumns(const FamilyInstance* inst, int end) const {
    Arr<ElementId> ids;
    getCurveJoinedColumns(inst, end, &ids, nullptr);
    return !ids.empty();
}

bool FamInstCurveDriver::hasStructEndJoin(const FamilyInstance* inst, int end) const {
    // The range check comes first, so an index that isn't an end gives false before it reaches the
    // carrier and join queries. A leaning column counts as a join even where the end has no
    // carrier.
    return isEnd(end) && (hasCarrier(end) || hasCurveJoinedColumns(inst, end));
}

bool FamInstCurveDriver::isPrimaryBeamInColumnJoin(const FamilyInstance* inst, int end) const {
    return inst && DLLAccess_Trussel::getInstance().isPrimaryAtEnd(inst, end, true) && hasCurveJoinedColumns(inst, end);
}

bool FamInstCurveDriver::isAttachedToVerticalColumn(const FamilyInstance* inst, int end) const {
    // Vertical columns are looked up among the carriers of the end, while leaning ones are found
    // through the control join. That is why a column driven by a curve is passed over here.
    for (const ElementId id : getCarriers(end)) {
        const auto* other = inst->getDocument()->getElementAs<FamilyInstance>(id);
        if (other && other->getStructType() == StructuralType::Column && !other->isCurveDrivenColumn())
            return true;
    }
    return false;
}

// ---- Mitres --------------------------------------------------------------------------------------------------------

Err FamInstCurveDriver::checkMiterAtJoin(const FamilyInstance* inst, int end, bool* isMiter, XYZ points[2],
                                         bool* involved) {
    // After this return, or the one for a joint member that isn't a family instance, *isMiter and
    // *involved haven't been written. A caller must look at the error before it reads them.
    if (!inst || !inst->getFamInstCurveDriver() || !isEnd(end))
        return A_WARNED(Err_InvalidInput, "Bad arguments");
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    const ADocument* doc = inst->getDocument();
    Arr<EndInfo> joint, mitred;
    FamInstUtil::getLogicalEndJoins(inst, end, &joint, true);
    for (const EndInfo& info : joint) {
        const auto* member = doc->getElementAs<FamilyInstance>(info.getElementId());
        if (!member)
            return A_WARNED(Err_Failure, "Family instance expected.");
        // A member joined by its side has no end to cut at the joint, so it can't be one half of a
        // mitre.
        if (!info.isSide() && structure.isMiterCandidate(member, info.getEnd(), true))
            mitred.append(info);
    }
    *isMiter = false;
    if (involved)
        *involved = false;
    // A mitre needs exactly two candidates. With one or three the call succeeds with *isMiter
    // false and leaves points untouched.
    if (mitred.size() != 2)
        return Err_Success;
    Arr<XYZ> found;
    // An error from computeMiter, or fewer than two points, means that there is no mitre. It isn't
    // passed on as an error.
    if (structure.computeMiter(doc->getElement(mitred[0].getElementId()), mitred[0].getEnd(),
                               doc->getElement(mitred[1].getElementId()), mitred[1].getEnd(), &found) ||
        found.size() < 2)
        return Err_Success;
    *isMiter = true;
    points[0] = found[0];
    points[1] = found[1];
    // The pair is chosen from the whole joint, so it can consist of two other members. The caller
    // learns through involved whether its own member is one of them.
    if (involved)
        *involved = mitred[0].getElementId() == inst->getId() || mitred[1].getElementId() == inst->getId();
    return Err_Success;
}

// ---- Elements that framing joins -----------------------------------------------------------------------------------

int StructCurveDriverBase::getAutoJoinPriority(const Element* element, const Element* other) const {
    // The base rule covers structural columns alone and returns -1 for other elements. The
    // override takes -1 as "no answer" and goes on to its own rules, so a new negative result here
    // would need a matching change there.
    if (!other || !asKindOf<const FamilyInstance>(element) || element->getCategoryId() != OST_StructuralColumns)
        return -1;
    if (other->getCategoryId() == OST_StructuralColumns)
        return 1;
    if (other->getCategoryId() == OST_StructuralFraming)
        return 2;
    const auto* wall = asKindOf<const VWall>(other);
    return wall && wall->isStructural_(false) ? 3 : -1;
}

int FamInstCurveDriver::getAutoJoinPriority(const Element* element, const Element* other) const {
    // The base result wins when there is one. For a beam next to a column the base gives -1,
    // because the beam isn't in the column category, and the family instance rule below then gives
    // 2. A column next to a family instance of some other category also ends up with 2.
    if (const int priority = StructCurveDriverBase::getAutoJoinPriority(element, other); priority != -1)
        return priority;
    if (!asKindOf<const FamilyInstance>(element) || !other)
        return -1;
    if (asKindOf<const FamilyInstance>(other))
        return 2;
    const auto* wall = asKindOf<const VWall>(other);
    return wall && wall->isStructural_(true) ? 3 : -1;
}

bool FamInstCurveDriver::noJoinAtEnd(int end) const {
    // The debug mode hides the stored flag without clearing it, so the flag counts again once the
    // mode is off. The range check guards the array access.
    return isEnd(end) && !DebugModes::DisallowJoinForStructuralFramingEndDisabled && m_noJoinAtEnd[end];
}

Err FamInstCurveDriver::setNoJoinAtEnd(FamilyInstance* inst, int end, bool noJoin) {
    if (DebugModes::DisallowJoinForStructuralFramingEndDisabled)
        return Err_Success;
    if (!inst || !isEnd(end))
        return Err_InvalidInput;
    // An unchanged value returns before anything is detached or touched, so repeating a call
    // doesn't cause regeneration.
    if (m_noJoinAtEnd[end] == noJoin)
        return Err_Success;
    // Only this end; the other one keeps its joins.
    if (const Err err = detachFromJoinedElems(inst, end, true, false))
        return err;
    // The end has been detached by now. If that failed, the method has already returned with the
    // old flag in place. preTouch must come before the write to the member, as it does for the
    // other direct writes in this file.
    inst->preTouch();
    m_noJoinAtEnd[end] = noJoin;
    inst->markAtomTouched(AtomType::CurveEnd, end);
    return Err_Success;
}

bool FamInstCurveDriver::shouldPreferMidJoinImpl(const Element* element) const {
    const auto* inst = asKindOf<const FamilyInstance>(element);
    return inst && (inst->getStructType() == StructuralType::Beam || inst->getStructType() == StructuralType::Brace);
}

bool FamInstCurveDriver::shouldPreferSilentUnjoinImpl(const Element* element, int end) const {
    const auto* inst = asKindOf<const FamilyInstance>(element);
    if (!inst)
        return false;
    // Locked beams of a joist system and truss members prefer the silent way whatever their joins
    // are. Other members do so where the end has a carrier and is joined as well.
    if ((inst->isJoistSystemBeam() && inst->isLocked()) || inst->isTrussMember())
        return true;
    return hasCarrier(end) && isJoinedAtEnd(end);
}

// A beam is unjoined from elements that never exist at the same time, from beams above or below it, and from
// non-bearing walls.
bool FamInstCurveDriver::shouldUnjoinEndInAutojoinImpl(const Element* element, int end, const Element* other,
                                                       kvo::Set<ElementId>* processed, Arr<Element*>* toUnjoin,
                                                       Arr<int>* theirEnds) const {
    const auto* beam = asKindOf<const FamilyInstance>(element);
    if (!beam || beam->getStructType() != StructuralType::Beam)
        return StructCurveDriverBase::shouldUnjoinEndInAutojoinImpl(element, end, other, processed, toUnjoin,
                                                                    theirEnds);
    Arr<EndInfo> joined;
    getElemsAtControlJoin(end, &joined);
    ADocument* doc = beam->getDocument();
    bool mustLeave = false;
    // The loop doesn't stop at the first match, because toUnjoin has to receive every element that
    // must go. If both lists are given, theirEnds runs parallel to toUnjoin.
    for (const EndInfo& info : joined) {
        Element* member = doc->getElement(info.getElementId());
        if (!member || member == beam)
            continue;
        const auto* inst = asKindOf<const FamilyInstance>(member);
        const auto* wall = asKindOf<const VWall>(member);
        // The height test applies to beams at a real end. For an index that isn't an end it is
        // skipped, and a neighbour can then be rejected just for not coexisting or for being a
        // non-bearing wall.
        const bool isElsewhere = inst && inst->getStructType() == StructuralType::Beam && isEnd(end) &&
                                 !FamInstUtil::doesEndZSpanIntersectBBox(beam, end, member, kJoinReach, nullptr);
        if (!elemsCoexist(beam, member) || isElsewhere) {
            mustLeave = true;
            if (toUnjoin)
                toUnjoin->append(member);
            if (theirEnds)
                theirEnds->append(info.getEnd());
        } else if (wall && !wall->isStructural_(false)) {
            // The wall makes the result true but isn't added to toUnjoin, so a caller can get true
            // together with an empty list.
            mustLeave = true;
        }
    }
    if (processed)
        processed->insert(beam->getId());
    return mustLeave;
}

bool FamInstCurveDriver::forceEndJoinInWorksetsImpl(const ControlledConstDocAccess& doc,
                                                    const Arr<ElementId>& ids) const {
    return std::any_of(ids.begin(), ids.end(), [&](ElementId id) {
        const Element* element = doc->getElement(id);
        return element && element->getCategoryId() == OST_StructuralColumns;
    });
}

// Whether the end is joined to the side of another member without being on its line.
static bool isBesideLineOfCarrier(const ADocument* doc, const CurveDriver& driver, int end) {
    ElementId carrierId;
    if (!driver.getCurve() || !driver.isEndAtSideJoin(end, &carrierId))
        return false;
    const Element* carrier = doc->getElement(carrierId);
    const GCurve* line = carrier && carrier->getCurveDriver() ? carrier->getCurveDriver()->getCurve() : nullptr;
    double distance = 0.0;
    // closestPoint returns an error code, so the negation means success. A failed projection, a
    // missing curve or a carrier without a line all count as not being beside the line.
    return line && !line->closestPoint(driver.getCurve()->getEnd(end), nullptr, nullptr, false, &distance) &&
           distance > kVecTolerance;
}

void FamInstCurveDriver::updateAfterJoinChange(Element* element, int end) {
    if (isEnd(end))
        element->markAtomTouched(AtomType::Param,
                                 end == 0 ? INSTANCE_STRUCT_SETBACK0_PARAM : INSTANCE_STRUCT_SETBACK1_PARAM);
    if (auto* inst = asKindOf<FamilyInstance>(element);
        isEnd(end) && StructJoinCleanup::shouldHaveJoinGeometryCleaned(inst)) {
        // Elements that never coexist are unjoined first, so that the clean-up steps are updated
        // for the joins that remain.
        unjoinElementsThatNeverCoexist(inst);
        StructJoinCleanup::updateCleanupGStepsAtEnd(inst, end, false);
    }
    StructCurveDriverBase::updateAfterJoinChange(element, end);
    // The test runs after the base update, so it sees the joins as that update leaves them.
    if (isEnd(end) && isBesideLineOfCarrier(element->getDocument(), *this, end)) {
        // In a change that moves the member itself, no step makes it follow a leaning column, so move the end here.
        auto* inst = asKindOf<FamilyInstance>(element);
        ElementId carrierId;
        isEndAtSideJoin(end, &carrierId);
        const auto* column = element->getDocument()->getElementAs<FamilyInstance>(carrierId);
        XYZ move;
        if (inst && inst->getStructType() == StructuralType::Beam && column && column->isCurveDrivenColumn() &&
            !getEndMoveBasedOnJoin(inst, end, false, &move, carrierId, true))
            setCurveEnd(inst, end, getCurve()->getEnd(end) + move, false);
        // A member joined from within half a width is moved onto the line. It doesn't count as redrawn: a joist keeps
        // the height of its girder even if the girder is mirrored first.
        element->markAtomTouched(AtomType::Curve);
        for (const int each : {0, 1})
            element->markAtomTouched(AtomType::CurveEnd, each);
    }
}

void FamInstCurveDriver::getStructJoinChildren(const ADocument* doc, const FamilyInstance* inst,
                                               Arr<EndInfo>& children) {
    if (!A_ASSERT(doc && inst))
        return;
    // The dependency list just narrows the search. A child counts if one of its reference slots
    // really holds this member.
    for (const ElementId id :
         ElemDepFunctions::updateAndGetElementDependencies(doc).getPartialChildren(inst->getId())) {
        const auto* child = doc->getElementAs<FamilyInstance>(id);
        // The lowest bit of the slot is the end: slots 0 and 2 belong to end 0, slots 1 and 3 to
        // end 1. A child that refers to this member in slots 0 and 3 is appended twice, once for
        // each end.
        for (int slot = 0; child && child->getCategoryId() == OST_StructuralFraming && slot < 4; ++slot)
            if (child->getStructRef(slot) == inst->getId())
                children.append(EndInfo(id, slot & 1));
    }
}

// ---- Deleted references --------------------------------------------------------------------------------------------

bool FamInstCurveDriver::updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) {
    auto* inst = asKindOf<FamilyInstance>(element);
    if (!A_ASSERT(inst && inst->getCurveDriver() == this))
        return false;
    // The validity check keeps empty references from being treated as deleted, so slots that were
    // never set cause no changes.
    const auto isGone = [&](ElementId id) { return id.isValid() && isDeleted(id); };
    const bool isBrace = inst->getStructType() == StructuralType::Brace;
    for (int end = 0; end < 2; ++end) {
        for (const int slot : getCarrierSlots(end))
            if (isGone(m_structRefs[slot])) {
                setStructRef(inst, ElementId(), slot);
                // Clearing the slot isn't enough: the end and its control must be regenerated
                // without the lost carrier. A brace also keeps a record of how its end is
                // attached, which is out of date now.
                inst->markAtomTouched(AtomType::CurveEnd, end);
                inst->markAtomTouched(AtomType::CurveControl, end);
                if (isBrace)
                    inst->markAtomTouched(AtomType::StructEndAttachmentType, end);
            }
        // The end reference depends on its picked elements and on its type together. Losing a
        // single one of them removes the reference as a whole.
        const Arr<ElementId>& picked = m_endRefPicks[end].getElementIds();
        if (std::any_of(picked.begin(), picked.end(), isGone) || isGone(m_endRefTypeId[end]))
            removeEndRef(end);
        // Losing the view doesn't invalidate the picks, so just the view id is cleared.
        if (isGone(m_endRefPicks[end].getOwnerDBViewId())) {
            inst->preTouch();
            m_endRefPicks[end].setOwnerDBViewId(ElementId());
        }
        Arr<EndInfo> joined;
        getElemsAtControlJoin(end, &joined);
        // Deleted neighbours are not taken out of the join here. The end is merely marked, so that
        // it is regenerated without them.
        if (std::any_of(joined.begin(), joined.end(),
                        [&](const EndInfo& info) { return isGone(info.getElementId()); })) {
            inst->markAtomTouched(AtomType::CurveEnd, end);
            if (isBrace)
                inst->markAtomTouched(AtomType::StructEndAttachmentType, end);
        }
    }
    if (isGone(m_refLevelId)) {
        inst->preTouch();
        m_refLevelId = ElementId();
        inst->markAtomTouched(AtomType::Param, INSTANCE_REFERENCE_LEVEL_PARAM);
    }
    return StructCurveDriverBase::updateForDeletion(element, args, isDeleted, doc);
}
