/*
 * Edits matrices stored row by row in one vector, and uses them for orthonormal bases, products
 * and least squares. It also groups equivalent nodes and stores matrices as arrays. Operations
 * that can fail return an Err, and the products and the solver build their result separately and
 * swap it in at the end, so a failure leaves the caller's result unchanged.
 */
#include "Ostrel/Matrix.h"

#include "Ostrel/ObjectText.h"

#include <algorithm>
#include <numeric>

Matrix::Matrix(int rows, int cols, bool) : m_rows(rows), m_cols(cols), m_values(std::size_t(rows) * cols) {}

// An index equal to the number of rows appends. The new row is all zeros.
Err Matrix::insertRow(int index) {
    if (index < 0 || index > m_rows)
        return Err_InvalidInput;
    m_values.insert(m_values.begin() + index * m_cols, m_cols, 0.0);
    ++m_rows;
    return Err_Success;
}

Err Matrix::deleteRow(int index) {
    if (index < 0 || index >= m_rows)
        return Err_InvalidInput;
    m_values.erase(m_values.begin() + index * m_cols, m_values.begin() + (index + 1) * m_cols);
    --m_rows;
    return Err_Success;
}

// Every row after the first moves in the vector, so the values are copied to a new matrix.
// Inserting at 1 into the rows (1, 2) and (3, 4) gives (1, 0, 2) and (3, 0, 4).
Err Matrix::insertColumn(int index) {
    if (index < 0 || index > m_cols)
        return Err_InvalidInput;
    Matrix wider(m_rows, m_cols + 1);
    for (int row = 0; row < m_rows; ++row) {
        const double* from = (*this)[row];
        std::copy(from, from + index, wider[row]);
        std::copy(from + index, from + m_cols, wider[row] + index + 1);
    }
    *this = std::move(wider);
    return Err_Success;
}

Err Matrix::deleteColumn(int index) {
    if (index < 0 || index >= m_cols)
        return Err_InvalidInput;
    Matrix narrower(m_rows, m_cols - 1);
    for (int row = 0; row < m_rows; ++row) {
        const double* from = (*this)[row];
        std::copy(from, from + index, narrower[row]);
        std::copy(from + index + 1, from + m_cols, narrower[row] + index);
    }
    *this = std::move(narrower);
    return Err_Success;
}

namespace {

// Rows of constraints are mostly zeros, so only the other values are multiplied.
std::vector<int> findNonZeros(const double* values, int count) {
    std::vector<int> used;
    for (int i = 0; i < count; ++i)
        if (values[i] != 0.0)
            used.push_back(i);
    return used;
}

double dotProductOf(const std::vector<int>& places, const double* a, const double* b) {
    double sum = 0;
    for (int i : places)
        sum += a[i] * b[i];
    return sum;
}

}  // namespace

// A basis without rows and columns takes its width from the first row. Otherwise the sizes must
// match.
Err addToBasis(const Arr<double>& row, Matrix* basis) {
    if (!basis || (row.size() != basis->numCols() && (basis->numRows() || basis->numCols())))
        return Err_InvalidInput;
    if (!basis->numCols())
        *basis = Matrix(0, row.size());
    return addToBasis(row.data(), basis);
}

// Subtracts the parts along the existing rows and appends what is left, scaled to length 1. With
// (1, 0, 0) in the basis, (3, 4, 0) leaves (0, 4, 0) and adds (0, 1, 0). This relies on the
// existing rows being orthonormal, as they are if all were added here.
Err addToBasis(const double* row, Matrix* basis) {
    if (!row || !basis)
        return Err_InvalidInput;
    const int count = basis->numCols();
    std::vector<double> rest(row, row + count);
    std::vector<int> used = findNonZeros(row, count);
    for (int pass = 0; pass < 2; ++pass)  // the second pass removes rounding errors of the first
        for (int i = 0; i < basis->numRows(); ++i) {
            const double* other = (*basis)[i];
            double part = dotProductOf(used, rest.data(), other);
            if (part == 0.0)
                continue;
            for (int j = 0; j < count; ++j)
                rest[j] -= part * other[j];
            // The subtraction can fill places that were zero and clear others, so the list must be
            // renewed before the next product.
            used = findNonZeros(rest.data(), count);
        }
    double length = std::sqrt(dotProduct(rest.data(), rest.data(), count));
    // Must come before the comparison below, which is false for NaN and would let such a row into
    // the basis.
    if (!std::isfinite(length))
        return Err_Failure;
    if (length <= kVecTolerance)
        return Err_Dependent;
    basis->insertRow(basis->numRows());
    std::transform(rest.begin(), rest.end(), (*basis)[basis->numRows() - 1], [=](double v) { return v / length; });
    return Err_Success;
}

// The rows must be orthonormal. If the basis doesn't have three columns, the vector comes back
// unchanged.
XYZ projectPerpToBasis(const Matrix& basis, const XYZ& v) {
    XYZ rest = v;
    if (basis.numCols() == 3)
        for (int i = 0; i < basis.numRows(); ++i)
            rest -= vecDot(rest, XYZ(basis[i])) * XYZ(basis[i]);
    return rest;
}

Err matVecMult(const Matrix& matrix, const Arr<double>& vector, Arr<double>* result) {
    if (!result || vector.size() != matrix.numCols())
        return Err_InvalidInput;
    const std::vector<int> used = findNonZeros(vector.data(), vector.size());
    Arr<double> product(matrix.numRows());
    for (int row = 0; row < matrix.numRows(); ++row)
        product[row] = dotProductOf(used, matrix[row], vector.data());
    // The vector is no longer needed here, so it may be the same object as the result.
    result->swap(product);
    return Err_Success;
}

