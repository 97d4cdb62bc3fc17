// Remakes one end of a framing instance whose cleanup works on the end faces its type gave it.
// regen first moves old face and edge histories over to this step, then decides whether the step
// still has a purpose, and after that brings the stored list m_geomJoined up to date with who is
// joined now. The merged list and the end faces go to joinStructElemGeom last, so both must be
// ready by then.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "FramingEnds/LogicalEndJoins.h"
#include "Instances/FamilyInstance.h"
#include "Joins/AdjustEndGStep.h"
#include "Joins/JoinRegeneration.h"
#include "Joins/StructJoinCleanup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"

// In older documents the end faces of a cleaned end belong to the step that copies the type. What refers to them finds them
// here from now on.
void AdjustEndGStep::takeOverEndFaces(const Element* element) {
    // A step that has a version or any history of its own is left alone, so nothing is taken over
    // twice.
    if (getVersion() != 0 || getFaceHists().size() != 0 || getEdgeHists().size() != 0)
        return;
    if (const CopyGeomToInstGStep* copy = CopyGeomToInstGStep::getCopyStep(element)) {
        FaceHist faceHist;
        EdgeHist edgeHist;
        Arr<int> faces, edges;
        // An id that the element's geometry no longer resolves belongs to a face that has been cut
        // away; those that still resolve stay with the copy step alone.
        for (int row = 0; row < copy->getFaceHists().size(); ++row)
            if (const int id = copy->getFaceHists().getId(row); !element->getGeometryFromId(id))
                faces.push_back(id);
        for (int row = 0; row < copy->getEdgeHists().size(); ++row)
            if (const int id = copy->getEdgeHists().getId(row); !element->getGeometryFromId(id))
                edges.push_back(id);
        for (const int id : faces)
            if (copy->getFaceHistForId(id, &faceHist))
                appendFaceHist(id, faceHist);
        for (const int id : edges)
            if (copy->getEdgeHistForId(id, &edgeHist))
                appendEdgeHist(id, edgeHist);
    }
    // Set even if there was no copy step, so that the search is not made again.
    setVersion(1);
}

Err AdjustEndGStep::regen(Element* element) {
    auto* inst = asKindOf<FamilyInstance>(element);
    if (!inst || !inst->getCurveDriver()) {
        A_WARN("Parent of AdjustEndGStep is not a FamInst");
        return Err_Failure;
    }
    takeOverEndFaces(inst);
    ADocument* doc = getDocument();
    const bool isCarried = hasColumnOrFootingJoined();
    if (!isCarried && !inst->getCurveDriver()->isJoinedAtControl(m_end))
        FYI::fyiComment(AString::format("LegacyStructJoinCleanup: AdjustEndGStep for unjoined struct elem (%d, %d).",
                                        inst->getId().getInt(), m_end), false, false, 2);
    if (!StructJoinCleanup::shouldHaveJoinGeometryCleaned(inst)) {
        addRemoveStepCallback(doc);
        return Err_Success;
    }
    bool hasDropped = false;
    const Arr<EndInfo> meeting = getFilteredElemsAtControlJoin(
        inst, m_end, {.overlappingInHeight = true, .coexisting = true, .cleanedUp = true}, &hasDropped);
    // Nobody but the member itself is left. The step goes if the filter dropped somebody;
    // otherwise it stays and the geometry is not touched.
    if (!isCarried && (meeting.empty() || (meeting.size() == 1 && meeting[0].getElementId() == inst->getId()))) {
        if (hasDropped)
            addRemoveStepCallback(doc);
        return Err_Success;
    }

    refreshSideJoinCodes(inst, m_end, &m_geomJoined);
    // Asks for less than the query above: overlap in height and coexistence do not count here, so
    // the merge sees elements that the first query may have passed over.
    const Arr<EndInfo> current = getFilteredElemsAtControlJoin(inst, m_end, {.cleanedUp = true});
    Arr<OffsetEndInfo> joined;
    Arr<EndInfo> removed;
    mergeEndInfosWithGeomJoined(inst, &current, m_end, &joined, &removed, false);
    addRemovedEndInfosCallback(doc, &removed);
    pruneSideJoinedElems(inst, m_end, false, &joined);
    if (isCarried)
        processNonCDGeomJoinEndInfos(doc, joined);

    std::vector<EndFaces> endFaces;
    findEndFaces(inst, m_end, &endFaces);
    return joinStructElemGeom(inst, endFaces, joined) ? reportFailedEnd(inst, m_end, joined) : Err_Success;
}
