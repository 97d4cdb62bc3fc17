// Processes the failures of a transaction before anything else does. Also called if there are none, so that it can
// reset its state.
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

// For work that must either succeed without messages or be rolled back.
class RollBackOnErrorsIgnoreWarnings : public IFailuresPreprocessor {
protected:
    FailureProcessingResult::Enum preprocessFailures_(FailuresAccessor* accessor) override;
};
