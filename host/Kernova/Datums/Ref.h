// References that dimensions, sketches and planes keep to geometry of other elements.
// A reference names geometry by GeomRef; where it lies is found again each time it is asked.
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
    // The reference that says what is measured; null when there is none.
    virtual const GeomRef* getDefiningGeomRef() const { return getNumGeomRefs() > 0 ? getGeomRef(0) : nullptr; }
    virtual int getNumGeomRefs() const { return 0; }
    virtual const GeomRef* getGeomRef(int) const { return nullptr; }
    virtual GeomRef* getGeomRefForWrite(int) { return nullptr; }

    void addRefAtoms(Arr<Atom>* atoms, const ControlledConstDocAccess& doc) const;

    // All atoms after which the position of the referenced geometry can be read in a regeneration.
    void addPositionAtoms(Arr<Atom>* atoms, const ControlledConstDocAccess& doc) const;

    // The atoms that change when the referenced geometry moves.
    static void addRefAtoms(const GeomRef& ref, Arr<Atom>* atoms, const ControlledConstDocAccess& doc);
};

// A reference that shows as a line in a plane: a plane or face cut by it, an edge or curve laid into it.
class SegInPlaneRef : public Ref {
    A_CLASS(SegInPlaneRef)
public:
    ElementId getElementId() const;

    // The line in the plane. `view` is the view it is drawn in, -1 for none.
    virtual Err getSeg(const Plane& plane, const ControlledConstDocAccess& doc, GLine* line, ElementId view) const = 0;

    // The same for a measuring direction in the plane: a point gives the line across the direction.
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
    bool m_wholeCurve = false;  // an end of a curve stands for the whole curve
};

// A reference to a driven curve or to one of its ends (the sub-tag of its geometry reference).
class CurveSegInPlaneRef : public GeomSegInPlaneRef {
    A_CLASS(CurveSegInPlaneRef)
public:
    using GeomSegInPlaneRef::GeomSegInPlaneRef;

    // The atoms that say "placed from outside" for the curve and for its ends.
    void addAtomsToKeepFixed(Arr<Atom>* atoms, const ControlledConstDocAccess& doc) const;
};

// Where a reference lies along a direction, measured in the plane with that normal. Some lines are only in a view.
Err getPositionAlongDir(const ControlledConstDocAccess& doc, const SegInPlaneRef& ref, const XYZ& dir,
                        const XYZ& normal, double* position, ElementId view = ElementId());

// A copy of the curve or edge that a reference names; null for anything else.
Owner<GCurve> getCurveOfGeomRef(const ControlledConstDocAccess& doc, const GeomRef& ref);

// Witness references of a dimension, checked.
class WitnessRefOp {
public:
    // Throws InvalidOperationException when the reference is missing or is no SegInPlaneRef.
    template <class T>
    static const SegInPlaneRef* getWitnessRef(ElementEvaluator& evaluator, const T& dimension, int index) {
        return checked(dimension.getWitnessRef(evaluator, index), T::s_GetARunTimeClass());
    }

private:
    static const SegInPlaneRef* checked(const Ref* ref, const ARuntimeClass* dimensionClass);
};
