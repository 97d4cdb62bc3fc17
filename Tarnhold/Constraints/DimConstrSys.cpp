// The algebra of the constraint system. It uses two parallel matrices: row i of the basis, multiplied by the unknowns,
// equals row i of the expressions, multiplied by 1 and the segment values. Row operations always apply to both.
#include "Constraints/DimConstrSys.h"

#include "Constraints/DimValueExprDump.h"
#include "Constraints/GrefAndDirRegistry.h"
#include "Family/Family.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Ostrel/ReportSinks.h"
#include "Ostrel/VecOps.h"

#include <cmath>

#define A_SOURCE "Elem\\FamDimConstrImpl"

namespace {

void subtractScaled(double* row, double factor, const double* other, int count) {
    for (int i = 0; i < count; ++i)
        row[i] -= factor * other[i];
}

void scale(double* row, double factor, int count) {
    for (int i = 0; i < count; ++i)
        row[i] *= factor;
}

// 0 for negative or non-finite values.
double checkedSqrt(double value) {
    // A value just below zero, within kVecTolerance, is taken for rounding and gives 0 without a
    // report.
    if (!std::isfinite(value) || value < -kVecTolerance)
        reportMathProblem();
    return std::isfinite(value) && value > 0.0 ? std::sqrt(value) : 0.0;
}

}  // namespace

// ---- Unknowns -----------------------------------------------------------------------------------------------------

void DOF::mergeWith(DOF* target, Owner<DimValueExpr> offset) {
    // The recorded relation is this = target + offset. A DOF must never become its own parent, or
    // findRoot and getRootId wouldn't end.
    if (target == this) {
        A_WARN("Circular call to DOF::mergeWith");
        return;
    }
    // The old parent has to follow, or its relation to this DOF would be lost. With this = parent
    // + 2 and now this = target + 5, the parent becomes target + 3. This needs the old offset, so
    // it comes before the assignments.
    if (m_parent)
        m_parent->mergeWith(target, combineDimValueExprs(offset.get(), 1.0, m_offsetExpr.get(), -1.0));
    m_parent = target;
    m_offsetExpr = std::move(offset);
    // Only roots have an id and a column. Whoever still needs the old id has to read it before the
    // merge.
    m_id = -1;
}

// Finds the root and returns the offset from it, where null stands for zero. The expression still
// belongs to the DOF. On the way back from the recursion, each DOF is linked directly to the root,
// which keeps later searches short.
const DimValueExpr* DOF::findRoot(DOF** root) {
    if (!m_parent) {
        *root = this;
        return nullptr;
    }
    const DimValueExpr* parentOffset = m_parent->findRoot(root);
    // With a = b + 1 and b = c + 2, a is relinked to c with the offset 3. If the parent is the
    // root itself, the stored offset is already right.
    if (*root != m_parent) {
        m_parent = *root;
        m_offsetExpr = combineDimValueExprs(m_offsetExpr.get(), 1.0, parentOffset, 1.0);
    }
    return m_offsetExpr.get();
}

int DOF::getRootId() const {
    // Walks up without relinking, so that it can be called on a const DOF.
    const DOF* dof = this;
    while (dof->m_parent)
        dof = dof->m_parent;
    A_ASSERT(dof->m_id >= 0);
    return dof->m_id;
}

// ---- Construction -------------------------------------------------------------------------------------------------

DimConstrSys::DimConstrSys(const ADocument* doc, const Family* family)
    : m_doc(doc), m_family(family), m_basis(true), m_constrExprs(true) {
    // Column 0 holds the constants, and segments get the columns after it. Each entry of
    // m_constrMap has to match a column of m_constrExprs.
    m_constrExprs.insertColumn(0);
    // This key is reserved for constants; isConsistent uses the same one for plain numbers.
    m_constrMap[ElementIdIntPair(ElementId(), -1)] = {0, false};
}

DimConstrSys::~DimConstrSys() = default;

