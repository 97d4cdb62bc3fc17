// Decides for each joint whether concrete steps or legacy steps clean it up, and keeps the steps
// of the members in line with that. The functions called by the join code first gather the members
// of a joint, either from the joined curves or from the elements that meet on a column. They pass
// them to classifyJoinCleanup and then apply the concrete clean-up, or convert the members back
// and hand over to the legacy code. Automatic joins take two passes: one records a request for an
// element, the other finds its joints again and cleans them up. The steps themselves are added,
// removed and ordered per end at the bottom.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/ConcreteJoins.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/TessEpsCntrl.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndAutoJoins.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "JoinCleanup/ConcreteJoinOrder.h"
#include "JoinCleanup/ConcreteJoinShapes.h"
#include "JoinCleanup/JoinCuts.h"
#include "JoinCleanup/JoinRecords.h"
#include "JoinCleanup/JoinsOnColumns.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/GeomPos.h"
#include "TovelDB/Regeneration/GeomStepList.h"

#include <algorithm>

// ---- Members of a joint --------------------------------------------------------------------------------------------

Err getElemsAtJoinOfEnd(const Element* element, int& end, const EndInfo& other, CDJoinInfo* join, int* ownIndex) {
    const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
    if (!driver || !join)
        return Err_InvalidInput;
    if (!isSide(end)) {
        if (driver->getControlJoinInfo(end, join))
            return Err_Failure;
    } else {
        // Without another element, the number of the side join is taken from `end` itself.
        int index = end - LeftSide;
        if (other.getElementId().isValid() && !isJoinedAsWhole(other)) {
            // The joint may be on the other side by now, so it is looked up from the end of the
            // other element. If that isn't an end, there is nothing to look up and the call fails.
            const int side = isEnd(other.getEnd()) ? whichSideIsJoinOn(element->getDocument(), other.getElementId(),
                                                                       other.getEnd(), element->getId())
                                                   : -1;
            if (side == -1)
                return Err_Failure;
            // Passed back to the caller, which has to go on with the present side.
            end = LeftSide + side;
            index = driver->findSideJoinIndexForGroup(other.getElementId(), other.getEnd());
        }
        if (index < 0 || index >= driver->getNumSideJoins())
            return Err_Failure;
        *join = driver->getSideJoinInfo(index);
    }
    // The element must be a member of its own joint. Its position there is the distance from the
    // first member.
    const EndInfo* self = findElement(join->getMembers(), element->getId());
    if (!self)
        return A_WARNED(Err_Failure, "Elem not found in join");
    if (ownIndex)
        *ownIndex = static_cast<int>(self - join->getMembers().begin());
    return Err_Success;
}

// Returns copies, so a caller can change the joints while it goes through them. Ends without join
// information are left out, and a missing element gives an empty list.
Arr<CDJoinInfo> getJoints(const Element* element) {
    Arr<CDJoinInfo> joints;
    const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
    CDJoinInfo join;
    for (int end = 0; driver && end < 2; ++end)
        if (!driver->getControlJoinInfo(end, &join))
            joints.push_back(join);
    for (int i = 0; driver && i < driver->getNumSideJoins(); ++i)
        joints.push_back(driver->getSideJoinInfo(i));
    return joints;
}

// For members that meet on a column without their curves being joined. `join` is only overwritten
// if there are any.
static bool getJoinOnColumn(const ADocument* doc, const Element* element, int end, CDJoinInfo* join) {
    Arr<EndInfo> joined;
    if (ConcreteJoinGStep::getStructGeomJoined(doc, element, end, &joined, true) || joined.empty())
        return false;
    join->setElemsAtJoin(joined);
    return true;
}

bool getJoinInfoForEnd(const ADocument* doc, const Element* element, int end, CDJoinInfo* join) {
    // The joined curves take precedence, and the column is only asked if they give nothing. `end`
    // is a copy here, so a change of side doesn't reach the caller.
    return (!getElemsAtJoinOfEnd(element, end, EndInfo(), join) && join->numElemsAtJoin() > 0) ||
           getJoinOnColumn(doc, element, end, join);
}

