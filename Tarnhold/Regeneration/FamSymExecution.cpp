// Regenerates a family with the values of a type, and gathers what its members contribute to it.
#include "Ostrel/NotBuilt.h"
#include "Regeneration/FamSymParExecDataImpl.h"
#include "Regeneration/FamSymParExecResultImpl.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "Regeneration/ReplayItemsHolder.h"

Owner<ParallelizableExecutionResult> FamSymParExecDataImpl::execute_() {
    notBuilt<void>("FamSymParExecDataImpl::execute_");
    Owner<FamSymParExecResultImpl> result(new FamSymParExecResultImpl(m_oHiData, m_arrMembHistTable));
    result->m_errStatus.m_symErr = Err_Failure;
    return result;
}