// ---- Adding a constraint ------------------------------------------------------------------------------------------

Err DimConstrSys::addDimConstr(const ElementIdIntPair& key, const GrefAndDirExpr& references, const Options& options,
                               Owner<DimValueExpr>* equivalent, bool* consistent) {
    DimValueExpr value;
    // The value is the segment itself, with the coefficient 1. It may only be driven if it isn't a
    // constraint.
    appendDimValueExprEntry(&value.m_entries, key, 1.0, !options.isConstraint);
    Err result = addDimConstr(value, references, options, equivalent, consistent);
    // A dependent constraint adds nothing to the matrices, so no data is kept for it either. The
    // data of a segment thus implies that its constraint was accepted.
    if (result == Err_Success)
        addConstrData(key, options.data);
    return result;
}

// Adds the equation references = value. The references are reduced to root unknowns, and the
// resulting row is tested against the basis. An independent row either merges two unknowns or gets
// an expression row of its own. For Err_Dependent, `equivalent` receives the value that the
// earlier constraints already give to the references, and `consistent` whether it agrees with the
// new one. Both may be null.
Err DimConstrSys::addDimConstr(const DimValueExpr& value, const GrefAndDirExpr& references, const Options& options,
                               Owner<DimValueExpr>* equivalent, bool* consistent) {
    if (options.data.m_isDriver && !options.isConstraint)
        A_WARN("Driver must be a constraint");
    if (options.requireKnownRefs && !hasKnownGref(references))
        return Err_NotFound;

    Roots roots;
    Owner<DimValueExpr> decomposition;
    if (reduceToRoots(references, &roots, &decomposition))
        return Err_Failure;
    // All unknowns have cancelled out, so earlier merges determine the value. With a = b + 3, the
    // references a - b leave no root and the decomposition 3.
    if (roots.empty()) {
        if (consistent)
            *consistent = isConsistent(options.data, decomposition.get());
        if (equivalent)
            *equivalent = std::move(decomposition);
        return Err_Dependent;
    }

    Arr<double> newRow(m_basis.numCols());
    for (const auto& [dof, total] : roots) {
        int column = getDOFColumn(dof->getId());
        // getDOFColumn gives -1 for an unknown id, and writing outside the row has to be
        // prevented.
        if (column < 0 || column >= newRow.size())
            return A_WARNED(Err_Failure, "DOFs out of sync in addDimConstr");
        newRow[column] = total;
    }
    if (DebugModes::FamDimConstrDebug) {
        ADumpContext& out = dbgOut();
        out.printf("  adding ");
        dumpDimValueExpr(out, value);
        out.printf(" to basis:\n  ");
        for (const auto& [dof, total] : roots) {
            const GeomRef& gref = dof->getFirstRef()->m_gref;
            out.printf("[(%d, %d, %d) -> %d(%d)]*%g ", gref.getElementId().getInt(), gref.getGeomTag(),
                       gref.getSubTag(), dof->getId(), getDOFColumn(dof->getId()), total);
        }
        if (decomposition) {
            out.printf("+ ");
            dumpDimValueExpr(out, *decomposition);
        }
        out.printf("\n");
    }

    Err added = addToBasis(newRow, &m_basis);
    if (added == Err_Dependent) {
        // The combination of rows is only worked out for a caller that wants it.
        if (equivalent || consistent)
            describeDependent(newRow, options.data, decomposition.get(), equivalent, consistent);
        return Err_Dependent;
    }
    if (added)
        return A_WARNED(Err_Failure, "Bad return from addToBasis");
    dimExprToConstrExprRow(&value, nullptr, true);  // adds columns for its segments
    // Opposite coefficients, such as 1 and -1, fix the difference of two unknowns, so one follows
    // from the other. With 1 and 1 only the sum is fixed, and the constraint has to stay a row.
    if (options.mayMergeDofs && roots.size() == 2 &&
        std::fabs(roots.begin()->second + roots.rbegin()->second) <= kVecTolerance) {
        mergeDofs(roots, value, decomposition.get());
        return Err_Success;
    }
    return addExprRow(newRow, value, decomposition.get());
}

