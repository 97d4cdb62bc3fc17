// Finds the faces that cut off an adjusted end, and the matching faces of joined elements.
#include "Formex/CurveTools.h"
#include "Formex/Face.h"
#include "Formex/FaceTools.h"
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/HostSolids.h"

#include <algorithm>

Err AdjustEndGStep::getGeomControlFacesForWrite(FamilyInstance* inst, int end,
                                                kvo::Map<Geometry*, Arr<Face*>>& controlFaces) const {
    std::vector<EndFaces> found;
    const Err err = findEndFaces(inst, end, &found);
    // Faces found before an error are still handed on, and the error is returned afterwards.
    addToControlFaces(found, &controlFaces);
    return err;
}

namespace {

// Finds the face of a joined element that coincides with the face that cuts off the end.
class CoveringFace {
public:
    // The outline is computed once, because the same face is compared with many candidates.
    explicit CoveringFace(const Face& face) : m_face(face) { GOutliner::computeOutline(&face, &m_box); }

    // Returns the first match in the order of solids and faces, or null if the element has no
    // graphics or no face fits.
    const Face* findOn(const Element& other, const EndInfo& joined) const {
        if (const GRep* graphics = other.getGRep())
            for (const Geometry* solid : findSolids(*graphics))
                for (int i = 0; i < solid->getNumFaces(); ++i)
                    if (const Face* face = solid->getFace(i); isCoveredBy(*face, other, joined))
                        return face;
        return nullptr;
    }

private:
    bool isCoveredBy(const Face& face, const Element& other, const EndInfo& joined) const {
        // The surface of m_face is used unchecked, so the caller must have made sure that it
        // exists, as replaceRef does.
        if (!face.getSurface() || !surfacesAreCoincident(*face.getSurface(), *m_face.getSurface()) ||
            !isFaceBeforeJoins(other, face))
            return false;
        Arr<Edge*> edges;
        face.getEdges(&edges);
        const auto isOwnEndEdge = [&](const Edge* edge) {
            // An edge's tag leads to the step that generated it. This tells whether the other
            // element's own end cleanup made the edge, and at which end.
            const auto* step = asKindOf<AdjustEndGStep>(
                other.getGeomSteps().findGStep(other.getGeomGeneratorIdFromId(edge->getTag())));
            return step && step->getEnd() == joined.getEnd();
        };
        // A face bounded by such an edge is the cut face of the joined end, so it counts without
        // an overlap test. Side joins have no such end and must pass the test below.
        if (!joined.isSide() && std::any_of(edges.begin(), edges.end(), isOwnEndEdge))
            return true;
        Outline box;
        const double eps = TessEpsCntrl().getVertexEps();
        // The boxes rule out distant faces on the same surface. After that a single overlapping
        // edge is enough, and an edge whose test fails counts as not overlapping.
        return !GOutliner::computeOutline(&face, &box) && box.intersects(m_box, eps) &&
               std::any_of(edges.begin(), edges.end(), [&](const Edge* edge) {
                   bool overlaps = false;
                   return !edgeOverlapsFace(*edge, m_face, eps, &overlaps) && overlaps;
               });
    }

    const Face& m_face;
    Outline m_box;
};

}  // namespace

// Finds the other side of a joint. Dimensions call this, too, but don't need it: while the member's face exists they
// use that one, and once it has gone its position is unknown.
bool AdjustEndGStep::replaceRef(int geomId, int* newGeomId, ElementId* newElementId) const {
    const auto* inst = asKindOf<FamilyInstance>(getElement());
    const auto* face = inst && inst->getCurveDriver() ? asKindOf<const Face>(inst->getGeometryFromId(geomId)) : nullptr;
    if (!face || !face->getSurface())
        return false;
    // Combines the elements now at the joint with those on record, so that the search covers both.
    const Arr<EndInfo> current = getFilteredElemsAtControlJoin(
        inst, m_end, {.overlappingInHeight = true, .coexisting = true, .cleanedUp = true});
    Arr<OffsetEndInfo> merged;
    mergeEndInfosWithGeomJoined(inst, &current, m_end, &merged, nullptr, false);
    if (hasColumnOrFootingJoined())
        processNonCDGeomJoinEndInfos(getDocument(), merged);
    const CoveringFace covering(*face);
    for (const OffsetEndInfo& record : merged) {
        // Lists recorded for a column include the member's own end, which must not be offered as
        // the other side.
        const Element* other =
            record.getElementId() == inst->getId() ? nullptr : getOtherElement(record.getElementId());
        if (const Face* found = other ? covering.findOn(*other, record.getEndInfo()) : nullptr) {
            *newGeomId = found->getTag();
            *newElementId = other->getId();
            return true;
        }
    }
    // The output arguments are written only on a match, so here they still hold the caller's
    // values.
    return false;
}
