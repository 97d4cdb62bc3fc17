// Takes over what a regeneration collected, and passes recorded changes on to the master. The
// contributions and the array history are moved, not copied, so the request no longer has them
// afterwards.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Regeneration/FamSymParExecResultImpl.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "Regeneration/ReplayItemsHolder.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(FamSymParExecResultImpl, FamSymParExecResult, A_CREATE)
A_FIELDS(FamSymParExecResultImpl, 1, A_F(m_memberIdxOfDummyCurveRef), A_F(m_visibilityIsOld), A_F(m_drawOrderedFGIdx),
         A_F(m_drawOrderedIndices), A_F(m_arrMembHistTable), A_F(m_idx2EffIdxMap), A_F(m_oHiData),
         A_F(m_pAddedFamSymIds))

FamSymParExecResultImpl::FamSymParExecResultImpl() = default;
FamSymParExecResultImpl::FamSymParExecResultImpl(Owner<FamSymRegenArgsHiData>& contributions, ArrMembHistTable& history)
    : m_oHiData(std::move(contributions)) {
    // The request is left with the empty table.
    m_arrMembHistTable.swap(history);
}
FamSymParExecResultImpl::~FamSymParExecResultImpl() = default;

void FamSymParExecResultImpl::applyReplayItemsToMaster(FamilySymbol* master) {
    if (!master)
        return;
    // Only warns: the changes are stored on a slave, too. Without a holder, nothing is stored.
    if (master->isASlave())
        A_WARN("Not a master");
    if (m_oReplayItemsHolder)
        m_oReplayItemsHolder->storeOnSymbol(master);
}
