// One end of a concrete member is made anew: who still meets it, where it has to stop because of them, and its faces there.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "Formex/Geometry.h"
#include "Formex/GeometryOwner.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Joins/ConcreteJoinEnds.h"
#include "Joins/ConcreteJoinGStep.h"
#include "Joins/ConcreteJoinTarget.h"
#include "Joins/StructJoinCleanup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/JoinFailures.h"
#include "Kernova/Curves/Joins.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GRepAccessSetter.h"

namespace {

void refreshSideJoinCodes(const FamilyInstance* inst, int end, Arr<EndInfo>* records) {
    const ADocument* doc = inst->Element::getADocument();
    for (EndInfo& record : *records)
        if (const Element* other = record.isSide() ? doc->getElement(record.getElementId()) : nullptr)
            if (const int side = whichSideIsJoinOn(inst, end, other); side != -1)
                record = EndInfo(record.getElementId(), side + 2);
}

// An end that meets the side of another meets nobody behind it, unless both pass above or below it.
void pruneSideJoinedElems(const FamilyInstance* inst, int end, Arr<EndInfo>* joined) {
    if (joined->size() < 3 || !(*joined)[0].isSide())
        return;
    for (int i = joined->size() - 1; i > 0; --i)
        if ((*joined)[i].isSide())
            joined->removeAt(i);
    const ADocument* doc = inst->Element::getADocument();
    const Element* through = doc->getElement((*joined)[0].getElementId());
    if (joined->size() < 3 || !through)
        return;
    const auto isWithinHeight = [&](const FamilyInstance* member, int memberEnd) {
        bool isInside = false;
        FamInstUtil::doesEndZSpanIntersectBBox(member, memberEnd, through, kJoinReach, &isInside);
        return isInside;
    };
    const int side = whichSideIsJoinOn(inst, end, through);
    for (int i = joined->size() - 1; i > 0; --i) {
        const EndInfo& info = (*joined)[i];
        const Element* other = doc->getElement(info.getElementId());
        if (!other || other->getId() == inst->getId() || isJoinedAsWhole(info) || whichSideIsJoinOn(other, info.getEnd(), through) == side)
            continue;
        const auto* member = asKindOf<FamilyInstance>(other);
        if (!member || isWithinHeight(inst, end) || isWithinHeight(member, info.getEnd()))
            joined->removeAt(i);
    }
}

// The way out takes the end off the one that stands before it in the joint.
Err reportFailure(const FamilyInstance* inst, int end) {
    const EndInfo self(inst->getId(), end);
    const Arr<EndInfo> joined = getFilteredElemsAtControlJoin(inst, end, {});
    kvo::Set<ElementId> involved;
    EndInfo before = self;
    for (int i = 0; i < joined.size(); ++i) {
        involved.insert(joined[i].getElementId());
        if (joined[i].getElementId() == inst->getId())
            before = joined[(i + joined.size() - 1) % joined.size()];
    }
    UnjoinWalls* resolution =
        before.getElementId() == inst->getId() ? nullptr : new UnjoinWalls(self, before, true, true, false);
    return reportJoinError(inst->Element::getADocument(), self, true, false, involved, resolution, false, false);
}

}  // namespace

Err ConcreteJoinGStep::regen(Element* element) {
    if (!element) {
        A_WARN("Invalid input for ConcreteJoinGStep::regen.");
        return Err_InvalidInput;
    }
    auto* inst = asKindOf<FamilyInstance>(element);
    if (element != getElement() || !inst || !inst->getCurveDriver()) {
        A_WARN(element != getElement() ? "Expected pParent == getMyElement()." : "Parent of ConcreteJoinGStep is not a FamInst");
        return Err_Failure;
    }
    ADocument* doc = getDocument();
    const bool hasCarrier = inst->getStructRef(m_end).isValid() || inst->getStructRef(m_end + 2).isValid();
    if (!hasCarrier && !inst->getCurveDriver()->isJoinedAtControl(m_end))
        FYI::fyiComment(AString::format("StructJoinCleanup: ConcreteJoinGStep for unjoined struct elem (%d, %d).",
                                        inst->getId().getInt(), m_end), false, false, 2);
    if (!StructJoinCleanup::shouldHaveJoinGeometryCleaned(inst) || !needsConcreteJoinCleanupAtEnd(inst, m_end)) {
        addRemoveStepCallback(doc);
        return Err_Success;
    }
    bool hasDropped = false;
    const Arr<EndInfo> meeting = getFilteredElemsAtControlJoin(
        inst, m_end, {.atOneHeight = true, .coexisting = true, .cleanedUp = true}, &hasDropped);
    if (!hasCarrier && (meeting.empty() || (meeting.size() == 1 && meeting[0].getElementId() == inst->getId()))) {
        if (hasDropped)
            addRemoveStepCallback(doc);
        return Err_Success;
    }

    refreshSideJoinCodes(inst, m_end, &m_geomJoined);
    Arr<EndInfo> current = getFilteredElemsAtControlJoin(inst, m_end, {.cleanedUp = true}), joined, removed;
    refreshSideJoinCodes(inst, m_end, &current);
    mergeEndInfosWithGeomJoined(inst, &current, m_end, &joined, &removed, false);
    addRemovedEndInfosCallback(doc, &removed);
    pruneSideJoinedElems(inst, m_end, &joined);
    if (hasCarrier)
        processNonCDGeomJoinEndInfos(doc, joined);

    std::vector<EndFaces> endFaces;
    findConcreteEndFaces(inst, m_end, &endFaces);
    GeometryOwner target(Owner<Geometry>(new Geometry), Owner<GeomGenerator>(new LocalGeomGenerator));
    double setback = 0.0;
    int tagCounter = 0;
    if (buildConcreteJoinTargetGeom(inst, m_end, m_joinType, joined, target.get(), &setback, &tagCounter))
        return Err_Success;  // the end stays as the type has it
    if (extendEndToTargetGeom(inst, m_end, *target, endFaces, this, setback, &tagCounter))
        return reportFailure(inst, m_end);
    GRepAccessSetter::computeAndSetBBox(inst);
    return Err_Success;
}
