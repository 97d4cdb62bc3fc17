// Arithmetic with expressions in segment values.
#include "Constraints/DimValueExpr.h"

#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"

#include <cmath>

#define A_SOURCE "Elem\\FamDimConstrImpl"

DimValueExprOwner::DimValueExprOwner(const DimValueExprOwner& other)
    : m_oDimValueExpr(other.get() ? new DimValueExpr(*other.get()) : nullptr) {}

// The parameter is already a copy or a moved value, so swapping is enough, even for
// self-assignment. The previous expression is destroyed along with the parameter.
DimValueExprOwner& DimValueExprOwner::operator=(DimValueExprOwner other) noexcept {
    m_oDimValueExpr.swap(other.m_oDimValueExpr);
    return *this;
}

void appendDimValueExprEntry(Arr<DimValueExprEntry>* entries, const ElementIdIntPair& key, double coefficient,
                             bool mayBeDriven) {
    entries->append(DimValueExprEntry(coefficient, key, mayBeDriven));
}

// Merges the two term lists in one pass, which is why both must be sorted by key. For a = 2 + s1 +
// 3*s2 and b = 1 + s2 with factors 1 and -3, the offset is 2 - 3 = -1 and s2 cancels to 3 - 3 = 0,
// leaving -1 + s1.
Owner<DimValueExpr> combineDimValueExprs(const DimValueExpr* a, double factorA, const DimValueExpr* b, double factorB) {
    static const DimValueExpr empty;
    a = a ? a : &empty;
    b = b ? b : &empty;
    Owner<DimValueExpr> result(new DimValueExpr(factorA * a->m_offset + factorB * b->m_offset));
    Arr<DimValueExprEntry>& entries = result->m_entries;
    entries.reserve(a->m_entries.size() + b->m_entries.size());
    // Takes the entry by value, so scaling leaves the operands unchanged.
    auto appendScaled = [&](DimValueExprEntry entry, double factor) {
        entry.m_coeff *= factor;
        entries.append(entry);
    };
    const DimValueExprEntry* i = a->m_entries.begin();
    const DimValueExprEntry* j = b->m_entries.begin();
    while (i != a->m_entries.end() || j != b->m_entries.end()) {
        if (j == b->m_entries.end() || (i != a->m_entries.end() && i->getKey() < j->getKey())) {
            appendScaled(*i++, factorA);
        } else if (i == a->m_entries.end() || j->getKey() < i->getKey()) {
            appendScaled(*j++, factorB);
        } else {
            DimValueExprEntry sum = *i;
            sum.m_coeff = factorA * i->m_coeff + factorB * j->m_coeff;
            if (i->m_mayBeDriven != j->m_mayBeDriven)
                A_WARN("MayBeDriven out of sync");
            // If the operands disagree, the stricter flag wins: a segment counts as drivable only
            // if both say so.
            sum.m_mayBeDriven = i->m_mayBeDriven && j->m_mayBeDriven;
            // Drops terms that cancel out. This applies to keys found in both operands; a term
            // from a single operand is kept even if its factor is 0.
            if (std::fabs(sum.m_coeff) > kVecTolerance)
                entries.append(sum);
            ++i;
            ++j;
        }
    }
    return result;
}
