// Points that content hangs on. What carries a point is a cell of its own, which can be exchanged; a point that is
// moved slides on its carrier.
#pragma once
#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/GeomRef.h"

class VarSketch;

// The plane, curve, edge, face or grid that carries a point; see PointCarriers.h.
class PointElementReference : public Cell {
    A_CLASS(PointElementReference)
public:
    // Where the point lies on its carrier now; non-zero when the carrier is lost. The outputs after the frame may be
    // null, and are for carriers that have something to say there.
    virtual Err getTrf(Trf& trf, Owner<FailureMessage>& failure, bool* flag, Arr<double>* values) const = 0;
    virtual void addParents(Arr<Atom>* parents) const = 0;
    virtual void getHostGeomRefs(Arr<GeomRef>*) const {}
    virtual void getHosts(Arr<ElementId>* hosts) const;  // the elements of those references
    // Takes the place on the carrier that is nearest to the frame, as far as the carrier leaves a choice.
    virtual void slideTo(const Trf& /*wanted*/) {}

    // The same, with the atoms that tell when the carrier lies where a solved sketch has put it.
    void addPositionParents(Arr<Atom>* parents) const;
    Err getTrf(Trf* trf) const;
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

    // The adaptive instance that the point belongs to.
    bool isFlexGeomRefMember(ElementId* instanceId = nullptr) const;
    // Makes a point of the document's family adaptive, or a plain one again.
    Err setFlexiblePoint(bool isAdaptive, bool isUsedForPlacement);

    // Where the dimensions of its sketch hold it: nobody outside is notified.
    void placeBySketch(const XYZ& position);
    ElementId getSketchAnyId() const;
    VarSketch* getSketchSolver() const;
    Atom getPointAtom() const;

    const AString& getPointName() const { return m_name; }
    void setPointName(const AString& name);
    bool getZFlipped() const { return m_zFlipped; }
    void setZFlipped(bool flipped);
    bool getCreateAxes() const { return m_createAxes; }
    void setCreateAxes(bool create);
    void setShowPlanes(int when);
    void setShowNormalReferencePlaneOnly(bool only);

    // Element
    const AString& getName(AString* name) const override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) override;
    Err getPreferredMoveNormVector(const Pick* pick, double* normal, bool* found) const override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    Err getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    Err listParams(Arr<ElementId>* ids) const override;
    // Those that say where it lies on its carrier.
    void listPlacementParameters(Arr<ElementId>* ids) const;

protected:
    Err finishOrGetParents(Arr<Atom>* parents) override;  // notices a carrier that its sketch has moved
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    bool isParameterModifiableImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;
    Err getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const override;
    PointElement() = default;
    PointElement(ADocument* doc, const Trf& frame);

private:
    friend class PlacePointStep;
    template <class T>
    void store(T PointElement::*member, const T& value);

    Trf m_frame;
    Owner<PointElementReference> m_oReference;
    AString m_name;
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

// The planes and axes of a point that others can refer to, by the tags of their references.
struct PointGeomTag {
    enum Enum : int {
        PlaneXY = 1,
        PlaneYZ = 2,
        PlaneZX = 3,
        AxisX = 4,
        AxisY = 5,
        AxisZ = 6,
    };
};
