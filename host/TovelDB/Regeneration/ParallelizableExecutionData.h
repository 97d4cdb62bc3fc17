// A geometry step that can run apart from the document: it packs what it needs, the work is done on the package alone,
// and the result is stored afterwards. Packages and results carry no pointer into the document.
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
