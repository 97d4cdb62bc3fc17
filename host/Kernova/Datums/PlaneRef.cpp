#include "Kernova/Datums/PlaneRef.h"

#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Instances/Instance.h"
#include "Mullara/GridPlace.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "Wallix/HostObj.h"

#include <cmath>

A_CLASS_DEF(PlaneRef, AObject, A_ABSTRACT)
A_FIELDS(PlaneRef, 1)
A_CLASS_DEF(DummyPlaneRef, PlaneRef, A_CREATE)
A_FIELDS(DummyPlaneRef, 1, A_F(m_frame))
A_CLASS_DEF(GeomPlaneRef, PlaneRef, A_CREATE)
A_FIELDS(GeomPlaneRef, 1, A_F(m_ref))

Err PlaneRef::getPlane(const ControlledConstDocAccess& doc, Plane* plane) const {
    Trf frame;
    const Err err = getFrame(doc, &frame);
    if (err == Err_Success)
        *plane = Plane(frame);
    return err;
}

Err DummyPlaneRef::getFrame(const ControlledConstDocAccess&, Trf* frame) const {
    *frame = m_frame;
    return Err_Success;
}

// Elements on the faces of an instance move with it, but must stay where they are when a beam gets longer or a panel is
// resized by its grid. The frames of beams and panels are at their centre, which moves in these cases, so positions are
// measured from the beam's line or the grid's origin instead.
static void countFromFixedPoint(const Element& element, Trf* frame) {
    if (!asKindOf<const Instance>(&element))
        return;
    const CurveDriver* driver = element.getCurveDriver();
    const auto* line = driver ? asKindOf<const GLine>(driver->getCurve()) : nullptr;
    const XYZ normal = frame->getZ();
    if (line && almostEqual(vecDot(line->getDirection(), normal), 0.0))
        frame->setOrigin(frame->getOrigin() +
                         vecDot(line->getOrigin() - frame->getOrigin(), line->getDirection()) * line->getDirection());
    DLLAccess_Tarnhold* families = DLLAccess_Tarnhold::getInstance();
    const GridPlace* place = families ? families->getGridPlace(&element) : nullptr;
    const auto* host = place && place->isCell() ? element.getDocument()->getElementAs<HostObj>(place->hostId) : nullptr;
    Trf grid;
    double spans[2][2];
    if (host && host->getGridFace(&grid, spans)) {
        const XYZ way = grid.getOrigin() - frame->getOrigin();
        frame->setOrigin(frame->getOrigin() + way - vecDot(way, normal) * normal);
    }
}

Err GeomPlaneRef::getFrame(const ControlledConstDocAccess& doc, Trf* frame) const {
    const Element* element = doc->getElement(m_ref.getElementId());
    Plane plane;
    if (!element || element->getPlaneFromGeomRef(m_ref, &plane, nullptr) != Err_Success)
        return Err_Failure;
    *frame = plane.getFrame();
    countFromFixedPoint(*element, frame);
    return Err_Success;
}

void GeomPlaneRef::addRefAtoms(Arr<Atom>* atoms, const ControlledConstDocAccess& doc) const {
    const Element* element = doc->getElement(m_ref.getElementId());
    if (element)
        element->getPlaneFromGeomRef(m_ref, nullptr, atoms);
}

// The axes of a vertical face turn with its normal. Faces that look up or down use the axes of the body.
Plane makePlaneInFace(const Trf& body, const XYZ& point, const XYZ& normal) {
    const XYZ origin = body.getOrigin() + vecDot(point - body.getOrigin(), normal) * normal;
    const double hand = body.det() < 0.0 ? -1.0 : 1.0;
    XYZ x = body.getX() - vecDot(body.getX(), normal) * normal;
    if (std::fabs(normal.z) < 0.5 || vecUnit(&x))
        x = hand * getOrientedOrthoVecFrom(normal);
    return Plane(x, hand * vecCross(normal, x), normal, origin);
}

int getHandOfBody(const Element& element) {
    const Geometry* solid = asKindOf<Instance>(&element) ? nullptr : element.getGeometry();
    Plane plane;
    for (int i = 0; solid && i < solid->getNumFaces(); ++i)
        if (const Face* face = solid->getFace(i);
            face->isPlanar() && !element.getPlaneFromGeomRef(GeomRef(element.getId(), face->getTag()), &plane, nullptr))
            return plane.getFrame().det() < 0.0 ? -1 : 1;
    return 0;
}

Owner<PlaneRef> newOnDatumPlaneRef(const DatumPlane* plane) { return newGeomOnPlaneRef(plane->getGeomRef()); }

Owner<PlaneRef> newGeomOnPlaneRef(const GeomRef& ref, ElementId) { return Owner<PlaneRef>(new GeomPlaneRef(ref)); }
