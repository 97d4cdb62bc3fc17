// The outcome of regenerating a family for one of its types.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "TovelDB/Regeneration/ParallelizableExecutionData.h"
#include "TovelDB/Transactions/FailureDefinition.h"

class FamilySymbol;

class FamSymParExecErrStatus {
    A_RECORD(FamSymParExecErrStatus)
public:
    bool m_bDidPostError = false;      // a failure was already posted for the type
    bool m_bShouldAbort = false;       // in that case, whether the step fails, too
    Err m_symErr = Err_Success;        // Err_RegenerationAborted: interrupted, says nothing about the type
    FailureDefinitionId m_errorMsgId;  // posted after a success, or instead of the general failure

    // Not stored. Failures reported by the family: the unresolved ones, and the resolved ones with their resolutions.
    Arr<AString> m_unresolvableErrors;
    Arr<AString> m_resolvedErrors;
    Arr<AString> m_resolvedCallbacks;
};

class FamSymParExecResult : public ParallelizableExecutionResult {
    A_CLASS(FamSymParExecResult)
public:
    FamSymParExecResult() = default;
    explicit FamSymParExecResult(const FamSymParExecErrStatus& status) : m_errStatus(status) {}
    ~FamSymParExecResult() override;

    // Stores the master's recorded changes for its next regeneration and for those of its slaves.
    virtual void applyReplayItemsToMaster(FamilySymbol* /*master*/) {}

    FamSymParExecErrStatus m_errStatus;
};
