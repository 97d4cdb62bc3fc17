/*
 * Defines what is stored of a regeneration request and its outcome, and the request whose outcome
 * is already known. Executing that one wraps its status in a plain result.
 */
#include "Regeneration/FamSymParExecData.h"

#include "Ostrel/ADDTable.h"

A_RECORD_DEF(FamSymParExecErrStatus)
A_FIELDS(FamSymParExecErrStatus, 1, A_F(m_bDidPostError), A_F(m_bShouldAbort), A_F(m_symErr), A_F(m_errorMsgId))

A_CLASS_DEF(FamSymParExecResult, ParallelizableExecutionResult, A_CREATE)
A_FIELDS(FamSymParExecResult, 1, A_F(m_errStatus))

A_CLASS_DEF(FamSymParExecData, ParallelizableExecutionData, A_ABSTRACT)
A_FIELDS(FamSymParExecData, 1, A_F(m_geomStepVersion))

A_CLASS_DEF(FamSymParExecDataDud, FamSymParExecData, A_CREATE)
A_FIELDS(FamSymParExecDataDud, 1)

FamSymParExecResult::~FamSymParExecResult() = default;
FamSymParExecData::~FamSymParExecData() = default;

FamSymParExecDataDud::FamSymParExecDataDud(const FamSymParExecErrStatus& status, unsigned geomStepVersion)
    : m_errStatus(status) {
    // A member of the base class can't be set in the initializer list.
    m_geomStepVersion = geomStepVersion;
}

// The status is copied, including its lists of failures.
Owner<ParallelizableExecutionResult> FamSymParExecDataDud::execute_() {
    return Owner<ParallelizableExecutionResult>(new FamSymParExecResult(m_errStatus));
}
