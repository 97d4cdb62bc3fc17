// The references of instances for dimensions, snapping and tags of other modules.
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Mullara/CurtainGridLine.h"
#include "Pictal/GCurve.h"
#include "Pictal/GRep.h"
#include "Placement/SnapReferences.h"
#include "Selvo/CutFaceTags.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"

using Access = DLLAccess_TarnholdImpl;

// Answers queries about wall centers, family instances and the openings that instances cut into a
// host. The snapping, spot elevation and symbol curve queries delegate to the user data that
// getUserData finds, and return Err_NotApplicable when there is none. The insert query starts from
// graphics instead: it goes from the cut faces of the host to the faces beside them, on to the
// instance that made the opening, and ends at the reference faces of that instance's type.
bool Access::isWallCenterReference(const ADocument* doc, const GeomRef& ref) {
    const Element* element = doc->getElement(ref.getElementId());
    if (const auto* instance = asKindOf<const FamilyInstance>(element))
        return isCenterReference(instance, ref);
    if (const auto* wall = asKindOf<const VWall>(element))
        return ref.getGeomTag() == wall->getCenterFaceId_() || ref.getGeomTag() == wall->getCoreCenterFaceId_() ||
               ref.getGeomTag() == wall->getGeomCenterFaceId_();
    return asKindOf<const CurtainGridLine>(element);
}

// ---- References by kind of instance -----------------------------------------------------------------------------

namespace {

const FamInstUserData* getUserData(const Element* element) {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    return instance ? instance->getFamInstUserData() : nullptr;
}

// Both public variants end here and differ only in the location they pass. Null arguments are
// refused first, so Err_NotApplicable means an existing element that is no family instance or has
// no user data.
Err getSpotElevation(const Element* element, SpotElevationLocation::Enum location, bool flag, double value,
                     double* elevation) {
    if (!element || !elevation)
        return Err_InvalidInput;
    const FamInstUserData* data = getUserData(element);
    // The static_cast holds because getUserData returns non-null only for a FamilyInstance.
    return data ? data->getSpotElevation(static_cast<const FamilyInstance*>(element), location, flag, value, elevation)
                : Err_NotApplicable;
}

}  // namespace

Err Access::getGeomRefsFor3DSnapping(const Element* element, Arr<GeomRef>* refs) {
    if (!refs)
        return Err_InvalidInput;
    const FamInstUserData* data = getUserData(element);
    if (!data)
        return Err_NotApplicable;
    data->getGeomRefsFor3DSnapping(element, *refs);
    return Err_Success;
}

Err Access::getSpotElevationLocation0(const Element* element, bool flag, double value, double* elevation) {
    return getSpotElevation(element, SpotElevationLocation::Location0, flag, value, elevation);
}
Err Access::getSpotElevationLocation1(const Element* element, bool flag, double value, double* elevation) {
    return getSpotElevation(element, SpotElevationLocation::Location1, flag, value, elevation);
}

Err Access::getCutStickSymbolCurve(const Element* element, const DBView* view, Owner<GCurve>* curve) {
    if (!element || !view)
        return Err_InvalidInput;
    const FamInstUserData* data = getUserData(element);
    if (!data || !element->getCurveDriver())
        return Err_NotApplicable;
    return data->getCutStickSymbolCurve(static_cast<const FamilyInstance*>(element), view, *curve);
}

// ---- Inserts of a host cut by the view --------------------------------------------------------------------------

namespace {

// Faces adjacent to the section of the host: its sides, and the reveals of its openings.
Arr<const Face*> getFacesBesideCuts(const Geometry& solid) {
    // A face that shares several edges with cut faces is listed once per edge, so callers must
    // cope with repeats.
    Arr<const Face*> faces;
    for (int i = 0; i < solid.getNumFaces(); ++i) {
        const Face* cut = solid.getFace(i);
        if (!CutFaceTags::contains(cut->getTag()))
            continue;
        Arr<Edge*> edges;
        cut->getEdges(&edges);
        for (const Edge* edge : edges)
            if (const Face* beside = edge->getOtherFace(cut))
                faces.append(beside);
    }
    return faces;
}

bool facesAlong(const Face& face, const XYZ& direction) {
    const auto* plane = asKindOf<const Plane>(face.getSurface());
    return plane && vecsAreParallel(plane->getNorm(), direction);
}

// The instance whose opening created this face; null if the face belongs to the host itself.
const FamilyInstance* findInsertOfFace(const Element& host, const Face& face) {
    // The face tag gives the generator id, that gives the geometry step, and a cutout step knows
    // the id of its insert. A face made by another kind of step fails the cast and yields null.
    const auto* cut = asKindOf<const WallCutoutGStepBase>(
        host.getGeomSteps().findGStep(host.getGeomGeneratorIdFromId(face.getTag())));
    return cut ? host.getDocument()->getElementAs<FamilyInstance>(cut->getInsertId()) : nullptr;
}

}  // namespace

Err Access::getInsertReferenceFacesInView(const DBView* view, const Element* host, bool middlesOnly,
                                          const XYZ& direction, OwnerArr<SegInPlaneRef>* refs) {
    // Held until the function returns, since solid and the faces taken from it are plain pointers
    // obtained through these graphics.
    const Owner<GRep> graphics = refs && view && host ? view->getGRep(host) : nullptr;
    const Geometry* solid = graphics ? graphics->getGeometry() : nullptr;
    if (!solid)
        return Err_Failure;
    XYZ towardsEye;
    view->getViewDirections(nullptr, nullptr, &towardsEye);
    // Perpendicular to both direction and the line of sight. With towardsEye (0,0,1) and direction
    // (0,1,0) it is (1,0,0), so only planar faces with normals along x are examined below.
    const XYZ along = vecCross(direction, towardsEye);
    const Arr<int> refFaces = middlesOnly ? Arr<int>{1} : Arr<int>{0, 2};  // faces of the type, across its width
    kvo::Set<ElementId> met;
    for (const Face* face : getFacesBesideCuts(*solid)) {
        const FamilyInstance* insert = facesAlong(*face, along) ? findInsertOfFace(*host, *face) : nullptr;
        const FamilySymbol* type = insert ? insert->getComputedSymbol() : nullptr;
        // Both reveals of an opening lead to the same insert. The set lets only the first one
        // through, so the references of an insert are not appended twice.
        if (!type || !met.insert(insert->getId()).second)
            continue;
        for (const int index : refFaces) {
            const Face* refFace = type->getRefFace(index);
            const auto* plane = refFace ? asKindOf<const Plane>(refFace->getSurface()) : nullptr;
            // The normal is in type coordinates and must be turned with the instance before it is
            // compared. For an insert rotated by 90 degrees about z, (1,0,0) becomes (0,1,0) and
            // doesn't match an along of (1,0,0).
            if (plane && vecsAreParallel(insert->getTrf().mapVector(plane->getNorm()), along))
                refs->append(new GeomSegInPlaneRef(GeomRef(insert->getId(), type->getRefFaceId(index), true)));
        }
    }
    // Finding no insert also counts as success and leaves refs as it was.
    return Err_Success;
}
