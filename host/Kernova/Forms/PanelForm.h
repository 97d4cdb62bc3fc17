// A panel bounded by a closed chain of lines, for instance between the points of an adaptive family. If the corners
// aren't coplanar, the panel is folded into triangles. Its thickness is measured along the mean normal of the corners,
// on the side to which this points.
#pragma once
#include "Ostrel/Arr.h"
#include "Ostrel/Owner.h"
#include "Pictal/FamElemVisibility.h"
#include "TovelDB/Document/Element.h"

class Geometry;
class GeomGenerator;

class PanelForm : public Element {
    A_CLASS(PanelForm)
public:
    ~PanelForm() override;

    // The lines must form a closed chain, each starting where the previous one ends. Null if they don't or if the
    // thickness is invalid.
    static PanelForm* create(ADocument* doc, const Arr<ElementId>& curveIds, double thickness);

    const Arr<ElementId>& getCurveIds() const { return m_curveIds; }
    double getThickness() const { return m_thickness; }
    Err setThickness(double thickness);  // Err_InvalidInput, without a change, if it is invalid
    static ElementId getThicknessParamId();
    const FamElemVisibility& getVisibility() const { return m_visibility; }
    void setVisibility(const FamElemVisibility& visibility);
    bool isVisible() const { return m_visible; }
    void setVisible(bool isVisible);
    ElementId getMaterialId() const { return m_materialId; }
    void setMaterialId(ElementId material);

    Err createGeometry(GeomGenerator* generator, Owner<Geometry>* solid) const;

    // Element
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;
    // Family parameters can drive its thickness, material and visibility.
    Err listParams(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

private:
    PanelForm();
    PanelForm(ADocument* doc, const Arr<ElementId>& curveIds, double thickness);

    Arr<ElementId> m_curveIds;
    double m_thickness = 0.0;
    ElementId m_materialId;
    FamElemVisibility m_visibility;
    bool m_visible = true;
    mutable Owner<FamilyHelper> m_oFamilyHelper;
};
