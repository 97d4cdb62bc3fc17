/*
 * Derives the frame and extents of a curtain grid from a referenced face each time they are
 * needed, and stores only the reference. getGridFace does this work, and create runs it once as a
 * test before the new element enters the document. The type passes the same check at creation and
 * in changeTypeIdImpl. Because the face belongs to another element, that element is entered as a
 * parent for both regeneration and deletion.
 */
#include "Mullara/CurtaSystem.h"

#include "Formex/CurveLoop.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Mullara/CurtainIds.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Wallix/HostObjAttr.h"

#include <algorithm>

A_CLASS_DEF(CurtaSystem, HostObj, A_CREATE)
A_FIELDS(CurtaSystem, 1, A_F(m_face))

CurtaSystem::CurtaSystem(ADocument* doc, const GeomRef& face, ElementId typeId) : HostObj(doc, typeId), m_face(face) {
    setCategoryId(OST_CurtaSystem);
}

static bool isTypeOfSystems(const ADocument& doc, ElementId typeId) {
    const auto* type = doc.getElementAs<HostObjAttr>(typeId);
    return type && type->hasCurtainGrid() && type->getCategoryId() == OST_CurtaSystem;
}

CurtaSystem* CurtaSystem::create(ADocument* doc, const GeomRef& face, ElementId typeId) {
    if (!isTypeOfSystems(*doc, typeId))
        return nullptr;
    Owner<CurtaSystem> system(new CurtaSystem(doc, face, typeId));
    Trf frame;
    double spans[2][2];
    // The frame and spans are discarded here. The call only proves that the face can carry a grid,
    // while the Owner still holds the system.
    if (!system->getGridFace(&frame, spans))
        return nullptr;
    doc->addElement(system.get());
    return system.release();
}

// On horizontal faces, horizontal lines run along the X axis of the plane; otherwise along X.
bool CurtaSystem::getGridFace(Trf* frame, double (*spans)[2]) const {
    const Element* carrier = getDocument()->getElement(m_face.getElementId());
    Trf placement;
    bool isPlaced = false;
    const auto* found = carrier ? asKindOf<Face>(getGNodeFromGeomRef(carrier, m_face, &placement, &isPlaced)) : nullptr;
    Plane plane;
    // The plane is requested last because that needs a carrier, and a null carrier has already
    // left `found` null.
    if (!found || !found->isPlanar() || !found->getFirstLoop() || found->getFirstLoop()->getUses().size() != 4 ||
        carrier->getPlaneFromGeomRef(m_face, &plane, nullptr))
        return false;
    // The placement is applied to a copy, so the carrier's own face stays where it is.
    const Owner<Face> face = found->copy();
    if (isPlaced && face->transformIsolatedFace(placement))
        return false;
    const auto& uses = face->getFirstLoop()->getUses();
    const XYZ normal = face->getNormal(uses[0].start());
    // For a normal of (0, -1, 0), X becomes (1, 0, 0) and the Z axis of the frame (0, 0, 1), so Z
    // runs up the face and Y points against the normal. On a horizontal face the product is zero,
    // and the plane supplies X.
    XYZ x = vecCross({0, 0, 1}, normal);
    if (vecUnit(&x))
        x = plane.getX();
    *frame = Trf(x, vecCross(vecCross(normal, x), x), vecCross(normal, x), plane.getOrigin());
    for (int axis : {0, 1}) {
        spans[axis][0] = 1e30;
        spans[axis][1] = -1e30;
    }
    const Trf inFace = frame->invert();
    Arr<XYZ> corners;
    for (const EdgeUse& use : uses) {
        corners.push_back(inFace.mapPoint(use.start()));
        for (int axis : {0, 1}) {
            const double at = axis ? corners[corners.size() - 1].z : corners[corners.size() - 1].x;
            spans[axis][0] = std::min(spans[axis][0], at);
            spans[axis][1] = std::max(spans[axis][1], at);
        }
    }
    // If a rectangle is aligned with the grid, each of its sides has both ends on one edge of the box.
    for (int i = 0; i < 4; ++i) {
        // A side of (5, 0) passes. A side of (3, 4) has 3 as its smaller part, so a rectangle
        // turned against the grid is refused.
        const XYZ side = corners[(i + 1) % 4] - corners[i];
        if (std::min(std::abs(side.x), std::abs(side.z)) > kVecTolerance)
            return false;
    }
    return spans[0][1] > spans[0][0] + kVecTolerance && spans[1][1] > spans[1][0] + kVecTolerance;
}

// Types without a grid are refused, because nothing would be left.
Err CurtaSystem::changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) {
    return isTypeOfSystems(*getDocument(), newTypeId) ? HostObj::changeTypeIdImpl(newTypeId, out, resetDoorFlip)
                                                      : Err_InvalidInput;
}

void CurtaSystem::addBodyParents(Arr<Atom>* parents) const {
    // The body waits for the finished carrier, since getGridFace reads its geometry.
    parents->push_back(Atom(AtomType::Finish, m_face.getElementId()));
}

void CurtaSystem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                     DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    parents->insert(m_face.getElementId());
    parents->insert(getTypeId());
    HostObj::addDeletionParents(args, parents, dependencies, referenced);
}