Err vecMatMult(const Arr<double>& vector, const Matrix& matrix, Arr<double>* result) {
    if (!result || vector.size() != matrix.numRows())
        return Err_InvalidInput;
    Arr<double> product(matrix.numCols());
    for (int row : findNonZeros(vector.data(), vector.size()))
        for (int col = 0; col < matrix.numCols(); ++col)
            product[col] += vector[row] * matrix[row][col];
    result->swap(product);
    return Err_Success;
}

double dotProduct(const double* a, const double* b, int count) { return std::inner_product(a, a + count, b, 0.0); }

// Finds the x that brings a times x closest to b in the sum of squares. For a single column (1, 1)
// and b = (1, 3), the system is 2x = 4, so x is 2, the mean. The callback runs before each
// elimination step, and an error from it ends the solution early.
Err solveNormalEqs(const Matrix& a, const Arr<double>& b, Arr<double>* x, kvo::Closure0<Err>* callback) {
    const int rows = a.numRows(), count = a.numCols();
    if (!x || b.size() != rows)
        return Err_InvalidInput;
    // The transpose of a times a, with the transpose of a times b as an additional column.
    Matrix system(count, count + 1);
    for (int row = 0; row < rows; ++row)
        for (int i = 0; i < count; ++i)
            if (double factor = a[row][i]; factor != 0) {
                for (int j = 0; j < count; ++j)
                    system[i][j] += factor * a[row][j];
                system[i][count] += factor * b[row];
            }
    // The diagonal holds sums of squares, so its largest value gives the scale against which
    // pivots are judged.
    double largest = 0;
    for (int i = 0; i < count; ++i)
        largest = std::max(largest, system[i][i]);
    if (!std::isfinite(largest))
        return Err_Failure;

    // Eliminates with the largest remaining diagonal pivot. An unknown without a pivot depends on others and stays 0.
    std::vector<bool> solved(count);
    for (int step = 0; step < count; ++step) {
        if (Err err = callback ? (*callback)() : Err_Success)
            return err;
        // At least one unknown is still unsolved in each step, so a pivot is always found before
        // it is used as an index.
        int pivot = -1;
        for (int i = 0; i < count; ++i)
            if (!solved[i] && (pivot < 0 || system[i][i] > system[pivot][pivot]))
                pivot = i;
        // Written as a negation so that NaN ends the elimination too.
        if (!(system[pivot][pivot] > 1e-12 * largest))
            break;
        solved[pivot] = true;
        // Also clears the column in rows that are already solved, so no back substitution is
        // needed. The factor is taken before the inner loop overwrites the value it comes from.
        for (int i = 0; i < count; ++i)
            if (double factor = system[i][pivot] / system[pivot][pivot]; i != pivot && factor != 0)
                for (int j = 0; j <= count; ++j)
                    system[i][j] -= factor * system[pivot][j];
    }
    Arr<double> solution(count);
    // A solved row keeps its own diagonal and perhaps columns of unsolved unknowns, which are 0
    // and drop out. One division is therefore enough.
    for (int i = 0; i < count; ++i)
        if (solved[i])
            solution[i] = system[i][count] / system[i][i];
    x->swap(solution);
    return Err_Success;
}

EquivalenceRelationTracker::EquivalenceRelationTracker(int count) : m_parents(count) {
    std::iota(m_parents.begin(), m_parents.end(), 0);
}

// The smaller root wins, so the root of a group is its smallest node. After joining 3 with 5 and 5
// with 1, all three have root 1. Joining nodes of one group changes nothing.
void EquivalenceRelationTracker::unionNodes(int a, int b, double) {
    int rootA = findRoot(a), rootB = findRoot(b);
    m_parents[std::max(rootA, rootB)] = std::min(rootA, rootB);
}

// Links each visited node to its grandparent on the way, which shortens later searches. Parents
// are never larger than their nodes, so the loop ends at a root.
int EquivalenceRelationTracker::findRoot(int node) {
    while (m_parents[node] != node)
        node = m_parents[node] = m_parents[m_parents[node]];
    return node;
}

// Writes the number of columns, then the values by row: (1, 2) and (3, 4) become 2, 1, 2, 3, 4.
// The number of rows isn't written, because read derives it from the count of values.
void FieldSerialiser<Matrix>::write(const Matrix& matrix, ObjectWriter& out) {
    out.beginArray();
    out.writeInteger(matrix.numCols());
    for (int row = 0; row < matrix.numRows(); ++row)
        for (int column = 0; column < matrix.numCols(); ++column)
            out.writeDouble(matrix[row][column]);
    out.endArray();
}

void FieldSerialiser<Matrix>::read(Matrix& matrix, ObjectReader& in) {
    constexpr int kMostColumns = 1 << 20;
    ArrayReader elements(in);
    elements.require();
    const int columns = static_cast<int>(in.readInteger(0, kMostColumns));
    std::vector<double> values;
    while (elements.next())
        values.push_back(in.readDouble());
    // Tests for zero columns first, which avoids a division by zero. Without columns, no values
    // may follow.
    if (columns ? values.size() % columns : !values.empty())
        in.fail("a matrix with rows of unequal length");
    matrix = Matrix(columns ? static_cast<int>(values.size()) / columns : 0, columns);
    for (int row = 0; row < matrix.numRows(); ++row)
        std::copy_n(values.begin() + row * columns, columns, matrix[row]);
}
