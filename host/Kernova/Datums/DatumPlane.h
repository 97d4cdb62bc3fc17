// A plane that other elements are placed and measured by: a level, a reference plane or a grid.
// Its frame is the truth: X and Y lie in the plane, Z is the normal; everything else is derived from it.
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

    // The plane, and the two ends of its line in plan when asked for.
    Err getDatumPlane(Plane* plane, XYZ* bubbleEnd, XYZ* freeEnd) const;
    const Surface* getSurface() const;

    // Takes the plane, and its bounds when it has some; `touch` tells the elements that follow.
    void acquireSurface(Owner<Surface> surface, bool touch);
    bool hasOwnSurface() const { return bool(m_oSurface); }

    // The plane is referred to as a whole, so that it has one reference only.
    int getRefFaceId() const { return -1; }
    GeomRef getGeomRef() const;
    Atom atom() const;

    const AString& getDatumName() const { return m_name; }
    void setDatumName(const AString& name);

    // Turns or shifts the plane and tells the elements that follow it; Err_InvalidInput when a number is not a length.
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
    Owner<Surface> m_oSurface;                 // with bounds of its own; null for an endless plane
    mutable Owner<Surface> m_oDerivedSurface;  // made from the frame when asked for
    mutable Owner<FamilyHelper> m_oFamilyHelper;
};
