// A plane used to place and measure other elements: a level, a reference plane or a grid. Everything is derived from
// its frame: X and Y are in the plane, Z is the normal.
#pragma once
#include "Ostrel/AString.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class Plane;
class Surface;

class DatumPlane : public Element {
    A_CLASS(DatumPlane)
public:
    ~DatumPlane() override;

    XYZ getNrmVec() const;
    XYZ getOrigin() const;
    const Trf& getFrame() const { return m_frame; }

    // Returns the plane and, if requested, the two ends of its line in plan.
    Err getDatumPlane(Plane* plane, XYZ* bubbleEnd, XYZ* freeEnd) const;
    const Surface* getSurface() const;

    // Takes ownership of the plane and its bounds, if any. `touch` notifies dependent elements.
    void acquireSurface(Owner<Surface> surface, bool touch);
    bool hasOwnSurface() const { return bool(m_oSurface); }

    // The plane can only be referenced as a whole, so it has a single reference.
    int getRefFaceId() const { return -1; }
    GeomRef getGeomRef() const;
    Atom atom() const;

    const AString& getDatumName() const { return m_name; }
    void setDatumName(const AString& name);

    // Rotates or moves the plane and notifies dependent elements. Err_InvalidInput if a coordinate is out of range.
    Err transformDatum(const Trf& trf, Arr<Atom>* atoms);

    // Element
    const AString& getName(AString* name) const override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) override;
    Err getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const override;
    Err getUnderlyingRefPlane(const SegInPlaneRef& ref, const double* direction, const Plane* sketchPlane, Plane* plane,
                              Arr<Atom>* parents) const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    void dumpElem(ADumpContext& out, bool full) const override;

protected:
    DatumPlane();
    DatumPlane(ADocument* doc, ElementId view, const XYZ& cutVec, const XYZ& from, const XYZ& to, const AString& name);

    void setFrame(const Trf& frame);
    void fieldsReplaced_() override;
    virtual Owner<FamilyHelper> createFamilyHelper();

private:
    Trf m_frame;
    XYZ m_cutVec;
    XYZ m_bubbleEnd;
    XYZ m_freeEnd;
    AString m_name;
    ElementId m_viewId;
    Owner<Surface> m_oSurface;                 // with its own bounds; null for an unbounded plane
    mutable Owner<Surface> m_oDerivedSurface;  // created from the frame on demand
    mutable Owner<FamilyHelper> m_oFamilyHelper;
};