// Expresses the references as a combination of root unknowns, plus an expression for what earlier merges determine.
Err DimConstrSys::reduceToRoots(const GrefAndDirExpr& references, Roots* roots, Owner<DimValueExpr>* decomposition) {
    Arr<DOF*> dofs;
    Arr<double> coefficients;
    if (addGeomRefExprDofs(references, &dofs, &coefficients))
        return Err_Failure;
    // Replaces each unknown by its root and offset. If x = r + 4, the term 2x adds 2 to the
    // coefficient of r and 8 to the decomposition.
    for (int i = 0; i < dofs.size(); ++i) {
        DOF* root = nullptr;
        const DimValueExpr* offset = dofs[i]->findRoot(&root);
        (*roots)[root] += coefficients[i];
        if (offset && std::fabs(coefficients[i]) > kVecTolerance)
            *decomposition = combineDimValueExprs(decomposition->get(), 1.0, offset, coefficients[i]);
    }
    // Unknowns with the same root can cancel each other, and a root with a coefficient of 0 would
    // wrongly count as part of the constraint.
    std::erase_if(*roots, [](const auto& root) { return std::fabs(root.second) <= kVecTolerance; });
    return Err_Success;
}

// The constraint fixes the difference of two unknowns, so the second one is eliminated from all rows. The last row of
// the basis, which is the new constraint, is no longer needed.
void DimConstrSys::mergeDofs(const Roots& roots, const DimValueExpr& value, const DimValueExpr* decomposition) {
    // addToBasis has appended this row, but m_constrExprs has no counterpart yet. Deleting it
    // gives both matrices the same number of rows again.
    m_basis.deleteRow(m_basis.numRows() - 1);
    auto [target, coefficient] = *roots.begin();
    DOF* merged = roots.rbegin()->first;
    // Has to be read before mergeWith, which resets the id.
    int mergedId = merged->getId();
    int column = getDOFColumn(target->getId());
    int mergedColumn = getDOFColumn(mergedId);

    // Solves c * target - c * merged + decomposition = value for the merged unknown. With c = 2,
    // value 10 and decomposition 4, merged = target - 3.
    Owner<DimValueExpr> offset = combineDimValueExprs(&value, -1.0 / coefficient, decomposition, 1.0 / coefficient);
    merged->mergeWith(target, Owner<DimValueExpr>(new DimValueExpr(*offset)));
    Arr<double> offsetRow;
    // May add columns, so it comes before the loop, where the expression rows must be as wide as
    // offsetRow.
    dimExprToConstrExprRow(offset.get(), &offsetRow, true);

    // `touched` has the rows with either unknown, `modified` those that are rewritten. Both are
    // filled in ascending order, which the binary search in restoreOrthonormality relies on.
    Arr<int> touched, modified;
    for (int i = 0; i < m_basis.numRows(); ++i) {
        double* row = m_basis[i];
        double removed = row[mergedColumn];
        if (std::fabs(row[column]) <= kVecTolerance && std::fabs(removed) <= kVecTolerance)
            continue;
        touched.append(i);
        if (std::fabs(removed) <= kVecTolerance)
            continue;
        // Substitutes the merged unknown. With merged = target - 5, the row 0.6 * target + 0.8 *
        // merged = 7 becomes 1.4 * target = 7 + 4 = 11. The constant part moves to the expression
        // row, so both sides stay equal.
        row[column] += removed;
        row[mergedColumn] = 0.0;
        subtractScaled(m_constrExprs[i], removed, offsetRow.data(), offsetRow.size());
        modified.append(i);
    }
    // The column is zero in all remaining rows by now, so nothing is lost with it.
    deleteDOFColumn(mergedColumn);
    // The target's column has moved one to the left if it came after the deleted one.
    if (column > mergedColumn)
        --column;
    restoreOrthonormality(touched, modified);

    if (DebugModes::FamDimConstrDebug) {
        checkBasis();
        ADumpContext& out = dbgOut();
        out.printf("  Merging DOFs: %d(%d) = %d(%d) +", mergedId, mergedColumn, target->getId(), column);
        dumpDimValueExpr(out, *offset);
        out.printf("\n");
    }
}