// Keeps the order of the joint. Members whose side is at the joint are left out, as are walls and
// columns.
Arr<EndInfo> getCleanedMembers(const ADocument* doc, const CDJoinInfo& join) {
    Arr<EndInfo> members;
    for (const EndInfo& info : join.getMembers())
        if (const auto* member = doc->getElementAs<FamilyInstance>(info.getElementId());
            member && !info.isSide() && member->getCategoryId() == OST_StructuralFraming &&
            StructJoinCleanup::shouldHaveJoinGeometryCleaned(member))
            members.push_back(info);
    return members;
}

// ---- Kind of clean-up ----------------------------------------------------------------------------------------------

static DebugModes::DebugMode s_allShapes("NewConcreteJoins", DebugModeCategory::Behavior,
                                         "Prototype of new concrete join behavior");

bool JoinCleanupKind::isConcrete() const { return !isLegacy() && !isUnsupported && !concreteJoinCleanupOff(); }

JoinCleanupKind classifyJoinCleanup(const ADocument* doc, const CDJoinInfo& join) {
    int numLegacy = 0, numUpgradable = 0, numOthers = 0;
    for (const EndInfo& info : getCleanedMembers(doc, join)) {
        const Element* member = doc->getElement(info.getElementId());
        const AdjustEndGStep* step = AdjustEndGStep::getAdjustEndGStep(member, info.getEnd());
        const bool isFromOldDocument = usesLegacyStructJoinCleanup(member);
        // A member counts as legacy if its document is old or if its end has an AdjustEndGStep.
        // Only the latter can be upgradable.
        ++(isFromOldDocument || step ? numLegacy : numOthers);
        numUpgradable += !isFromOldDocument && step && step->allowsAutomaticUpgrade();
    }
    // The shapes are not tested if all members are legacy and at least one can't be upgraded. The
    // value doesn't matter then, because the joint isn't switched anyway.
    const bool isSupported = (numOthers == 0 && numUpgradable < numLegacy) || isConcreteJoinSupported(doc, join);
    JoinCleanupKind kind;
    kind.isAllLegacy = numOthers == 0;
    // If all are legacy, each must allow the upgrade: with two out of three, the joint stays as it
    // is. If some are not, a single legacy member is enough to switch the joint, so that its
    // members don't end up with different kinds of steps.
    kind.switchToConcrete = numOthers == 0 ? numUpgradable == numLegacy && isSupported : numLegacy > 0;
    kind.isUnsupported = !s_allShapes && numOthers > 0 && !isSupported;
    return kind;
}

bool isUserDefinedJoin(const ADocument* doc, const CDJoinInfo& join) {
    // One marked end is enough. That is why setUserDefinedJoin writes the value to all ends of the
    // joint: a single one left over would keep the joint user-defined.
    return std::any_of(join.getMembers().begin(), join.getMembers().end(), [&](const EndInfo& info) {
        const ConcreteJoinGStep* step = info.isSide() ? nullptr
                                                      : ConcreteJoinGStep::getConcreteJoinGStep(
                                                            doc->getElement(info.getElementId()), info.getEnd());
        return step && step->getUserDefinedJoinLocally();
    });
}

Err ConcreteJoinGStep::getAllElemsAtCDJoin(const Element* element, int end, CDJoinInfo* join) {
    return getElemsAtJoinOfEnd(element, end, EndInfo(), join);
}

bool ConcreteJoinGStep::getUserDefinedJoin(const ControlledDocAccess& doc, const Element* element, int end) {
    // A result of zero means success here. Without a joint the answer is false, with a warning.
    CDJoinInfo join;
    if (!getAllElemsAtCDJoin(element, end, &join))
        return isUserDefinedJoin(doc, join);
    A_WARN("Cannot get elements at join");
    return false;
}

void ConcreteJoinGStep::setUserDefinedJoin(const ControlledDocAccess& doc, Element* element, int end,
                                           bool userDefined) {
    CDJoinInfo join;
    if (getAllElemsAtCDJoin(element, end, &join))
        return;
    for (const EndInfo& info : join.getMembers())
        if (ConcreteJoinGStep* step =
                info.isSide() ? nullptr
                              : getConcreteJoinGStepForWrite(doc->getElement(info.getElementId()), info.getEnd()))
            step->setUserDefinedJoinLocally(userDefined);
}

