// Lines of an instance for dimensions in a plane, if they don't belong to its type.
#include "Formex/CurveTools.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/GeomTableIters.h"
#include "Formex/Plane.h"
#include "Graphics/SlantedColumnSymbol.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Ref.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Placement/SnapReferences.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/CutPairGStep.h"

#include <algorithm>

namespace {

// ---- The cross in the symbol of a slanted column ---------------------------------------------------------------

Err getColumnSymbolLine(const FamilyInstance& column, const GeomRef& ref, const Plane& plane, ElementId viewId,
                        GLine* line) {
    int placement = 0, index = 0;
    // The caller takes an error from here as a reason to look further, not as its own result, so a
    // missing line or a reference to something else is no problem.
    if (!line || getSlantedColumnSnapRefInfo(ref, &placement, &index, false) != Err_Success)
        return Err_NotApplicable;
    const auto* view = column.getDocument()->getElementAs<DBViewPlan>(viewId);
    if (!view)
        return Err_NotApplicable;
    Owner<GCurve> center;
    if (const Err err = getSlantedColumnCenterLine(&column, view, placement, index, &center))
        return err;
    const Owner<GCurve> flat = projectCurveOnToPlane(*center, plane);
    // A projected curve need not be straight, and only a line fits the output.
    const auto* straight = asKindOf<GLine>(flat.get());
    if (!straight)
        return Err_NotApplicable;
    line->assign(*straight);
    return Err_Success;
}

// ---- Faces divided by a cut, which represent the whole face together ---------------------------------------------

const Face* findOtherHalf(const FamilyInstance& instance, int faceId) {
    const GeomStepList& steps = instance.getGeomSteps();
    const auto* cut = asKindOf<CutPairGStep>(steps.findGStep(instance.getGeomGeneratorIdFromId(faceId)));
    FaceHist history;
    // A face that still has geometry under its own id needs no substitute.
    if (!cut || instance.getGeometryFromId(faceId) ||
        !cut->getFaceHistForIdAndType(faceId, FaceHistoryKind::CopiedFace, &history))
        return nullptr;
    // The halves agree in type and key 1 and differ in key 2. For a face with keys (7, 1), an
    // entry (7, 2) of the same type matches, while (8, 2) and the face's own entry don't. The
    // first match is used.
    for (MatchingFaceTableIter it(*cut); !it.isDone(); it.increment()) {
        const FaceHist other = it.getFaceHist();
        if (other.getType() == history.getType() && other.getKey(1) == history.getKey(1) &&
            other.getKey(2) != history.getKey(2))
            return asKindOf<Face>(it.getNode());
    }
    return nullptr;
}

Owner<GCurve> getBoundedTrace(const Face& face, const Plane& plane) {
    Owner<GCurve> trace;
    // Only a face that runs along the normal of the plane appears there as a curve instead of an
    // area, and only lines and arcs are supported.
    if (!face.isParallelToVec(plane.getNorm()) ||
        projectSurfEnvToCurve(*face.getSurface(), plane, &trace) != Err_Success ||
        !(asKindOf<GLine>(trace.get()) || asKindOf<GArc>(trace.get())))
        return nullptr;
    // The limits start crossed, so a face without edges leaves a negative length and is rejected
    // below. With points at parameters 2.0, 5.0 and 3.0, the trace is bounded to 2.0 through 5.0.
    double least = 1e30, greatest = -1e30;
    Arr<Edge*> edges;
    face.getEdges(&edges);
    for (const Edge* edge : edges)
        for (int i = 1; i <= edge->getNumInnerPnts() + 1; ++i) {
            XYZ foot;
            double param = 0.0;
            if (trace->projectPoint(edge->getEdgePntXyz(i), &foot, &param) != Err_Success)
                return nullptr;
            least = std::min(least, param);
            greatest = std::max(greatest, param);
        }
    if (greatest - least < kVecTolerance || trace->boundCurve(least, greatest) != Err_Success)
        return nullptr;
    return trace;
}

}  // namespace

Err FamilyInstance::getEffectiveSegInPlane_(const SegInPlaneRef& ref, const Plane& plane, ElementId viewId, GLine* line,
                                            GArc* arc, Owner<GCurve>* curve, Arr<Atom>* atoms) const {
    // The base class goes first, and its answer stands unless it is Err_NotApplicable, even if it
    // is another error.
    const Err ofElement = InsertableInst::getEffectiveSegInPlane_(ref, plane, viewId, line, arc, curve, atoms);
    const GeomRef* geomRef = ref.getGeomRef(0);
    if (ofElement != Err_NotApplicable || !geomRef)
        return ofElement;
    if (getColumnSymbolLine(*this, *geomRef, plane, viewId, line) == Err_Success)
        return Err_Success;
    if (isASlantedColumnSnapReference(*geomRef))
        return Err_Failure;  // its number must not be mistaken for that of a face
    // Requests for atoms and references with intermediate tags are not looked up among divided
    // faces.
    const Face* face =
        atoms || !geomRef->getIntermediateTags().empty() ? nullptr : findOtherHalf(*this, geomRef->getGeomTag());
    Owner<GCurve> trace = face ? getBoundedTrace(*face, plane) : Owner<GCurve>();
    if (!trace)
        return Err_NotApplicable;
    const auto* straight = asKindOf<GLine>(trace.get());
    const auto* round = asKindOf<GArc>(trace.get());
    // The first output given, in the order line, arc, curve, decides what is wanted, and the trace
    // isn't converted. If a line is asked for and the trace is an arc, the result is
    // Err_NotApplicable.
    if (line && straight)
        line->assign(*straight);
    else if (!line && arc && round)
        *arc = *round;
    else if (!line && !arc && curve)
        *curve = std::move(trace);
    else
        return Err_NotApplicable;
    return Err_Success;
}
