// The faces of its host between which an insert stands.
#define A_SOURCE "Elem\\FamInst"
#include "Formex/Face.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Placement/PlacementAdjustments.h"
#include "Types/FamilySymbol.h"
#include "Wallix/FaceWall.h"
#include "Wallix/SketchedHost.h"

namespace {

struct HostFaceIds {
    Element* m_element = nullptr;  // whose faces they are
    int m_ids[2] = {-1, -1};       // as the host sees them: where inserts stand, and opposite
};

Err findHostFaces(const FamilyInstance& instance, const InplaceInsertionHelper* place, Element* host,
                  const XYZ* testPoint, HostFaceIds* found) {
    auto* drawnInPlace = asKindOf<FamilyInstance>(host);
    if (drawnInPlace || asKindOf<FaceWall>(host)) {
        if (!place)
            return A_WARNED(Err_Failure, "InplaceInsertionHelper not initialized");
        *found = {drawnInPlace ? drawnInPlace->getComputedSymbol() : host,
                  {place->getFaceId(), place->getOtherFaceId()}};
        return found->m_element ? Err_Success : Err_Failure;
    }
    const auto* hostObject = asKindOf<HostObj>(host);
    if (!hostObject)
        return A_WARNED(Err_Failure, "Unknown host type!");
    Arr<XYZ> points;
    if (testPoint)
        points.append(*testPoint);
    else if (asKindOf<RoofBase>(host))
        getInsertTestPoints(&instance, hostObject, nullptr, &points);
    XYZ origin;
    instance.getInstanceOrigin(&origin, true);
    found->m_element = host;
    for (int side : {0, 1})
        found->m_ids[side] = hostObject->getFaceIdForInsert(side, &origin, nullptr, points.empty() ? nullptr : &points);
    return Err_Success;
}

}  // namespace

// The test point, which may be null, must lie on both faces.
Err FamilyInstance::getInsertionFacesForHost(Element* host, Arr<Face*>* faces, Arr<const Face*>* constFaces,
                                             const XYZ* testPoint) const {
    if (!A_ASSERT(faces || constFaces))
        return Err_Failure;
    if (faces)
        *faces = {nullptr, nullptr};
    if (constFaces)
        *constFaces = {nullptr, nullptr};
    HostFaceIds found;
    if (findHostFaces(*this, m_pInplaceInsertionHelper.get(), host, testPoint, &found))
        return Err_Failure;
    for (int side : {0, 1}) {
        const int id = found.m_ids[side], index = flippedY() ? 1 - side : side;
        Face* face = faces && id != -1 ? asKindOf<Face>(found.m_element->getGeometryFromIdForWrite(id)) : nullptr;
        const Face* constFace =
            constFaces && id != -1 ? asKindOf<const Face>(found.m_element->getGeometryFromId(id)) : nullptr;
        if ((faces && !face) || (constFaces && !constFace)) {
            if (faces)
                faces->clear();
            if (constFaces)
                constFaces->clear();
            return Err_Failure;
        }
        if (faces)
            (*faces)[index] = face;
        if (constFaces)
            (*constFaces)[index] = constFace;
    }
    return Err_Success;
}
