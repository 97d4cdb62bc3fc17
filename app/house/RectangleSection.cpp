/*
 * Works out the values of a solid rectangle once, in the constructor, and hands them to the base
 * class. Swapping width and height changes none of them, only the boundary size.
 */
#include "RectangleSection.h"

#include "Ostrel/ADDTable.h"

#include <algorithm>

A_CLASS_DEF(RectangleSection, StructuralSection, A_CREATE)
A_FIELDS(RectangleSection, 1, A_F(m_width), A_F(m_height))

RectangleSection::RectangleSection(double width, double height) : m_width(width), m_height(height) {
    // The section is stiffest when bent about the axis parallel to its shorter side.
    const double a = std::max(width, height), b = std::min(width, height), area = a * b,
                 slenderness = a > 0 ? b / a : 0;
    setSectionArea(area);
    setPerimeter(2 * (a + b));
    // Sides of 1 and 2 give a = 2, b = 1 and an area of 2, so this is 2 * 4 / 12 = 0.67.
    setMomentOfInertiaStrongAxis(area * a * a / 12);
    setMomentOfInertiaWeakAxis(area * b * b / 12);
    setElasticModulusStrongAxis(area * a / 6);
    setElasticModulusWeakAxis(area * b / 6);
    setPlasticModulusStrongAxis(area * a / 4);
    setPlasticModulusWeakAxis(area * b / 4);
    setShearAreaStrongAxis(area * 5 / 6);
    setShearAreaWeakAxis(area * 5 / 6);
    // The usual approximations, accurate to a few percent.
    const double fourth = slenderness * slenderness * slenderness * slenderness;
    // For a square the factor is 1/3 - 0.21 * 11/12 = 0.141; for a thin strip it approaches 1/3.
    setTorsionalMomentOfInertia(area * b * b * (1.0 / 3 - 0.21 * slenderness * (1 - fourth / 12)));
    setTorsionalModulus(area * b / (3 + 1.8 * slenderness));
}

Owner<StructuralSection> RectangleSection::copyImpl_() const {
    return Owner<StructuralSection>(new RectangleSection(*this));
}
