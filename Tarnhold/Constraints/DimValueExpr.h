// A linear expression in the values of dimension segments.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/ElementIdIntPair.h"
#include "Ostrel/Owner.h"

class DimValueExprEntry {
    A_RECORD(DimValueExprEntry)
public:
    DimValueExprEntry() = default;
    DimValueExprEntry(double coefficient, const ElementIdIntPair& key, bool mayBeDriven)
        : m_coeff(coefficient), m_dimId(key.getElementId()), m_seg(key.getInt()), m_mayBeDriven(mayBeDriven) {}
    ElementIdIntPair getKey() const { return ElementIdIntPair(m_dimId, m_seg); }

    double m_coeff = 0.0;
    ElementId m_dimId;
    int m_seg = -1;
    bool m_mayBeDriven = false;  // false: the value of a constraint, which can't be driven
};

class DimValueExpr {
    A_RECORD(DimValueExpr)
public:
    DimValueExpr() = default;
    explicit DimValueExpr(double offset) : m_offset(offset) {}

    Arr<DimValueExprEntry> m_entries;
    double m_offset = 0.0;
};

// Stores an expression by value in a map, with deep copies.
class DimValueExprOwner {
    A_RECORD(DimValueExprOwner)
public:
    DimValueExprOwner() = default;
    DimValueExprOwner(const DimValueExprOwner& other);
    DimValueExprOwner(DimValueExprOwner&&) noexcept = default;
    DimValueExprOwner& operator=(DimValueExprOwner other) noexcept;
    const DimValueExpr* get() const { return m_oDimValueExpr.get(); }
    void set(Owner<DimValueExpr> expression) { m_oDimValueExpr = std::move(expression); }

private:
    Owner<DimValueExpr> m_oDimValueExpr;
};

// a * factorA + b * factorB. Null counts as empty. The terms of a and b must be sorted by key; those of the result are,
// too.
Owner<DimValueExpr> combineDimValueExprs(const DimValueExpr* a, double factorA, const DimValueExpr* b, double factorB);
void appendDimValueExprEntry(Arr<DimValueExprEntry>* entries, const ElementIdIntPair& key, double coefficient,
                             bool mayBeDriven);