// Only rows with one of the merged unknowns can have lost their orthogonality.
void DimConstrSys::restoreOrthonormality(const Arr<int>& touched, const Arr<int>& modified) {
    const int numCols = m_basis.numCols();
    const int numSegments = m_constrExprs.numCols();
    // Gram-Schmidt on the modified rows, in ascending order. Every operation on a basis row is
    // repeated on its expression row, or the equations would no longer hold.
    for (int r : modified) {
        for (int k : touched) {
            // Skips the row itself and modified rows that have yet to be processed; those are made
            // orthogonal to this one in their own turn. With touched rows 0, 2, 3 and modified
            // rows 2, 3, row 2 is only compared with 0, and row 3 with 0 and 2.
            if (k >= r && std::binary_search(modified.begin(), modified.end(), k))
                continue;
            double d = dotProduct(m_basis[k], m_basis[r], numCols);
            if (std::fabs(d) <= kVecTolerance)
                continue;
            // Subtracting d times the row removes the whole projection only because row k has
            // length 1. Unmodified rows still have it, and earlier modified rows have been
            // rescaled.
            subtractScaled(m_basis[r], d, m_basis[k], numCols);
            subtractScaled(m_constrExprs[r], d, m_constrExprs[k], numSegments);
        }
        double squaredLength = dotProduct(m_basis[r], m_basis[r], numCols);
        // Scaling a row of nearly no length would divide by almost 0.
        if (squaredLength <= kVecTolerance) {
            A_WARN("zero row");
            continue;
        }
        if (almostEqual(squaredLength, 1.0))
            continue;
        // A squared length of 4 gives the factor 0.5, so 2x = 6 becomes x = 3.
        double factor = checkedSqrt(1.0 / squaredLength);
        scale(m_basis[r], factor, numCols);
        scale(m_constrExprs[r], factor, numSegments);
    }
}

// Adds the expression for the row that addToBasis has just appended.
Err DimConstrSys::addExprRow(const Arr<double>& newRow, const DimValueExpr& value, const DimValueExpr* decomposition) {
    // The new basis row is what remains of newRow without its projections on the earlier rows,
    // divided by its length. The same steps applied to the value give its expression. If the basis
    // has x = 3 and 3x + 4y = 25 is added, the projections are 3 and 4, and the new row is y = (25
    // - 3 * 3) / 4 = 4.
    Arr<double> projections, row, known;
    matVecMult(m_basis, newRow, &projections);
    const int last = m_basis.numRows() - 1;
    A_ASSERT(projections.size() == last + 1 && m_constrExprs.numRows() == last);
    dimExprToConstrExprRow(&value, &row, true);
    if (decomposition) {
        // The segments of a decomposition already have columns, since mergeDofs adds them for each
        // offset. An unknown one is therefore an error here, and `known` is as wide as `row`.
        dimExprToConstrExprRow(decomposition, &known, false);
        subtractScaled(row.data(), 1.0, known.data(), known.size());
    }
    for (int i = 0; i < last; ++i) {
        if (std::fabs(projections[i]) > kVecTolerance)
            subtractScaled(row.data(), projections[i], m_constrExprs[i], row.size());
    }
    // The last projection is the divisor below. Near 0, newRow hardly differs from a combination
    // of the earlier rows.
    if (std::fabs(projections[last]) <= kVecTolerance) {
        if (DebugModes::FamDimConstrDebug) {
            ADumpContext& out = dbgOut();
            out.printf("Degenerate row in addDimConstr.\nDimConstrSys basis:\n");
            for (int i = 0; i <= last; ++i)
                printMatrixRow(out, m_basis[i], m_basis.numCols());
            out.printf("newRow:\n");
            printMatrixRow(out, newRow.data(), newRow.size());
            out.printf("rowDecomp:\n");
            printMatrixRow(out, projections.data(), projections.size());
        }
        A_WARN("Degenerate row in addDimConstr");
        m_basis.deleteRow(last);  // without an expression, it would break the correspondence of the matrices
        return Err_Failure;
    }
    scale(row.data(), 1.0 / projections[last], row.size());
    // Brings m_constrExprs level with the basis again.
    m_constrExprs.insertRow(last);
    std::copy(row.begin(), row.end(), m_constrExprs[last]);
    return Err_Success;
}

