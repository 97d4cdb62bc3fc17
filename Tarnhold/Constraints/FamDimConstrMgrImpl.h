// The constraint manager, stored with its family. It contains what the last rebuild found out about the dimensions. The
// keys of its maps are:
// - (dimension, segment) for a segment
// - (dimension, -k) for the equality of segments k-1 and k
// - (element, negative number) for a parameter expression of the element
// - (element, geometry tag) for a fixed reference
// - (family, i) for a reference fixed by the current regeneration
#pragma once

#include "Constraints/DimSegData.h"
#include "Constraints/DimValueExpr.h"
#include "Constraints/GrefAndDir.h"
#include "Family/FamDimConstrMgr.h"
#include "Kernova/Dimensions/ParamExpr.h"
#include "Ostrel/ElementIdIntPair.h"

class ADocument;

namespace DebugModes {
class DebugMode;
extern DebugMode FamDimConstrDisableMergeDOFs;
extern DebugMode FamDimConstrFixedByRegenUseValue;
}  // namespace DebugModes

class FamDimConstrMgrImpl : public FamDimConstrMgr {
    A_CLASS(FamDimConstrMgrImpl)
public:
    using Key = ElementIdIntPair;
    using ExprMap = kvo::Map<Key, DimValueExprOwner>;
    using ParamExprMap = kvo::Map<Key, ParamExpr>;
    using RefMap = kvo::Map<Key, GrefAndDir>;
    using SegDataMap = kvo::Map<Key, DimSegData>;

    FamDimConstrMgrImpl() : FamDimConstrMgr(nullptr) {}  // for reading a document
    explicit FamDimConstrMgrImpl(Family* family) : FamDimConstrMgr(family) {}
    void dump(ADumpContext& out) const override;

    // ---- Around a regeneration (FamDimConstrMgrImpl_Update.cpp) -------------------------------------------------
    void preRegenUpdateDrivenDims(const WriteAccess<FamDimConstrMgr>& access) override { clearPending(access); }
    void postRegenUpdateDrivenDims(const WriteAccess<FamDimConstrMgr>& access) override { clearPending(access); }
    bool shouldRegenerateImmediately(const Atom& atom) const override;
    Err updateFamDimDriver(const kvo::Set<Atom>& regenerated, const WriteAccess<FamDimConstrMgr>& access) override;

    // ---- Rebuild (FamDimConstrMgrImpl_Rebuild.cpp) --------------------------------------------------------------
    Err redoAllConstraints(const WriteAccess<FamDimConstrMgr>& access, bool loading, bool* changed) override;
    void clearAllConstraints(const WriteAccess<FamDimConstrMgr>& access) override;
    void reportOverconstrainedParamExpr(ElementId id, ParamExpr* expression, double value, double driverValue) override;

    // ---- Values and their dependencies (FamDimConstrMgrImpl_Evaluation.cpp) -------------------------------------
    Err evalDrivenDimSeg(ElementId dimensionId, int segment, double* value, const kvo::Set<Atom>* regenerating,
                         bool* failed) const override;
    // If `parents` is given, nothing is measured; it receives the atoms that the value depends on.
    double evalDimSegValue(const Key& key, const kvo::Set<Atom>* regenerating = nullptr, bool* failed = nullptr,
                           Arr<Atom>* parents = nullptr) const;
    Err evalDimValueExpr(const DimValueExpr& expression, double* value, const kvo::Set<Atom>* regenerating = nullptr,
                         bool* failed = nullptr) const;
    void addDimValueExprEvalParents(const DimValueExpr& expression, Arr<Atom>* parents) const;
    void getDimDriverRedoParents(const Family* family, Arr<Atom>* parents) const override;
    void getDimDriverUpdateParents(ElementEvaluator& evaluator, Arr<Atom>* parents) const override;
    void getDriverEvalParents(Arr<Atom>* parents) const override;