// ---- Called by the join code ---------------------------------------------------------------------------------------

bool DLLAccess_TarnholdImpl::hasAdjustEndOrConcreteJoinGStep(const Element* element, ElementId id) {
    // Looks for one kind of step only. An AdjustEndGStep isn't reported for a member that doesn't
    // use the legacy clean-up.
    return usesLegacyStructJoinCleanup(element) ? AdjustEndGStep::hasAdjustEndGStep(element, id)
                                                : ConcreteJoinGStep::hasConcreteJoinGStep(element, id);
}

void DLLAccess_TarnholdImpl::setUserDefinedJoin(Element* member, int end, bool userDefined) {
    ADocument* doc = member->getDocument();
    ConcreteJoinGStep::setUserDefinedJoin(doc, member, end, userDefined);
    CDJoinInfo join;
    bool changed = false;
    // Asks again after setting the value, because it is only stored if an end has a
    // ConcreteJoinGStep. Without one there is no order to apply.
    if (userDefined && !ConcreteJoinGStep::getAllElemsAtCDJoin(member, end, &join) && isUserDefinedJoin(doc, join))
        applyConcreteJoinCleanup(doc, join, false, false, &changed);  // members are cut by those before them
}

void DLLAccess_TarnholdImpl::updateJoinCleanupAtEnd(ADocument* doc, Element* instance, int end, ElementId otherId,
                                                    int otherEnd, bool* changed) {
    const EndInfo other(otherId, otherEnd);
    CDJoinInfo join;
    // May change `end` to the side where the joint is now. The legacy code below needs that value.
    if (getElemsAtJoinOfEnd(instance, end, other, &join))
        return;
    const JoinCleanupKind kind = classifyJoinCleanup(doc, join);
    if (kind.isConcrete()) {
        applyConcreteJoinCleanup(doc, join, kind.switchToConcrete, false, changed, {instance->getId(), otherId});
        return;
    }
    // The joint is unsupported or the concrete clean-up is switched off, so its members must get
    // legacy steps before the legacy code joins them. They may only be upgraded later if the
    // clean-up isn't switched off.
    if (!kind.isLegacy() || concreteJoinCleanupOff())
        revertJoinMembersToLegacySteps(doc, join, !concreteJoinCleanupOff(), changed);
    rejoinLegacyAtJoin(doc, instance, end, other);
}

void DLLAccess_TarnholdImpl::collectJoinCleanupAutoJoins(ADocument* doc, Element* instance, Arr<CDAutoJoin>* joins) {
    const ElementId id = instance->getId();
    CDJoinInfo join;
    // `join` only serves to test whether there is a joint. The request names the element with -1
    // for its ends, and applyJoinCleanupAutoJoins finds the joints when it runs.
    if (instance->getCurveDriver() &&
        (getJoinInfoForEnd(doc, instance, 0, &join) || getJoinInfoForEnd(doc, instance, 1, &join) ||
         instance->getCurveDriver()->getNumSideJoins() > 0))
        joins->push_back(makeCleanupRequest(EndInfo(id, -1), EndInfo(id, -1)));
    collectLegacyAutoJoins(doc, instance, joins);
}

void DLLAccess_TarnholdImpl::applyJoinCleanupAutoJoins(ADocument* doc, const Arr<CDAutoJoin>& joins,
                                                       const AutoJoinFilter* filter, bool* changed) {
    if (!doc)
        return;
    // Purely legacy joints are left alone here; applyLegacyAutoJoins handles them at the end.
    const auto cleanUp = [&](const CDJoinInfo& join, bool isOnColumn) {
        const JoinCleanupKind kind = classifyJoinCleanup(doc, join);
        if (kind.isUnsupported)
            revertJoinMembersToLegacySteps(doc, join, true, changed);
        else if (!kind.isLegacy())
            applyConcreteJoinCleanup(doc, join, kind.switchToConcrete, isOnColumn, changed);
    };
    for (const CDAutoJoin& request : joins) {
        // Other requests are meant for the legacy code, which gets the whole list below.
        if (!isCleanupRequest(request) || !isJoinedAsWhole(request.getFirst()) || !isJoinedAsWhole(request.getSecond()))
            continue;
        const Element* element = doc->getElement(request.getFirst().getElementId());
        for (const CDJoinInfo& join : getJoints(element))
            cleanUp(join, false);
        // Joints on a column aren't part of the curve's join information, so getJoints doesn't
        // find them.
        CDJoinInfo onColumn;
        for (int end = 0; end < 2; ++end)
            if (getJoinOnColumn(doc, element, end, &onColumn))
                cleanUp(onColumn, true);
    }
    applyLegacyAutoJoins(doc, joins, filter, changed);
}