void DimConstrSys::describeDependent(const Arr<double>& newRow, const ConstrData& data,
                                     const DimValueExpr* decomposition, Owner<DimValueExpr>* equivalent,
                                     bool* consistent) const {
    // A dependent row is the sum of the basis rows times its projections, so its value is the same
    // sum of their expressions. Projections 2 and 3 on rows with the values 4 and 5 give 2 * 4 + 3
    // * 5 = 23.
    Arr<double> projections, row;
    matVecMult(m_basis, newRow, &projections);
    vecMatMult(projections, m_constrExprs, &row);
    Owner<DimValueExpr> expression;
    constrExprRowToDimExpr(row, &expression);
    // reduceToRoots has split this part off from the references, so it has to be added back.
    expression = combineDimValueExprs(expression.get(), 1.0, decomposition, 1.0);
    if (consistent)
        *consistent = isConsistent(data, expression.get());
    if (equivalent)
        *equivalent = std::move(expression);
}

// ---- Constraint data ----------------------------------------------------------------------------------------------

void DimConstrSys::addConstrData(const ElementIdIntPair& key, const ConstrData& data) {
    // For a key that is already present, the new data replaces the old and a warning is given.
    if (!m_constrDataMap.insert_or_assign(key, data).second)
        A_WARN("Duplicate constraint in addConstrData");
}

const DimConstrSys::ConstrData* DimConstrSys::getConstrData(const ElementIdIntPair& key) const {
    auto found = m_constrDataMap.find(key);
    return found == m_constrDataMap.end() ? nullptr : &found->second;
}

// Whether both sides are equal for all values of the label parameters. Coefficients are summed per parameter; constants
// have their own key.
bool DimConstrSys::isConsistent(const ConstrData& data, const DimValueExpr* equivalent) const {
    // Sums the equivalent minus the constraint's own value, and every sum has to vanish. A
    // constraint of 5 that equals two segments of 2 and 3 gives -5 + 2 + 3 = 0. If one of those
    // segments had a label, its parameter would keep the coefficient 1 and the result would be
    // false, whatever its current value.
    const ElementIdIntPair number(ElementId(), -1);
    kvo::Map<ElementIdIntPair, double> sums;
    if (data.m_isLabeled)
        sums[ElementIdIntPair(data.m_labelParamId, 0)] -= 1.0;
    else
        sums[number] -= data.m_value;
    if (equivalent) {
        sums[number] += equivalent->m_offset;
        for (const DimValueExprEntry& entry : equivalent->m_entries) {
            // A fixed segment contributes a number and a labeled one its parameter, so that
            // segments with the same label add up. Segments whose label has a negative parameter
            // id aren't summed that way and keep their own keys.
            const ConstrData* segment = getConstrData(entry.getKey());
            if (!segment)
                sums[entry.getKey()] += entry.m_coeff;  // a value without data
            else if (!segment->m_isLabeled)
                sums[number] += entry.m_coeff * segment->m_value;
            else if (segment->m_labelParamId.getInt() < 0)
                sums[entry.getKey()] += entry.m_coeff;
            else
                sums[ElementIdIntPair(segment->m_labelParamId, 0)] += entry.m_coeff;
        }
    }
    return std::all_of(sums.begin(), sums.end(),
                       [](const auto& sum) { return std::fabs(sum.second) <= kVecTolerance; });
}

