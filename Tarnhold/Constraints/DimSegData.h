// A dimension segment that can be driven, as a linear combination of reference positions along one direction.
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

    int getNumGrefs() const;  // warns if the array lengths differ
    const XYZ& getDimDir() const { return m_dimDir; }
    ElementId getGroupId() const { return m_groupId; }
    // If the index is out of range, these warn and return 0.0 or null.
    double getCoef(int index) const;
    const GeomRef* getGref(int index) const;
    void setGrefAndDir(int index, const GrefAndDir& reference);  // keeps the coefficient

private:
    XYZ m_dimDir;
    ElementId m_groupId;
    Arr<GeomRef> m_grefArr;
    Arr<double> m_coefArr;
};