// An end that is joined to an element is cut by it. This is for other ends, which may run into a girder at a different
// height or into a leaning column.
void StructJoinCleanup::cutUnjoinedEnds(FamilyInstance* member, const FamilyInstance* other, bool* changed) {
    // Elements that already cut each other are skipped, so no second cut is added. Both must also
    // be of the same material and overlap in height.
    const CurveDriver *driver = member->getCurveDriver(), *otherDriver = other->getCurveDriver();
    if (!driver || !driver->getCurve() || !otherDriver || !otherDriver->getCurve() || areCut(member, other) ||
        !shouldHaveJoinGeometryCleaned(member) || !shouldHaveJoinGeometryCleaned(other) ||
        member->structMaterial() != other->structMaterial() || !elemsOverlapInHeight(member, other) ||
        !mayElementsIntersect(member, other))
        return;
    const GCurve& line = *otherDriver->getCurve();
    // For a level girder, the end is first moved to its height, so that only the distance in plan
    // counts. For a leaning column the distance is measured in space.
    const bool isLevel = almostEqual(line.getEnd(0).z, line.getEnd(1).z);
    for (int end = 0; end < 2; ++end) {
        XYZ at = driver->getCurve()->getEnd(end);
        double distance = 0.0;
        if (isLevel)
            at.z = line.getEnd(0).z;
        // The end must lie within half the width of the other element: with a width of 0.4, a
        // distance of 0.15 counts and 0.3 doesn't.
        if (!driver->noJoinAtEnd(end) && !line.closestPoint(at, nullptr, nullptr, false, &distance) &&
            distance < 0.5 * otherDriver->getJoinWidth(other) + TessEpsCntrl().getVertexEps()) {
            addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(member, false);
            *changed |= addCut(member, const_cast<FamilyInstance*>(other));
            // The cut applies to the whole member, so the second end needs no cut of its own.
            return;
        }
    }
}

// A grade beam has no references to its footings, but they cut it where it runs into them.
static bool isCutByFooting(const FamilyInstance* member, const FamilyInstance* carrier) {
    return carrier->getStructType() == StructuralType::Footing &&
           StructJoinCleanup::shouldHaveJoinGeometryCleaned(carrier) &&
           StructJoinCleanup::shouldHaveJoinGeometryCleaned(member) &&
           carrier->structMaterial() == member->structMaterial() && mayElementsIntersect(member, carrier);
}

void StructJoinCleanup::reapplyJoinAtEnd(ADocument* doc, FamilyInstance* carrier, FamilyInstance* member, int end,
                                         bool* changed) {
    CDJoinInfo join;
    if (!doc || !carrier || !member)
        return;
    // Done before the joint is looked up, because the footing must cut the member even if no joint
    // is found on it.
    if (!areCut(member, carrier) && isCutByFooting(member, carrier)) {
        addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(member, false);
        *changed |= addCut(member, carrier);
    }
    if (!getJoinOnColumn(doc, member, end, &join))
        return;
    const JoinCleanupKind kind = classifyJoinCleanup(doc, join);
    // Here the members meet on the column, so isOnColumn is true, and no changed elements are
    // named.
    if (kind.isConcrete()) {
        applyConcreteJoinCleanup(doc, join, kind.switchToConcrete, true, changed);
        return;
    }
    if (!kind.isLegacy() || concreteJoinCleanupOff())
        revertJoinMembersToLegacySteps(doc, join, !concreteJoinCleanupOff(), changed);
    reapplyLegacyJoinAtEnd(doc, carrier, member, end, changed);
}