bool DimConstrSys::exprHasDriver(const DimValueExpr* expression) const {
    if (!expression)
        return false;
    // Entries without constraint data don't count as drivers.
    return std::any_of(expression->m_entries.begin(), expression->m_entries.end(), [&](const DimValueExprEntry& entry) {
        const ConstrData* data = getConstrData(entry.getKey());
        return data && data->m_isDriver;
    });
}

void DimConstrSys::getDriverKeys(kvo::Set<ElementIdIntPair>* keys) const {
    // Adds to the set without clearing it.
    for (const auto& [key, data] : m_constrDataMap) {
        if (data.m_isDriver)
            keys->insert(key);
    }
}

// ---- Rows and columns ---------------------------------------------------------------------------------------------

int DimConstrSys::getDOFColumn(int dofId) const {
    // Columns are looked up by id because deleteDOFColumn shifts them; an index must not be kept
    // across a deletion.
    auto found = m_dofColumns.find(dofId);
    return A_ASSERT(found != m_dofColumns.end()) ? found->second : -1;
}

void DimConstrSys::deleteDOFColumn(int column) {
    if (!A_ASSERT(column >= 0 && column < m_basis.numCols()))
        return;
    // The matrix and the map have to change together. After column 1 of 0 to 3 is deleted, the
    // entries for 2 and 3 become 1 and 2.
    m_basis.deleteColumn(column);
    std::erase_if(m_dofColumns, [column](const auto& entry) { return entry.second == column; });
    for (auto& [id, other] : m_dofColumns) {
        if (other > column)
            --other;
    }
}

// Converts an expression to a row of m_constrExprs. With a null row, it only adds the missing
// columns. An unknown segment without `addMissing` is left out and reported as Err_Failure, while
// the rest of the row is still filled.
Err DimConstrSys::dimExprToConstrExprRow(const DimValueExpr* expression, Arr<double>* row, bool addMissing) {
    Err result = Err_Success;
    if (row) {
        row->clear();
        // The row was cleared before, so resizing leaves no old coefficients behind.
        row->resize(m_constrExprs.numCols());
        (*row)[0] = expression->m_offset;
    }
    for (const DimValueExprEntry& entry : expression->m_entries) {
        auto found = m_constrMap.find(entry.getKey());
        if (found == m_constrMap.end()) {
            if (!addMissing) {
                A_WARN("Bad ElementIdIntPair in dimExprToConstrExprRow");
                result = Err_Failure;
                continue;
            }
            // New columns go to the end, so that the indices in m_constrMap stay valid. The row
            // being filled has to grow as well. Whether a segment may be driven is decided by the
            // entry that first adds it.
            int column = m_constrExprs.numCols();
            m_constrExprs.insertColumn(column);
            found = m_constrMap.emplace(entry.getKey(), Column{column, entry.m_mayBeDriven}).first;
            if (row)
                row->append(0.0);
        }
        if (row)
            (*row)[found->second.index] = entry.m_coeff;
    }
    return result;
}

Err DimConstrSys::constrExprRowToDimExpr(const Arr<double>& row, Owner<DimValueExpr>* expression) const {
    // The reverse of dimExprToConstrExprRow. A row of another width can't be matched to the
    // columns, and the output is left as it was.
    if (row.size() != m_constrExprs.numCols())
        return A_WARNED(Err_Failure, "bad row in DimConstrSys::constrExprRowToDimExpr");
    *expression = Owner<DimValueExpr>(new DimValueExpr(row[0]));
    for (const auto& [key, column] : m_constrMap) {
        // Column 0 has already become the offset. Coefficients within the tolerance are dropped as
        // rounding.
        if (column.index > 0 && std::fabs(row[column.index]) > kVecTolerance)
            appendDimValueExprEntry(&(*expression)->m_entries, key, row[column.index], column.mayBeDriven);
    }
    return Err_Success;
}

