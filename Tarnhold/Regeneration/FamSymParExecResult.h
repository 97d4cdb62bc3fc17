// How the regeneration of a family for one of its types went.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "TovelDB/Regeneration/ParallelizableExecutionData.h"
#include "TovelDB/Transactions/FailureDefinition.h"

class FamilySymbol;

class FamSymParExecErrStatus {
    A_RECORD(FamSymParExecErrStatus)
public:
    bool m_bDidPostError = false;      // a failure was posted for the type already
    bool m_bShouldAbort = false;       // with that: the step fails too
    Err m_symErr = Err_Success;        // Err_RegenerationAborted: stopped, which says nothing about the type
    FailureDefinitionId m_errorMsgId;  // to be posted after success, or instead of the general one after failure

    // Not stored. What the family reported: failures that nothing resolved; those that were, each with its resolution.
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

    // Hands over what the master keeps for its next regeneration, and for those of its slaves.
    virtual void applyReplayItemsToMaster(FamilySymbol* /*master*/) {}

    FamSymParExecErrStatus m_errStatus;
};
