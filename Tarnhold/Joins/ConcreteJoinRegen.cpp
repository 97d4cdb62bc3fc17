// One end of a concrete member is made anew: who still meets it, where it has to stop because of them, and its faces there.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "Formex/Geometry.h"
#include "Formex/GeometryOwner.h"
#include "Instances/FamilyInstance.h"
#include "Joins/ConcreteJoinEnds.h"
#include "Joins/ConcreteJoinGStep.h"
#include "Joins/ConcreteJoinTarget.h"
#include "Joins/JoinRegeneration.h"
#include "Joins/StructJoinCleanup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GRepAccessSetter.h"

// Checks that the step still applies, merges the stored joins with the present ones, builds the
// target solids and then extends the end faces to them. Success is also returned on the ways out
// that leave the end as it is.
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
    // A valid reference in either slot of this end, m_end or m_end + 2, lets the work go on
    // without any neighbour at the control; for end 1 these are slots 1 and 3.
    const bool hasCarrier = inst->getStructRef(m_end).isValid() || inst->getStructRef(m_end + 2).isValid();
    if (!hasCarrier && !inst->getCurveDriver()->isJoinedAtControl(m_end))
        FYI::fyiComment(AString::format("StructJoinCleanup: ConcreteJoinGStep for unjoined struct elem (%d, %d).",
                                        inst->getId().getInt(), m_end), false, false, 2);
    // The step asks for its own removal through a callback and still reports success, as there is
    // nothing left to clean.
    if (!StructJoinCleanup::shouldHaveJoinGeometryCleaned(inst) || !needsConcreteJoinCleanupAtEnd(inst, m_end)) {
        addRemoveStepCallback(doc);
        return Err_Success;
    }
    bool hasDropped = false;
    const Arr<EndInfo> meeting = getFilteredElemsAtControlJoin(
        inst, m_end, {.atOneHeight = true, .coexisting = true, .cleanedUp = true}, &hasDropped);
    // The member may be listed among those that meet, so a single entry with its own id counts as
    // nobody.
    if (!hasCarrier && (meeting.empty() || (meeting.size() == 1 && meeting[0].getElementId() == inst->getId()))) {
        if (hasDropped)
            addRemoveStepCallback(doc);
        return Err_Success;
    }

    refreshSideJoinCodes(inst, m_end, &m_geomJoined);
    Arr<EndInfo> current = getFilteredElemsAtControlJoin(inst, m_end, {.cleanedUp = true}), joined, removed;
    // The codes of the fresh list are renewed just like the stored ones above, before the merge
    // sets the two against each other.
    refreshSideJoinCodes(inst, m_end, &current);
    mergeEndInfosWithGeomJoined(inst, &current, m_end, &joined, &removed, false);
    addRemovedEndInfosCallback(doc, &removed);
    pruneSideJoinedElems(inst, m_end, true, &joined);
    if (hasCarrier)
        processNonCDGeomJoinEndInfos(doc, joined);

    std::vector<EndFaces> endFaces;
    findEndFaces(inst, m_end, &endFaces);
    GeometryOwner target(Owner<Geometry>(new Geometry), Owner<GeomGenerator>(new LocalGeomGenerator));
    // Both are filled while the target is built and handed on to the extension, which goes on
    // counting tags from there.
    double setback = 0.0;
    int tagCounter = 0;
    if (buildConcreteJoinTargetGeom(inst, m_end, m_joinType, joined, target.get(), &setback, &tagCounter))
        return Err_Success;  // the end stays as the type has it
    // An empty target alone is no reason to stop; the joined elements must have come apart as
    // well.
    if (!target->hasFaces() && hasGoneApart(inst, m_end, joined))
        return Err_Success;  // it is made anew without the one that left
    if (extendEndToTargetGeom(inst, m_end, *target, endFaces, this, setback, &tagCounter))
        return reportFailedEnd(inst, m_end, getFilteredElemsAtControlJoin(inst, m_end, {}));
    // Reached after a successful extension, when the geometry has changed and the old box may no
    // longer fit.
    GRepAccessSetter::computeAndSetBBox(inst);
    return Err_Success;
}
