// What a type hands over to have its family regenerated for it. The data is whole: it can be executed beside the data
// of other types, and for families with a document of their own also apart from the project. FamSymParExecDataImpl does
// the work; its variants say where the family's content is.
#pragma once

#include "Regeneration/FamSymParExecResult.h"

class FamSymParExecData : public ParallelizableExecutionData {
    A_CLASS(FamSymParExecData)
public:
    ~FamSymParExecData() override;

    unsigned m_geomStepVersion = -1;  // of the type's geometry step, once the regeneration has succeeded
};

// Stands for a run that preparation has already decided: executing it only passes the outcome on.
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
