// The cross-section of a rectangular beam or post, with its values for structural calculations. Lengths are in feet.
#pragma once

#include "Types/StructuralSection.h"

class RectangleSection : public StructuralSection {
    A_CLASS(RectangleSection)
public:
    RectangleSection(double width, double height);

    Owner<StructuralSection> copyImpl_() const override;
    StructuralSectionShape::Enum getStructuralSectionShape_() const override { return StructuralSectionShape::Other; }
    StructuralSectionGeneralShape::Enum getStructuralSectionGeneralShape_() const override {
        return StructuralSectionGeneralShape::Rectangular;
    }
    UV getBoundarySize_() const override { return UV(m_width, m_height); }

private:
    RectangleSection() = default;

    double m_width = 0.0;
    double m_height = 0.0;
};