    // ---- Queries (FamDimConstrMgrImpl_Queries.cpp) --------------------------------------------------------------
    bool isDimDriven(ElementEvaluator& evaluator, ElementId dimensionId, bool* allDriven) const override;
    bool dimCanBeDriven(ElementId dimensionId, bool editorFamily, Arr<Atom>* parents) const override;
    bool isDimSegDriven(ElementId dimensionId, int segment, Arr<Atom>* parents) const override;
    void getDrivenDimSegSet(kvo::Set<Key>* segments) const override;
    void getDrivenDimSet(kvo::Set<ElementId>* dimensions) const override;
    void getDrivenElemSet(kvo::Set<ElementId>* elements) const override;
    bool isDimSegPropagatedByDriving(ElementId dimensionId, int segment) const override;
    bool isDimSegRedundant(ElementId dimensionId, int segment) const override;
    bool isInDimDriver(ElementId id) const override;
    bool isDimSegRelatedToDrivenDims(ElementId dimensionId, int segment) const override;
    bool areElemParamsDriven(ElementId id, kvo::Set<ElementId>* paramIds, kvo::Set<Key>* dimParams,
                             Arr<Atom>* parents) const override;
    ElemParamExprIter* newElemParamExprIter(ElementId id) const override;
    void removeIdsFromDimDriver(const kvo::Closure1<ElementId, bool>& shouldRemove) override;
    void purgeDrivenDimDataInLoadedFamily(const WriteAccess<FamDimConstrMgr>& access) override;
    void getAllDimDriverIds(kvo::Set<ElementId>* ids, bool withSketches) const override;

    const DimValueExpr* findDriver(const Key& key) const;  // null if the key isn't driven
    const ParamExpr* findParamExpr(const Key& key) const;
    const GrefAndDir* findFixedRef(const Key& key) const;

private:
    friend class ElemParamExprIterImpl;
    friend class FamDimConstrRebuild;
    friend class FamDimConstrDriverUpdate;
    friend class FamDimConstrGroupPropagation;
    friend struct FamDimConstrMgrRetired;

    const ADocument* getDoc() const;
    // The current driven segments: during a regeneration, those of its driver update.
    const ExprMap& getCurrentDriven() const {
        return m_usePendingDrivenDimSegs ? m_pendingDrivenDimSegs : m_drivenDimSegs;
    }
    void clearPending(const WriteAccess<FamDimConstrMgr>& access);
    void pruneParamExprsAndFixedRefs();

    // Stored
    ParamExprMap m_paramExprs;
    ExprMap m_drivenDimSegs;
    ExprMap m_ignoredDimValueExprs;  // not used for driving, but maybe by the driver update
    ExprMap m_overconstrDimSegs;
    RefMap m_fixedRefs;
    ExprMap m_redundantConstrs;
    kvo::Set<Key> m_propagatedDrivers;  // drivers that affect a driven value
    SegDataMap m_dimSegDataMap;
    ParamExprMap m_additionalParamExprs;
    RefMap m_additionalFixedRefs;

    // Only during a regeneration
    RefMap m_fixedByRegenRefs;
    kvo::Map<Key, double> m_fixedByRegenValues;
    ExprMap m_pendingDrivenDimSegs;
    bool m_usePendingDrivenDimSegs = false;
};

// ---- Map helpers --------------------------------------------------------------------------------------------------

void setDimValueExpr(FamDimConstrMgrImpl::ExprMap* map, const ElementIdIntPair& key, Owner<DimValueExpr> expression);
bool exprUsesDimension(const DimValueExpr* expression, const kvo::Closure1<ElementId, bool>& predicate);
void addExprKeys(const FamDimConstrMgrImpl::ExprMap& map,
                 kvo::Set<ElementIdIntPair>* keys);  // including those of their terms

// ---- Measuring (FamDimConstrMgrImpl_Evaluation.cpp) ---------------------------------------------------------------

double evalGrefAndDir(const GrefAndDir& reference, const ADocument* doc, Arr<Atom>* parents = nullptr);
// Returns 0 on success. If `parents` is given, it receives the atoms that the position depends on.
int evalGeomRefAlongDir(const ADocument* doc, const GeomRef& gref, const XYZ& direction, int refFlip, double* value,
                        Arr<Atom>* parents);
// Adds the atoms that would be touched by moving the reference along its direction.
void addGrefAndDirMoveAtoms(const GrefAndDir& reference, const ADocument* doc, kvo::Set<Atom>* atoms);
// The sketch solver that places the referenced element, -1 if there is none.
ElementId getSketchSolverId(const ADocument* doc, const GeomRef& gref);
// For a point hosted on a curve: the sketch of that curve.
ElementId getHostCurveSketchId(const ADocument* doc, const GeomRef& gref);
