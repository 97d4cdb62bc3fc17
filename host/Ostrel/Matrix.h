// A dense matrix, orthonormal bases stored in rows, least squares, and equivalence classes of numbers.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/VecOps.h"

#include <vector>

class Matrix {
public:
    explicit Matrix(bool = false) {}
    Matrix(int rows, int cols, bool = false);  // filled with zeros

    int numRows() const { return m_rows; }
    int numCols() const { return m_cols; }
    double* operator[](int row) { return m_values.data() + row * m_cols; }
    const double* operator[](int row) const { return m_values.data() + row * m_cols; }

    // Inserts zeros before the index; an index equal to the number of rows or columns appends. An invalid index changes
    // nothing.
    Err insertRow(int index);
    Err insertColumn(int index);
    Err deleteRow(int index);
    Err deleteColumn(int index);

private:
    int m_rows = 0, m_cols = 0;
    std::vector<double> m_values;
};

// Stored as the number of columns, followed by the values row by row.
class FieldVisit;
class ObjectReader;
class ObjectWriter;
template <class T>
struct FieldSerialiser;
template <>
struct FieldSerialiser<Matrix> {
    static void write(const Matrix& matrix, ObjectWriter& out);
    static void read(Matrix& matrix, ObjectReader& in);
    static bool visit(Matrix&, FieldVisit&) { return false; }
};

// Adds the component of the row perpendicular to the basis as a unit vector. Err_Dependent if there is none.
Err addToBasis(const Arr<double>& row, Matrix* basis);
Err addToBasis(const double* row, Matrix* basis);
XYZ projectPerpToBasis(const Matrix& basis, const XYZ& v);  // the component of v perpendicular to all rows

Err matVecMult(const Matrix& matrix, const Arr<double>& vector, Arr<double>* result);
Err vecMatMult(const Arr<double>& vector, const Matrix& matrix, Arr<double>* result);
double dotProduct(const double* a, const double* b, int count);

// The least-squares solution of a * x = b. The optional callback can abort with its own result.
Err solveNormalEqs(const Matrix& a, const Arr<double>& b, Arr<double>* x, kvo::Closure0<Err>* callback = nullptr);

class EquivalenceRelationTracker {
public:
    explicit EquivalenceRelationTracker(int count);
    void unionNodes(int a, int b, double weight = 0);
    int findRoot(int node);  // the same for all nodes of a class

private:
    Arr<int> m_parents;
};
