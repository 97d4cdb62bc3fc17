// Records the messages posted at the end of a transaction without handling them.
#pragma once

#include "TovelDB/Transactions/FailuresAccessor.h"
#include "TovelDB/Transactions/IFailuresPreprocessor.h"
#include "TovelDB/Transactions/Transaction.h"

#include <vector>

// Call this before the transaction ends. The recorder keeps the pointer to the list, so the list
// has to live until then. It adds to the list without emptying it, and setEndOptions receives
// otherwise default options.
inline void recordFailures(Transaction* transaction, std::vector<FailureDefinitionId>* failures) {
    struct Recorder : IFailuresPreprocessor {
        explicit Recorder(std::vector<FailureDefinitionId>* failures) : m_failures(failures) {}
        FailureProcessingResult::Enum preprocessFailures_(FailuresAccessor* accessor) override {
            for (const FailureMessageAccessor& message : accessor->getFailureMessages())
                m_failures->push_back(message.getFailureDefinitionId());
            // Nothing is resolved or removed here, so the messages go on to the usual handling.
            return FailureProcessingResult::Continue;
        }
        std::vector<FailureDefinitionId>* m_failures;
    };
    EndUndoTransactionOptions options;
    options.setFailuresPreprocessor(Owner<IFailuresPreprocessor>(new Recorder(failures)));
    transaction->setEndOptions(options);
}
