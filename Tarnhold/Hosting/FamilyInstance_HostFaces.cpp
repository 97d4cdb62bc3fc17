// The two host faces on either side of an insert.
#define A_SOURCE "Elem\\FamInst"
#include "Formex/Face.h"
#include "Hosting/InplaceHosting.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Placement/PlacementAdjustments.h"
#include "Types/FamilySymbol.h"
#include "Wallix/FaceWall.h"
#include "Wallix/SketchedHost.h"

namespace {

// Finds the pair of host faces around an insert in two stages: first their ids and the element
// that owns them, then the faces themselves. For in-place families and face walls, findHostFaces()
// takes the ids from the insert's InplaceInsertionHelper; other hosts are asked for them with the
// insert's origin. putFaces() then looks up the same ids once for writing and once for reading, in
// whichever arrays the caller gave.
struct HostFaceIds {
    Element* m_element = nullptr;  // that has the faces
    int m_ids[2] = {-1, -1};       // for the host: the face with the inserts, and the opposite one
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
    // Stays empty for a host other than a roof when there is no test point; the host then gets
    // null instead of an empty array.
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

// Returns both faces or none, in reverse order for a flipped insert.
template <class AnyFace, class Find>
Err putFaces(const HostFaceIds& found, bool isFlipped, Find find, Arr<AnyFace*>* faces) {
    if (!faces)
        return Err_Success;
    *faces = {nullptr, nullptr};
    // With ids {12, 15}, a flipped insert gets the faces in the order {15, 12}.
    for (int side : {0, 1}) {
        const int id = found.m_ids[side];
        AnyFace* face = id == -1 ? nullptr : asKindOf<AnyFace>(find(id));
        // The second side can fail after the first was stored, so the array is cleared and the
        // caller never gets half a pair.
        if (!face) {
            faces->clear();
            return Err_Failure;
        }
        (*faces)[isFlipped ? 1 - side : side] = face;
    }
    return Err_Success;
}

}  // namespace

// The test point, which may be null, must be on both faces.
Err FamilyInstance::getInsertionFacesForHost(Element* host, Arr<Face*>* faces, Arr<const Face*>* constFaces,
                                             const XYZ* testPoint) const {
    HostFaceIds found;
    if (!A_ASSERT(faces || constFaces) || findHostFaces(*this, getPlaceInShape(*this), host, testPoint, &found))
        return Err_Failure;
    const auto toChange = [&](int id) { return found.m_element->getGeometryFromIdForWrite(id); };
    const auto toRead = [&](int id) { return found.m_element->getGeometryFromId(id); };
    const Err err = putFaces(found, flippedY(), toChange, faces);
    // If the faces to change can't be found, constFaces is left as it was.
    return err ? err : putFaces(found, flippedY(), toRead, constFaces);
}
