// Regenerates an adjusted end.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/JoinRegeneration.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Ostrel/DbgWarn.h"

// In older documents the faces at a cleaned-up end belong to the step that copies the type. Takes them over, so that
// references to them keep working.
void AdjustEndGStep::takeOverEndFaces(const Element* element) {
    // Only a step of version 0 that has no face or edge histories yet takes anything over. Any
    // other step returns here, with its version unchanged.
    if (getVersion() != 0 || getFaceHists().size() != 0 || getEdgeHists().size() != 0)
        return;
    if (const CopyGeomToInstGStep* copy = CopyGeomToInstGStep::getCopyStep(element)) {
        FaceHist faceHist;
        EdgeHist edgeHist;
        Arr<int> faces, edges;
        // Picks out the faces that the copying step has recorded but for which the element no
        // longer finds geometry. An id of 0 is skipped. Edges are treated the same way below.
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
    // The version is set even if there was no copying step or nothing to take over, so the search
    // runs only once per step.
    setVersion(1);
}

Err AdjustEndGStep::regen(Element* element) {
    auto* inst = asKindOf<FamilyInstance>(element);
    if (!inst || !inst->getCurveDriver())
        return A_WARNED(Err_Failure, "Parent of AdjustEndGStep is not a FamInst");
    takeOverEndFaces(inst);
    Arr<OffsetEndInfo> joined;
    // False means that there is nothing to join or that the step is about to be removed. Neither
    // is an error, so regeneration continues with the end left as it is.
    if (!findJoinedElements(inst, hasColumnOrFootingJoined(), &joined))
        return Err_Success;
    std::vector<EndFaces> endFaces;
    findEndFaces(inst, m_end, &endFaces);
    // An error while cutting isn't returned directly. It goes to reportFailedEnd, whose result
    // becomes the result of the step.
    return joinStructElemGeom(inst, endFaces, joined) ? reportFailedEnd(inst, m_end, joined) : Err_Success;
}
