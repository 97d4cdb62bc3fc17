// Given to a transaction to look at its failures before anybody else does. Also asked when there are none, so that it
// can reset what it remembers.
#pragma once

#include "Ostrel/InterfaceBase.h"
#include "Ostrel/WeakPointer.h"
#include "TovelDB/Transactions/FailuresAccessor.h"

class IFailuresPreprocessor : public ReferenceableClass, public InterfaceBase {
public:
    ~IFailuresPreprocessor() override;
    virtual FailureProcessingResult::Enum preprocessFailures(FailuresAccessor* accessor) {
        return preprocessFailures_(accessor);
    }

protected:
    virtual FailureProcessingResult::Enum preprocessFailures_(FailuresAccessor*) {
        return FailureProcessingResult::Continue;
    }
};

// For work that must either succeed quietly or not happen at all.
class RollBackOnErrorsIgnoreWarnings : public IFailuresPreprocessor {
protected:
    FailureProcessingResult::Enum preprocessFailures_(FailuresAccessor* accessor) override;
};
