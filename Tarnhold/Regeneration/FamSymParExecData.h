// The input for regenerating a type's family. Types are regenerated one after the other. FamSymParExecDataImpl does the
// work; its subclasses differ in where the family's content is.
#pragma once

#include "Regeneration/FamSymParExecResult.h"

class FamSymParExecData : public ParallelizableExecutionData {
    A_CLASS(FamSymParExecData)
public:
    ~FamSymParExecData() override;

    unsigned m_geomStepVersion = -1;  // of the type's geometry step, after a successful regeneration
};

// Used if preparation has already determined the outcome: executing it just passes that on.
class FamSymParExecDataDud : public FamSymParExecData {
    A_CLASS(FamSymParExecDataDud)
public:
    FamSymParExecDataDud() = default;
    FamSymParExecDataDud(const FamSymParExecErrStatus& status, unsigned geomStepVersion);

    FamSymParExecErrStatus m_errStatus;

protected:
    bool canExecute_() const override { return false; }
    Owner<ParallelizableExecutionResult> execute_() override;
};
