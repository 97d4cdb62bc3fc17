// Keeps the units of a document.
#pragma once

#include "TovelDB/AUnits.h"
#include "TovelDB/UniqueElement.h"

class UnitsElem : public UniqueElement {
    A_CLASS(UnitsElem)
public:
    UnitsElem(ADocument* doc, const AUnits& units) : UniqueElement(doc), m_units(units) {}
    static UnitsElem* find(const ADocument* doc);  // null for a document without units
    int getUniqueElementKey() const override { return UniqueElementKind::Units; }
    const AUnits& getUnits() const { return m_units; }
    void setUnits(const AUnits& units);

protected:
    UnitsElem() = default;

private:
    AUnits m_units;
};
