// A dimension segment that can be driven, written as a linear combination of reference positions along one direction.
#pragma once

#include "Constraints/GrefAndDir.h"
#include "Ostrel/Arr.h"

class DimSegData {
    A_RECORD(DimSegData)
public:
    DimSegData() = default;
    explicit DimSegData(const GrefAndDirExpr* expression);
    DimSegData(const DimSegData&) = default;
    DimSegData& operator=(const DimSegData& other);

    int getNumGrefs() const;  // reports arrays of unequal length
    const XYZ& getDimDir() const { return m_dimDir; }
    ElementId getGroupId() const { return m_groupId; }
    // An index out of range is reported: 0.0 and null.
    double getCoef(int index) const;
    const GeomRef* getGref(int index) const;
    void setGrefAndDir(int index, const GrefAndDir& reference);  // the coefficient stays

private:
    XYZ m_dimDir;
    ElementId m_groupId;
    Arr<GeomRef> m_grefArr;
    Arr<double> m_coefArr;
};
