// Stores the units of a document.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Document/UniqueElement.h"
#include "TovelDB/Parameters/AUnits.h"

class UnitsElem : public UniqueElement {
    A_CLASS(UnitsElem)
public:
    UnitsElem(ADocument* doc, const AUnits& units) : UniqueElement(doc), m_units(units) {}
    static UnitsElem* find(const ADocument* doc);  // null if the document has no units
    int getUniqueElementKey() const override { return UniqueElementKind::Units; }
    const AUnits& getUnits() const { return m_units; }
    void setUnits(const AUnits& units);

protected:
    UnitsElem() = default;

private:
    AUnits m_units;
};

// Stores the id of the element that holds the units.
class UnitsTracking : public AppInfo {
    A_CLASS(UnitsTracking)
public:
    explicit UnitsTracking(ADocument* doc) : AppInfo(doc) {}
    int getInfoType() const override { return AppInfoType::UnitsTracking; }
    ElementId getUnitsElemId() const { return m_unitsElemId; }
    void setUnitsElemId(ElementId id);

protected:
    UnitsTracking() = default;

private:
    ElementId m_unitsElemId;
};
