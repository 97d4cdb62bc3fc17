// Extrudes the faces to prisms and combines these like solids. The upper cap is the result.
#include "Formex/FaceBooleans.h"

#include "Formex/CurveLoop.h"
#include "Formex/Edge.h"
#include "Formex/GeomEdit.h"
#include "Formex/Solids.h"
#include "Pictal/GCurve.h"

namespace {
// The body spans low to high along the normal, measured from the plane of the face. A non-zero Err
// from the extrusion turns into a null prism.
Owner<Geometry> raise(const Face& face, const XYZ& normal, GeomGenerator* generator, double low, double high) {
    OwnerArr<CurveLoop> loops;
    for (int i = 0; i < face.getNumLoops(); ++i) {
        loops.append(new CurveLoop);
        for (const EdgeUse& use : face.getLoop(i)->getUses())
            loops[i]->append(use.edge->convertToCrv(&face));
    }
    Owner<Geometry> prism(new Geometry);
    prism->setGenerator(generator);
    return extrudeLoops(prism.get(), loops, normal, low, high) ? nullptr : std::move(prism);
}
}  // namespace

Err replaceByBoolean(Face* face, const Face& other, BooleanOperation::Enum operation) {
    if (!face || face->getGeometry() || !face->isPlanar() || !face->getNumLoops())
        return Err_InvalidInput;
    const XYZ normal = face->getNormal(XYZ());
    const bool isUnion = operation == BooleanOperation::Union;
    // Declared before the prisms, so that the generators are destroyed after them.
    LocalGeomGenerator generator, otherGenerator;
    Owner<Geometry> prism = raise(*face, normal, &generator, -1, 0);
    // A subtracted prism is longer, so that only its sides intersect. For a union, both must end in the same plane.
    Owner<Geometry> tool = raise(other, normal, &otherGenerator, isUnion ? -1 : -2, isUnion ? 0 : 1);
    if (!prism || !tool)
        return Err_ModelingFailed;
    const FaceHist capHistory(FaceHistoryKind::SweepCap, 1);
    const int cap = generator.getFaceId(capHistory), otherCap = otherGenerator.getFaceId(capHistory);
    if (Err err = booleanSolidsAbsorbSecondOperand(prism.get(), std::move(tool), operation))
        return err;
    // Null if nothing of the cap is left, for instance if a difference removes the whole face.
    Face* result = prism->getFaceWithTag(cap);
    if (!result)
        return Err_Failure;
    // After a union, the area gained from the other face can still be a separate face in the upper
    // plane, named as a copy of the tool's cap. Joining it first gives the result loops that
    // enclose both areas.
    if (Face* rest = prism->getFaceWithTag(generator.getFaceId(FaceHist(FaceHistoryKind::CopiedFace, otherCap)));
        rest && isUnion)
        GeomEdit(*prism).joinFaces(result, rest);
    // The prism ends with this function, so the boundary is taken from a copy that stands alone.
    GeomEdit::takeBoundary(face, result->standAloneCopy());
    return Err_Success;
}
