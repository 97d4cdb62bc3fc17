// References from dimensions, sketches and planes to the geometry of other elements. A reference identifies geometry by
// its GeomRef; the position is computed on every call.
#pragma once
#include "Ostrel/AObject.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/GeomRef.h"

class Atom;
class ControlledConstDocAccess;
class ElementEvaluator;
class GCurve;
class GLine;
class Plane;

class Ref : public AObject {
    A_CLASS(Ref)
public:
    // The reference that is measured; null if there is none.
    virtual const GeomRef* getDefiningGeomRef() const { return getNumGeomRefs() > 0 ? getGeomRef(0) : nullptr; }
    virtual int getNumGeomRefs() const { return 0; }
    virtual const GeomRef* getGeomRef(int) const { return nullptr; }
    virtual GeomRef* getGeomRefForWrite(int) { return nullptr; }

    void addRefAtoms(Arr<Atom>* atoms, const ControlledConstDocAccess& doc) const;

    // All atoms that must be up to date before a regeneration step can read the position of the referenced geometry.
    void addPositionAtoms(Arr<Atom>* atoms, const ControlledConstDocAccess& doc) const;

    // The atoms that change when the referenced geometry moves.
    static void addRefAtoms(const GeomRef& ref, Arr<Atom>* atoms, const ControlledConstDocAccess& doc);
};

// A reference that appears as a line in a plane: a plane or face intersected with it, or an edge or curve projected
// into it.
class SegInPlaneRef : public Ref {
    A_CLASS(SegInPlaneRef)
public:
    ElementId getElementId() const;

    // The line in the plane. `view` is the view in which it is drawn, or -1.
    virtual Err getSeg(const Plane& plane, const ControlledConstDocAccess& doc, GLine* line, ElementId view) const = 0;

    // The same for a given measuring direction: for a point, the line is perpendicular to it.
    virtual Err getSegGivenDimDir(const Plane& plane, const XYZ& dir, const ControlledConstDocAccess& doc, GLine* line,
                                  ElementId view) const = 0;
};

class GeomSegInPlaneRef : public SegInPlaneRef {
    A_CLASS(GeomSegInPlaneRef)
public:
    GeomSegInPlaneRef() = default;
    explicit GeomSegInPlaneRef(const GeomRef& ref, bool wholeCurve = false) : m_ref(ref), m_wholeCurve(wholeCurve) {}

    int getNumGeomRefs() const override { return 1; }
    const GeomRef* getGeomRef(int i) const override { return i == 0 ? &m_ref : nullptr; }
    GeomRef* getGeomRefForWrite(int i) override { return i == 0 ? &m_ref : nullptr; }

    Err getSeg(const Plane& plane, const ControlledConstDocAccess& doc, GLine* line, ElementId view) const override;
    Err getSegGivenDimDir(const Plane& plane, const XYZ& dir, const ControlledConstDocAccess& doc, GLine* line,
                          ElementId view) const override;

private:
    GeomRef m_ref;
    bool m_wholeCurve = false;  // a reference to an end of a curve means the whole curve
};

// A reference to a driving curve or to one of its ends (the sub-tag of the geometry reference).
class CurveSegInPlaneRef : public GeomSegInPlaneRef {
    A_CLASS(CurveSegInPlaneRef)
public:
    using GeomSegInPlaneRef::GeomSegInPlaneRef;

    // The atoms that signal a move from outside, for the curve and its ends.
    void addAtomsToKeepFixed(Arr<Atom>* atoms, const ControlledConstDocAccess& doc) const;
};

// The position of a reference along a direction, measured in the plane with the given normal. Some lines only exist in
// a view.
Err getPositionAlongDir(const ControlledConstDocAccess& doc, const SegInPlaneRef& ref, const XYZ& dir,
                        const XYZ& normal, double* position, ElementId view = ElementId());

// A copy of the referenced curve or edge; null for anything else.
Owner<GCurve> getCurveOfGeomRef(const ControlledConstDocAccess& doc, const GeomRef& ref);

// Checked access to the witness references of a dimension.
class WitnessRefOp {
public:
    // Throws InvalidOperationException if the reference is missing or isn't a SegInPlaneRef.
    template <class T>
    static const SegInPlaneRef* getWitnessRef(ElementEvaluator& evaluator, const T& dimension, int index) {
        return checked(dimension.getWitnessRef(evaluator, index), T::s_GetARunTimeClass());
    }

private:
    static const SegInPlaneRef* checked(const Ref* ref, const ARuntimeClass* dimensionClass);
};
