// Points that control other content. The carrier of a point is a replaceable cell; a point that is moved slides along
// its carrier.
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

// The plane, curve, edge, face or grid that carries a point. See PointCarriers.h.
class PointElementReference : public Cell {
    A_CLASS(PointElementReference)
public:
    // The current position of the point on its carrier; an error if the carrier is lost. The last two outputs are
    // unused and may be null.
    virtual Err getTrf(Trf& trf, Owner<FailureMessage>& failure, bool*, Arr<double>*) const = 0;
    virtual void addParents(Arr<Atom>* parents) const = 0;
    virtual void getHostGeomRefs(Arr<GeomRef>*) const {}
    virtual void getHosts(Arr<ElementId>* hosts) const;  // the elements of these references
    // Moves the point to the position on the carrier nearest to the frame, as far as the carrier permits.
    virtual void slideTo(const Trf& /*wanted*/) {}

    // The same, plus the atoms that signal when a solved sketch has positioned the carrier.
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

    // Null frees the point, which then stays where it is.
    const PointElementReference* getPointElementReference() const { return m_oReference.get(); }
    Err setPointElementReference(Owner<PointElementReference> reference, Owner<CellInterface> owner, bool keepPosition);

    // Whether the point belongs to an adaptive instance, and to which one.
    bool isFlexGeomRefMember(ElementId* instanceId = nullptr) const;
    // Makes a point of the document's family adaptive, or turns it back into an ordinary one.
    Err setFlexiblePoint(bool isAdaptive, bool isUsedForPlacement);

    // Moves the point to where the dimensions of its sketch put it, without notifying other elements.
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
    // The parameters for the point's position on its carrier.
    void listPlacementParameters(Arr<ElementId>* ids) const;

protected:
    Err finishOrGetParents(Arr<Atom>* parents) override;  // detects that a sketch has moved the carrier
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

    // Adds the point to the document. It takes ownership of the cells.
    static ReferencePoint* create(ADocument* doc, const Trf& frame, int status, Owner<CellInterface>* membership,
                                  OwnerArr<CellInterface>* cells, ElementId requestedId);

private:
    ReferencePoint(ADocument* doc, const Trf& frame) : PointElement(doc, frame) {}
};

// The planes and axes of a point that other elements can reference, as geometry tags.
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
