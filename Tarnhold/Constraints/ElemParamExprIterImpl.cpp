/*
 * Walks the parameter expressions of one element through two maps of the manager and finds what
 * drives each. The constructor moves to the first entry, and increment goes on to the second map
 * when the first has no more entries for the element. A null m_pCurMap marks the end, and each
 * accessor checks it before touching the iterator. Drivers are looked up in the manager by the
 * current key at each call, so they aren't cached here.
 */
#include "Constraints/ElemParamExprIterImpl.h"

#include "Kernova/Dimensions/Dimension.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"

#include <climits>

#define A_SOURCE "Elem\\FamDimConstrImpl"

ElemParamExprIterImpl::ElemParamExprIterImpl(const FamDimConstrMgrImpl* manager, ElementId elementId)
    : m_pMgr(manager), m_elemId(elementId) {
    const bool found = begin(manager->m_paramExprs) || begin(manager->m_additionalParamExprs);
    // For a dimension the position found is discarded, so the iteration is done from the start.
    if (found && manager->getDoc()->getElementAs<Dimension>(elementId))
        m_pCurMap = nullptr;
}

bool ElemParamExprIterImpl::begin(const FamDimConstrMgrImpl::ParamExprMap& map) {
    // Relies on keys being ordered by element id first: INT_MIN is the lowest second part, so the
    // search lands on the first entry of this element or, if it has none, beyond it.
    m_iter = map.lower_bound(ElementIdIntPair(m_elemId, INT_MIN));
    const bool found = m_iter != map.end() && m_iter->first.getElementId() == m_elemId;
    m_pCurMap = found ? &map : nullptr;
    return found;
}

void ElemParamExprIterImpl::increment() {
    if (isDone()) {
        A_WARN("Invalid call to increment");
        return;
    }
    ++m_iter;
    if (m_iter != m_pCurMap->end() && m_iter->first.getElementId() == m_elemId)
        return;
    // The second map is entered at most once. If the element has no entries there, begin sets
    // m_pCurMap to null and the iteration ends.
    if (m_pCurMap == &m_pMgr->m_additionalParamExprs)
        m_pCurMap = nullptr;
    else
        begin(m_pMgr->m_additionalParamExprs);
}

ParamExpr* ElemParamExprIterImpl::getParamExpr() const {
    // The cast lets callers change the expression stored in the manager through a const iterator.
    // The key can't be changed this way.
    if (!isDone())
        return const_cast<ParamExpr*>(&m_iter->second);
    A_WARN("Invalid call to getParamExpr");
    return nullptr;
}

const DimValueExpr* ElemParamExprIterImpl::getDriver() const {
    if (!isDone())
        return m_pMgr->findDriver(m_iter->first);
    A_WARN("Invalid call to getDriver");
    return nullptr;
}

// Gives the value that the driver yields from the segments; without a driver, it evaluates the
// parameter expression itself in the document.
double ElemParamExprIterImpl::evalDriver() const {
    if (isDone())
        return A_WARNED(0.0, "Invalid call to evalDriver");
    const DimValueExpr* driver = m_pMgr->findDriver(m_iter->first);
    if (!driver)
        return m_iter->second.evaluate(m_pMgr->getDoc());
    double value = 0.0;
    m_pMgr->evalDimValueExpr(*driver, &value);
    return value;
}

// Adds to the set without clearing it, and adds nothing if there is no driver. Several segments of
// one dimension give a single id; getDrivingDimSegSet keeps them apart.
void ElemParamExprIterImpl::getDrivingDimSet(kvo::Set<ElementId>* dimensions) const {
    if (isDone()) {
        A_WARN("Invalid call to getDrivingDimSet");
        return;
    }
    if (const DimValueExpr* driver = m_pMgr->findDriver(m_iter->first)) {
        for (const DimValueExprEntry& entry : driver->m_entries)
            dimensions->insert(entry.m_dimId);
    }
}

void ElemParamExprIterImpl::getDrivingDimSegSet(kvo::Set<ElementIdIntPair>* segments) const {
    if (isDone()) {
        A_WARN("Invalid call to getDrivingDimSegSet");
        return;
    }
    if (const DimValueExpr* driver = m_pMgr->findDriver(m_iter->first)) {
        for (const DimValueExprEntry& entry : driver->m_entries)
            segments->insert(entry.getKey());
    }
}
