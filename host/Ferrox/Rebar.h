// A reinforcing bar: a round solid along the line of its shape, which is its type.
//
// It follows the beam, column, wall or floor that contains it, but is copied and deleted separately.
//
//     drawing.load("Stirrup.family");
//     drawing.addBar("Stirrup", 0.05, Trf::translation({8, 0, 1}));
#pragma once

#include "Ostrel/Trf.h"
#include "TovelDB/Document/Element.h"

class RebarShape;

inline constexpr ElementId REBAR_DIAMETER{-9100001};

class Rebar : public Element {
    A_CLASS(Rebar)
public:
    // `place` transforms from the coordinates of the shape's family to the building.
    Rebar(ADocument* doc, ElementId shapeId, double diameter, const Trf& place = Trf());
    ~Rebar() override;

    const RebarShape* getShape() const;
    double getDiameter() const { return m_diameter; }
    Err setDiameter(double diameter);  // Err_InvalidInput if the diameter is invalid
    const Trf& getTrf() const { return m_place; }
    double getLength() const;  // length of the axis

    // Element
    Err move(const double* vector, Arr<Atom>* atoms) override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    bool isValidTypeImpl(const ElemRecAccess& candidate) const override;
    // The bar's diameter, length and volume, and the read-only values of its shape.
    Err listParams(Arr<ElementId>* ids) const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;
    GRep* generateGRep(const DBView* view, bool* visible) override;  // cut by the view if necessary

protected:
    Rebar();
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;
    bool isParameterModifiableImpl(ElementId paramId) const override;
    Err getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const override;

private:
    friend class RebarMoveHelper;
    Err transformBar(const Trf& trf, Arr<Atom>* atoms);

    double m_diameter = 0.0;
    Trf m_place;
};
