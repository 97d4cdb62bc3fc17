/*
 * Finds the solids in an element's graphics and pairs each with its transform to the model.
 * makeElemGeometries gets graphics and placement from the element's RegenHelper, searches them as
 * a detailed 3D view and keeps pointers into them, so the results don't own their solids. Face
 * histories take another path, through the geometry step that generated the face.
 */
#include "TovelDB/Regeneration/ElemGeometry.h"

#include "Formex/Geometry.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenHelper.h"

void ElemGeometry::makeElemGeometries(const Element* element, OwnerArr<ElemGeometry>* geometries,
                                      GStepType::Enum afterList) {
    const GRep* grep = nullptr;
    Trf placement;
    if (!element ||
        !element->getRegenHelper()->getGRepAndTrfFromElementForElemGeometryData(&grep, &placement, afterList))
        return;
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    parseForGeometryIn3d(grep, &solids, &trfs, placement);
    // The search fills both arrays in parallel: trfs[i] belongs to solids[i].
    for (int i = 0; i < solids.size(); ++i)
        geometries->append(new ElemGeometry(element->getId(), solids[i], trfs[i]));
}

void parseForGeometryIn3d(const GNode* graphics, Arr<const Geometry*>* solids, Arr<Trf>* trfs, const Trf& base) {
    const GFilterTestData view(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Detailed);
    parseForGeometry(graphics, view, solids, trfs, base);
}

Owner<Geometry> ElemGeometry::makeModelGeometry() const {
    Owner<Geometry> copy = m_geometry->copy();
    // Only the copy is moved, since other instances may use the same solid. The result is null if
    // the transform fails.
    return copy->transform(m_trf) == Err_Success ? std::move(copy) : nullptr;
}

bool getFaceHistForId(const Element* element, int faceId, FaceHist* history) {
    const GeomStep* step =
        element ? element->getGeomSteps().findGStep(element->getGeomGeneratorIdFromId(faceId)) : nullptr;
    return step && step->getFaceHistForId(faceId, history);
}
