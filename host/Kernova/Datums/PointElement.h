// Points that content hangs on. What a point lies on is an owned object that can be exchanged.
#pragma once
#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/GeomRef.h"

class ControlledConstDocAccess;
class CellInterface;
class Sketch;
class VarSketch;

// The curve, edge, face or grid that carries a point.
class PointElementReference : public AObject {
    A_CLASS(PointElementReference)
public:
    // Where the point lies on its carrier now; non-zero when the carrier is lost.
    virtual Err evaluate(const ControlledConstDocAccess& doc, Trf* frame) const = 0;
    virtual void addRefAtoms(Arr<Atom>* atoms, const ControlledConstDocAccess& doc) const = 0;
    virtual int getNumHostRefs() const { return 0; }
    virtual const GeomRef* getHostRef(int) const { return nullptr; }
};

class PointOnCurveReference : public PointElementReference {
    A_CLASS(PointOnCurveReference)
public:
    PointOnCurveReference() = default;
    PointOnCurveReference(const GeomRef& curve, double normalizedParam) : m_ref(curve), m_param(normalizedParam) {}

    Err evaluate(const ControlledConstDocAccess& doc, Trf* frame) const override;
    void addRefAtoms(Arr<Atom>* atoms, const ControlledConstDocAccess& doc) const override;
    int getNumHostRefs() const override { return 1; }
    const GeomRef* getHostRef(int i) const override { return i == 0 ? &m_ref : nullptr; }

private:
    GeomRef m_ref;
    double m_param = 0.0;
};

class PointElement : public Element {
    A_CLASS(PointElement)
public:
    XYZ getPosition() const;
    Err setPosition(const XYZ& position);
    const Trf& getCoordinateSystem() const { return m_frame; }
    Err setCoordinateSystem(const Trf& frame);

    // Null frees the point; it stays where it is.
    const PointElementReference* getPointElementReference() const { return m_oReference.get(); }
    Err setPointElementReference(Owner<PointElementReference> reference, Owner<CellInterface> owner, bool keepPosition);

    // Where the dimensions of its sketch hold it: nobody outside is told.
    void placeBySketch(const XYZ& position);
    ElementId getSketchAnyId() const;
    VarSketch* getSketchSolver() const;
    Atom getPointAtom() const;

    bool getZFlipped() const { return m_zFlipped; }
    void setZFlipped(bool flipped);
    bool getCreateAxes() const { return m_createAxes; }
    void setCreateAxes(bool create);
    void setShowPlanes(int when);
    void setShowNormalReferencePlaneOnly(bool only);

    // Element
    Err move(const double* vector, Arr<Atom>* atoms) override;
    Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    Err finishOrGetParents(Arr<Atom>* parents) override;  // notices a carrier that its sketch has moved
    PointElement() = default;
    PointElement(ADocument* doc, const Trf& frame);

private:
    friend class PlacePointStep;

    Trf m_frame;
    Owner<PointElementReference> m_oReference;
    bool m_zFlipped = false;
    bool m_createAxes = false;
    int m_showPlanes = 0;
    bool m_showNormalPlaneOnly = false;
};

class ReferencePoint : public PointElement {
    A_CLASS(ReferencePoint)
public:
    ReferencePoint() = default;

    // Added to the document; the cells become its own.
    static ReferencePoint* create(ADocument* doc, const Trf& frame, int status, Owner<CellInterface>* membership,
                                  OwnerArr<CellInterface>* cells, ElementId requestedId);

private:
    ReferencePoint(ADocument* doc, const Trf& frame) : PointElement(doc, frame) {}
};
