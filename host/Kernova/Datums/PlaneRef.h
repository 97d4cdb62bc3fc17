// What a sketch plane is based on: a datum plane, a planar face of an element, or nothing (a free plane).
#pragma once
#include "Ostrel/AObject.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/GeomRef.h"

class Atom;
class ControlledConstDocAccess;
class DatumPlane;
class Plane;

class PlaneRef : public AObject {
    A_CLASS(PlaneRef)
public:
    // Returns the frame of the referenced plane, or an error if the reference is lost.
    virtual Err getFrame(const ControlledConstDocAccess& doc, Trf* frame) const = 0;
    virtual const GeomRef* getDefiningGeomRef() const { return nullptr; }
    virtual ElementId getRefElemId() const { return ElementId(); }
    virtual bool isFree() const { return false; }
    virtual void addRefAtoms(Arr<Atom>*, const ControlledConstDocAccess&) const {}

    Err getPlane(const ControlledConstDocAccess& doc, Plane* plane) const;
};

// A free plane: its position is defined by the sketch plane alone, and nothing moves it.
class DummyPlaneRef : public PlaneRef {
    A_CLASS(DummyPlaneRef)
public:
    DummyPlaneRef() = default;
    explicit DummyPlaneRef(const Trf& frame) : m_frame(frame) {}

    Err getFrame(const ControlledConstDocAccess& doc, Trf* frame) const override;
    bool isFree() const override { return true; }

private:
    Trf m_frame;
};

// A plane or planar face identified by a geometry reference.
class GeomPlaneRef : public PlaneRef {
    A_CLASS(GeomPlaneRef)
public:
    GeomPlaneRef() = default;
    explicit GeomPlaneRef(const GeomRef& ref) : m_ref(ref) {}

    Err getFrame(const ControlledConstDocAccess& doc, Trf* frame) const override;
    const GeomRef* getDefiningGeomRef() const override { return &m_ref; }
    ElementId getRefElemId() const override { return m_ref.getElementId(); }
    void addRefAtoms(Arr<Atom>* atoms, const ControlledConstDocAccess& doc) const override;

private:
    GeomRef m_ref;
};

// The plane of a face, in the coordinates used for elements placed on it. They start at the frame of the body, so the
// edges of the face can be dragged without moving these elements. Left-handed for a mirrored body.
Plane makePlaneInFace(const Trf& body, const XYZ& point, const XYZ& normal);

// 1, or -1 for a mirrored body whose curved faces are rebuilt and measure their angles in the opposite direction. 0 for
// bodies that keep their faces when mirrored, such as those of components, and for bodies whose planes don't show it.
int getHandOfBody(const Element& element);

Owner<PlaneRef> newOnDatumPlaneRef(const DatumPlane* plane);
Owner<PlaneRef> newGeomOnPlaneRef(const GeomRef& ref, ElementId view = ElementId());
