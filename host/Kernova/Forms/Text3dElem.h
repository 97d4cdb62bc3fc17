// Raised lettering: a text extruded from its work plane.
#pragma once
#include "Ostrel/AString.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "Pictal/FamElemVisibility.h"
#include "TovelDB/Document/Element.h"

class Geometry;
class GeomGenerator;
class SketchPlane;

class Text3dElem : public Element {
    A_CLASS(Text3dElem)
public:
    ~Text3dElem() override;

    // The first line starts at the point and runs along the plane's X axis. Null if there is no plane or nothing to
    // draw, if there are more than 1000 characters, or if a size is invalid.
    static Text3dElem* create(ADocument* doc, const SketchPlane* plane, const XYZ& point, const AString& text,
                              double height, double depth);

    const AString& getText() const { return m_text; }
    double getDepth() const { return m_depth; }
    // These return Err_InvalidInput, without a change, for values that `create` would refuse. Only the text may become
    // empty, for example if a parameter drives it.
    Err setText(const AString& text);
    Err setTextHeight(double height);
    Err setDepth(double depth);

    ElementId getWorkPlaneId() const { return m_workPlaneId; }
    // If the new plane coincides with the old one, the text stays where it is; otherwise it keeps its position relative
    // to the plane.
    Err setWorkPlaneId(ElementId sketchPlane);
    const FamElemVisibility& getVisibility() const { return m_visibility; }
    void setVisibility(const FamElemVisibility& visibility);
    bool isVisible() const { return m_visible; }
    void setVisible(bool isVisible);
    ElementId getMaterialId() const { return m_materialId; }
    void setMaterialId(ElementId material);

    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* solid) const;  // null if there are no letters
    Err reverse(Geometry* letters) const;                                        // mirrors the lettering in place
    Err transformText(const Trf& trf, Arr<Atom>* atoms);

    // Element
    Err move(const double* vector, Arr<Atom>* atoms) override;
    Err movePick(const double* vector, const Pick&, Arr<Atom>* atoms) override { return move(vector, atoms); }
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    SketchHelper* getSketchHelper() override;
    const SketchHelper* getSketchHelper() const override;
    PasteHelper* getPasteHelper() override;
    const PasteHelper* getPasteHelper() const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;
    // Family parameters can drive its text, depth, material and visibility.
    Err listParams(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

private:
    Text3dElem();
    Text3dElem(ADocument* doc, ElementId workPlane, const Trf& place, const AString& text, double height, double depth);
    template <class T>
    Err change(T Text3dElem::*member, const T& value, bool isValid);

    ElementId m_workPlaneId;
    Trf m_place;  // relative to the frame of the work plane
    AString m_text;
    double m_height = 0.0;
    double m_depth = 0.0;
    ElementId m_materialId;
    FamElemVisibility m_visibility;
    bool m_visible = true;
    mutable Owner<FamilyHelper> m_oFamilyHelper;
    mutable Owner<SketchHelper> m_oSketchHelper;
};
