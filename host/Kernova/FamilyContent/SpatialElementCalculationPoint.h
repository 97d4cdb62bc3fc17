// Defines the point at which a family's instances determine their room. Doors and windows have one on each side.
#pragma once

#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Helpers/FamilyHelper.h"

class SpatialElementCalculationPoint : public Element {
    A_CLASS(SpatialElementCalculationPoint)
public:
    SpatialElementCalculationPoint(ADocument* doc, const XYZ& position)
        : SpatialElementCalculationPoint(doc, position, position) {}
    SpatialElementCalculationPoint(ADocument* doc, const XYZ& from, const XYZ& to)
        : Element(doc), m_from(from), m_to(to) {}

    const XYZ& getFromPosition() const { return m_from; }
    const XYZ& getToPosition() const { return m_to; }
    bool isFromTo() const { return m_from != m_to; }
    Err setPositions(const XYZ& from, const XYZ& to);  // Err_InvalidInput if out of range

    // Element
    Err move(const double* vector, Arr<Atom>* atoms) override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;

protected:
    SpatialElementCalculationPoint() = default;

private:
    XYZ m_from;
    XYZ m_to;
    Owner<FamilyHelper> m_oFamilyHelper;
};