// ---- The step of an end --------------------------------------------------------------------------------------------

namespace {

// -1 for other steps.
int getCleanedEnd(const GeomStep* step) {
    // Lets the two kinds of steps be treated alike below, since an end may have either.
    if (const auto* concrete = asKindOf<ConcreteJoinGStep>(step))
        return concrete->getEnd();
    const auto* adjusted = asKindOf<AdjustEndGStep>(step);
    return adjusted ? adjusted->getEnd() : -1;
}

int findStepOfEnd(const FamilyInstance* inst, int end) {
    const OwnerArr<GeomStep>& steps = inst->getGeomSteps().getGList(GStepType::Join);
    for (int i = 0; i < steps.size(); ++i)
        if (getCleanedEnd(steps[i]) == end)
            return i;
    return -1;
}

void addCleanupStep(FamilyInstance* inst, int end) {
    CDJoinInfo join;
    const ADocument* doc = inst->getDocument();
    JoinCleanupKind kind;
    const bool isJoined = getJoinInfoForEnd(doc, inst, end, &join);
    if (isJoined)
        kind = classifyJoinCleanup(doc, join);
    // At a joint, its kind decides which step the end gets. A free end goes by the document of the
    // member alone.
    if (isJoined ? kind.isConcrete() : !usesLegacyStructJoinCleanup(inst))
        ConcreteJoinGStep::addConcreteJoinGStep(inst, end);
    else
        AdjustEndGStep::addAdjustEndGStep(inst, end, isJoined && kind.isUnsupported && !concreteJoinCleanupOff());
}

// The end that leads its joint is cleaned up first.
void orderSteps(FamilyInstance* inst, int end) {
    const CurveDriver* driver = inst->getCurveDriver();
    // With only one joined end there is nothing to order.
    if (!isEnd(end) || !driver->isJoinedAtEnd(0) || !driver->isJoinedAtEnd(1))
        return;
    const bool isFirst = driver->isEndJoinFirst(inst, end), isOtherFirst = driver->isEndJoinFirst(inst, 1 - end);
    const int own = findStepOfEnd(inst, end), other = findStepOfEnd(inst, 1 - end);
    // Swaps the steps if the leading end comes second. If this end leads with its step at 2 and
    // the other's at 1, they are swapped; if the other end leads, they stay. They also stay if
    // both or neither lead.
    if (own >= 0 && other >= 0 && isFirst != isOtherFirst && (other < own) == isFirst)
        inst->getGeomStepsForWrite().swapGSteps(GStepType::Join, own, other);
}

}  // namespace

void StructJoinCleanup::updateCleanupGStepsAtEnd(FamilyInstance* inst, int end, bool skipStepOrder) {
    bool isNeeded = isJoinedToCleanupPartnerAtEnd(inst, end) ||
                    (hasLegacyConcreteJoinGStep(inst, end) && isMemberOfQualifyingGroup(inst));
    // Refers to the list that is changed below. The size is therefore read again in each pass, and
    // the index doesn't advance after a removal.
    const OwnerArr<GeomStep>& steps = inst->getGeomSteps().getGList(GStepType::Join);
    for (int i = 0; i < steps.size();)
        if (getCleanedEnd(steps[i]) != end || isNeeded) {
            if (isNeeded && getCleanedEnd(steps[i]) == end) {
                steps[i]->markMyAtomTouched();  // it meets other elements now
                // From here on, further steps for the same end are removed and no new one is
                // added. Of two steps, the first is kept and the second goes.
                isNeeded = false;               // one step is enough
            }
            ++i;
        } else {
            // Announces the change before the list is modified.
            inst->preTouch();
            inst->getGeomStepsForWrite().removeGStepByIdx(GStepType::Join, i);
        }
    // Still set only if the end needs a step and none was found.
    if (isNeeded)
        addCleanupStep(inst, end);
    // Comes last, since a new step may have been added behind that of the other end.
    if (!skipStepOrder)
        orderSteps(inst, end);
}