// ---- Debug output -------------------------------------------------------------------------------------------------

void DimConstrSys::printMatrixRow(ADumpContext& out, const double* row, int count) const {
    for (int i = 0; i < count; ++i)
        out.printf("%7.3f", row[i]);
    out.printf("\n");
}

bool DimConstrSys::checkBasis() const {
    bool isGood = true;
    for (int i = 0; i < m_basis.numRows(); ++i) {
        // Starting at i checks each pair once, and the row itself for j = i, where the product has
        // to be 1 instead of 0.
        for (int j = i; j < m_basis.numRows(); ++j) {
            double d = dotProduct(m_basis[i], m_basis[j], m_basis.numCols());
            if (i == j ? almostEqual(d, 1.0) : std::fabs(d) <= kVecTolerance)
                continue;
            isGood = false;
            if (DebugModes::FamDimConstrDebug && i == j)
                dbgOut().printf("Basis row %d not normalized\n", i);
            else if (DebugModes::FamDimConstrDebug)
                dbgOut().printf("Basis rows %d and %d not orthogonal\n", i, j);
            // The warning doesn't depend on the debug mode; only the printed details do.
            A_WARN(i == j ? "Basis row not normalized" : "Basis rows not orthogonal");
        }
    }
    if (!isGood && DebugModes::FamDimConstrDebug) {
        dbgOut().printf("DimConstrSys basis:\n");
        for (int i = 0; i < m_basis.numRows(); ++i)
            printMatrixRow(dbgOut(), m_basis[i], m_basis.numCols());
    }
    return isGood;
}

void DimConstrSys::dumpSizes(ADumpContext& out) const {
    out.printf("DimConstrSys basis matrix size %d x %d; constraint map size %d\n", m_basis.numRows(), m_basis.numCols(),
               static_cast<int>(m_constrMap.size()));
}

void DimConstrSys::journalSizes() const {
    JournalData::fyiComment(AString::format("KW_FDC: DimConstrSys basis matrix size %d x %d; constraint map size %d",
                                            m_basis.numRows(), m_basis.numCols(),
                                            static_cast<int>(m_constrMap.size())));
    JournalData::fyiComment(AString::format("KW_FDC: Map sizes: GrefAndDirCache = %d; RefDOFMap = %d",
                                            GrefAndDirRegistry::get().size(), static_cast<int>(m_refDOFMap.size())));
}

void DimConstrSys::dump(ADumpContext& out) const {
    out.printf("DimConstrSys dump:\n");
    auto outer = out.addIndent(2);
    out.printf("m_refDOFMap:\n");
    auto inner = out.addIndent(2);
    for (const auto& [reference, dof] : m_refDOFMap) {
        const GeomRef& gref = reference->m_gref;
        const XYZ& dir = reference->m_dimDir;
        DOF* root = nullptr;
        // findRoot may relink the DOF to its root, so even a dump can shorten the chains, without
        // changing any relation.
        const DimValueExpr* offset = dof->findRoot(&root);
        out.printf("GRef(%d, %d, %d), dirVec[%g, %g, %g], group %d -> %d(%d) (%s)", gref.getElementId().getInt(),
                   gref.getGeomTag(), gref.getSubTag(), dir.x, dir.y, dir.z, reference->m_groupId.getInt(),
                   root->getId(), getDOFColumn(root->getId()), dof->isInSketch() ? "in" : "out");
        if (root != dof) {
            out.printf(" + ");
            if (offset)
                dumpDimValueExpr(out, *offset);
            else
                out.printf(" 0");
        }
        out.printf("\n");
    }
}
