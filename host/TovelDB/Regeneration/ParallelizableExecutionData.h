// The input and the result of a geometry step that runs in three parts: it packs its input, works on that, and stores
// the result. Despite the names, all steps run one after the other (GeomRebuild.cpp).
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class ParallelizableExecutionResult : public AObject {
    A_CLASS(ParallelizableExecutionResult)
public:
    ~ParallelizableExecutionResult() override;
};

class ParallelizableExecutionData : public AObject {
    A_CLASS(ParallelizableExecutionData)
public:
    ~ParallelizableExecutionData() override;
    bool canExecute() const { return canExecute_(); }
    Owner<ParallelizableExecutionResult> execute() { return execute_(); }

protected:
    virtual bool canExecute_() const = 0;
    virtual Owner<ParallelizableExecutionResult> execute_() = 0;
};
