// The linear system of a family's dimension constraints, which exists for one rebuild or one driver update. Each
// constraint equates a combination of reference positions with an expression in segment values. The positions are the
// unknowns (degrees of freedom). The system keeps an orthonormal basis of the independent constraints and, for each
// basis row, the expression that it equals. For a dependent constraint, it returns the equivalent expression.
#pragma once

#include "Constraints/DimValueExpr.h"
#include "Constraints/GrefAndDir.h"
#include "Ostrel/Err.h"
#include "Ostrel/Matrix.h"

#include <memory>

class ADocument;
class ADumpContext;
class DimSegData;
class Family;

// One unknown. Merged unknowns form trees: each equals its parent plus an expression.
class DOF {
public:
    DOF(const GrefAndDir* firstRef, int id) : m_firstRef(firstRef), m_id(id) {}
    const GrefAndDir* getFirstRef() const { return m_firstRef; }
    bool isInSketch() const { return m_inSketch; }
    void setInSketch(bool inSketch) { m_inSketch = inSketch; }
    int getId() const { return m_id; }  // -1 once merged

    void mergeWith(DOF* target, Owner<DimValueExpr> offset);
    // The difference between this value and that of the root, null for a root. Compresses the path to the root.
    const DimValueExpr* findRoot(DOF** root);
    int getRootId() const;

private:
    const GrefAndDir* m_firstRef;
    DOF* m_parent = nullptr;
    Owner<DimValueExpr> m_offsetExpr;
    int m_id;
    bool m_inSketch = false;
};

class DimConstrSys {
public:
    DimConstrSys(const ADocument* doc, const Family* family);
    ~DimConstrSys();
    DimConstrSys(const DimConstrSys&) = delete;
    DimConstrSys& operator=(const DimConstrSys&) = delete;

    struct ConstrData {
        ElementId m_labelParamId;
        double m_value = 0.0;
        bool m_isDriver = false;
        bool m_isLabeled = false;  // the value is that of the label parameter, whatever m_value contains
    };
    struct Options {
        bool mayMergeDofs = true;
        bool requireKnownRefs = false;
        bool isConstraint = false;
        ConstrData data;
    };

    // Err_Dependent: the constraint follows from earlier ones, as described by the outputs; Err_NotFound: the options
    // require a known reference, but there is none; Err_Failure: unusable. Optional outputs may be null.
    Err addDimConstr(const ElementIdIntPair& key, const GrefAndDirExpr& references, const Options& options,
                     Owner<DimValueExpr>* equivalent = nullptr, bool* consistent = nullptr);
    Err addDimConstr(const DimValueExpr& value, const GrefAndDirExpr& references, const Options& options,
                     Owner<DimValueExpr>* equivalent = nullptr, bool* consistent = nullptr);
    void addConstrData(const ElementIdIntPair& key, const ConstrData& data);
    const ConstrData* getConstrData(const ElementIdIntPair& key) const;  // null if there is none

    Err addGeomRefExprDofs(const GrefAndDirExpr& references, Arr<DOF*>* dofs, Arr<double>* coefficients);
    // Null for a null reference.
    DOF* findOrAddDOF(const GrefAndDir* reference, DOF* use = nullptr);
    DOF* findDOF(const GrefAndDir* reference) const;
    bool hasKnownGref(const GrefAndDirExpr& references) const;

    bool isConsistent(const ConstrData& data, const DimValueExpr* equivalent) const;
    bool exprHasDriver(const DimValueExpr* expression) const;
    void getDriverKeys(kvo::Set<ElementIdIntPair>* keys) const;
    // Updates the stored segments to the current canonical references, and removes those with unknown references.
    void syncDimSegData(kvo::Map<ElementIdIntPair, DimSegData>* segments) const;

    int getNumDofs() const { return m_basis.numCols(); }
    int getNumRows() const { return m_basis.numRows(); }
    bool checkBasis() const;
    void dumpSizes(ADumpContext& out) const;
    void journalSizes() const;
    void dump(ADumpContext& out) const;

private:
    struct RootLess {
        bool operator()(const DOF* a, const DOF* b) const {
            return compareGrefAndDir(*a->getFirstRef(), *b->getFirstRef()) < 0;
        }
    };
    using Roots = kvo::Map<DOF*, double, RootLess>;
    struct Column {
        int index;
        bool mayBeDriven;
    };

    void shareAlongCurve(const GrefAndDir& reference, DOF* dof);
    void shareWith(const GeomRef& gref, const GrefAndDir& like, DOF* dof);
    Err reduceToRoots(const GrefAndDirExpr& references, Roots* roots, Owner<DimValueExpr>* decomposition);
    void mergeDofs(const Roots& roots, const DimValueExpr& value, const DimValueExpr* decomposition);
    void restoreOrthonormality(const Arr<int>& touched, const Arr<int>& modified);
    Err addExprRow(const Arr<double>& newRow, const DimValueExpr& value, const DimValueExpr* decomposition);
    void describeDependent(const Arr<double>& newRow, const ConstrData& data, const DimValueExpr* decomposition,
                           Owner<DimValueExpr>* equivalent, bool* consistent) const;

    int getDOFColumn(int dofId) const;
    void deleteDOFColumn(int column);
    Err dimExprToConstrExprRow(const DimValueExpr* expression, Arr<double>* row, bool addMissing);
    Err constrExprRowToDimExpr(const Arr<double>& row, Owner<DimValueExpr>* expression) const;
    void printMatrixRow(ADumpContext& out, const double* row, int count) const;

    const ADocument* m_doc;
    const Family* m_family;
    Matrix m_basis;
    Matrix m_constrExprs;  // column 0 is the constant, the others are segments
    kvo::Map<ElementIdIntPair, Column> m_constrMap;
    kvo::Map<ElementIdIntPair, ConstrData> m_constrDataMap;
    Arr<std::unique_ptr<DOF>> m_dofs;  // including merged ones
    kvo::Map<const GrefAndDir*, DOF*, GrefAndDirPtrCompare> m_refDOFMap;
    std::vector<std::pair<const GrefAndDir*, DOF*>> m_toShare;  // neighbours not searched yet
    bool m_isSharing = false;
    kvo::Map<int, int> m_dofColumns;  // id of an unknown to its column in the basis
    int m_nextDofId = 0;
};
