// A dimension along a straight line: n segments between n + 1 references.
#pragma once
#include "Kernova/Dimensions/Dimension.h"

class LinearConstraint : public DimWithSegRefs {
    A_CLASS(LinearConstraint)
public:
    struct Kind {
        enum Enum : int {
            Fixed = 1,  // perpendicular to parallel references
            Free = 2,   // the user chose the direction
        };
    };
    struct DirectionType {
        enum Enum : int {
            Free = 0,
            Fixed = 1,
        };
    };

    LinearConstraint();
    ~LinearConstraint() override;

    // Measures along `dir` in the plane through `origin` with the given normal. The initial values are measured.
    LinearConstraint(ADocument* doc, OwnerArr<SegInPlaneRef> refs, const XYZ& dir, const XYZ& planeNormal,
                     const XYZ& origin);

    // Creates a dimension between whole planes, faces or curves and adds it to the document. Null if there are fewer
    // than two references or one can't be measured along the direction. With a view, geometry that only exists in that
    // view can be measured, too.
    static LinearConstraint* create(ADocument* doc, const Arr<GeomRef>& refs, const XYZ& dir, const XYZ& planeNormal,
                                    ElementId sketch = ElementId(), ElementId view = ElementId());

    Kind::Enum getKind() const { return m_kind; }
    void setKind(Kind::Enum kind);
    DirectionType::Enum getDirectionType() const { return m_directionType; }
    void setDirectionType(DirectionType::Enum type);

    // Dimension
    Err measureSeg(int seg, double* value) const override;
    void followReferences() override;  // rotates with the references

    // Element
    FamilyHelper* getFamilyHelper() override;  // through labels, users can drag the family's instances
    const FamilyHelper* getFamilyHelper() const override;

private:
    Kind::Enum m_kind = Kind::Fixed;
    DirectionType::Enum m_directionType = DirectionType::Fixed;
    Owner<FamilyHelper> m_oFamilyHelper;
};
