// A geometry step that can run independently of the document: it packs its input, works only on that data, and stores
// the result afterwards. Neither input nor result may contain pointers into the document.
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
