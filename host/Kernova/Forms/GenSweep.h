// The base of forms in families: a profile drawn in a sketch is swept into a solid or a void.
#pragma once
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "Pictal/FamElemVisibility.h"
#include "TovelDB/Document/Element.h"

class GeomGenerator;
class Geometry;
class Sketch;

class GenSweep : public Element {
    A_CLASS(GenSweep)
public:
    ~GenSweep() override;

    ElementId getSketchId() const { return m_sketchId; }
    Sketch* getSketch() const;
    ElementId getWorkPlaneId() const;
    virtual Err setWorkPlaneId(ElementId sketchPlane);

    // A void cuts other forms in a combination, a host through an opening, or the host of the family's instances.
    bool isVoid() const { return m_void; }
    void setVoid(bool isVoid);

    // A member of a combination is only visible and only cuts as part of it; -1 for none.
    ElementId getCombinationId() const { return m_combinationId; }
    void setCombinationId(ElementId combination);

    const FamElemVisibility& getVisibility() const { return m_visibility; }
    void setVisibility(const FamElemVisibility& visibility);
    bool isVisible() const { return m_visible; }
    void setVisible(bool isVisible);
    ElementId getMaterialId() const { return m_materialId; }
    void setMaterialId(ElementId material);

    // The tag of an end face. End faces are the first faces of the form.
    int getEndFaceId(int end) const;

    // The tag of the face swept by a sketch curve, or -1, and the reverse.
    virtual int getSideFaceId(int curveTag) const = 0;
    virtual int getCurveTagOfSideFace(int faceId) const;

    // Creates the solid from the solved sketch. On error, the old solid is kept.
    virtual Err createGeometry(GeomGenerator* generator, Owner<Geometry>* out) const = 0;

    // The parameters that a family can drive, in the order of their constraints.
    virtual void getDrivableParams(Arr<ElementId>* params) const = 0;

    // The planes of the ends, computed from sketch plane and parameters only.
    virtual void getEndPlane(int end, Plane* plane) const = 0;
    virtual void addEndAtoms(int end, Arr<Atom>* atoms) const = 0;
    // Atoms on which the solid depends besides the sketch and the parameters.
    virtual void addSolidParents(Arr<Atom>*) const {}

    virtual Err transformForm(const Trf& trf, Arr<Atom>* atoms);

    // Element
    GRep* generateGRep(const DBView* view, bool* visible) override;
    bool constrainsFamily() const override { return true; }
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    SketchHelper* getSketchHelper() override;
    const SketchHelper* getSketchHelper() const override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    Err movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) override;
    Err getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const override;
    Err getUnderlyingRefPlane(const SegInPlaneRef& ref, const double* direction, const Plane* sketchPlane, Plane* plane,
                              Arr<Atom>* parents) const override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;
    Err listParams(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

protected:
    // Begins the history of a side face, followed by the tags of its curves.
    static constexpr int kSideFaceKind = 202;

    GenSweep();
    GenSweep(ADocument* doc, ElementId sketch, bool isVoid);

    virtual Err moveEnd(int end, double distance, Arr<Atom>* atoms) = 0;

private:
    ElementId m_sketchId;
    ElementId m_materialId;
    ElementId m_combinationId;
    FamElemVisibility m_visibility;
    bool m_void = false;
    bool m_visible = true;
    Owner<FamilyHelper> m_oFamilyHelper;
    Owner<SketchHelper> m_oSketchHelper;
};
