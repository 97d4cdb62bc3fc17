// Iterates over the parameter expressions of one element: first those needed for driving, then the additional ones.
#pragma once

#include "Constraints/FamDimConstrMgrImpl.h"

// Keeps a pointer to the manager and an iterator into one of its maps. The manager must therefore
// outlive this object, and the current entry must not be erased during the iteration.
class ElemParamExprIterImpl : public ElemParamExprIter {
public:
    ElemParamExprIterImpl(const FamDimConstrMgrImpl* manager, ElementId elementId);
    void increment() override;
    bool isDone() const override { return !m_pCurMap; }
    ParamExpr* getParamExpr() const override;
    const DimValueExpr* getDriver() const override;
    double evalDriver() const override;
    void getDrivingDimSet(kvo::Set<ElementId>* dimensions) const override;
    void getDrivingDimSegSet(kvo::Set<ElementIdIntPair>* segments) const override;

private:
    // Moves to the first entry of the element in the map. If there is none, returns false and
    // leaves the iterator in the done state.
    bool begin(const FamDimConstrMgrImpl::ParamExprMap& map);

    const FamDimConstrMgrImpl* m_pMgr;
    // Null when done; m_iter must not be dereferenced then.
    const FamDimConstrMgrImpl::ParamExprMap* m_pCurMap = nullptr;
    FamDimConstrMgrImpl::ParamExprMap::const_iterator m_iter;
    ElementId m_elemId;
};
