// Deletes elements with everything that depends on them after the regeneration. Skips those that no longer exist.
#pragma once

#include "TovelDB/Transactions/AfterExecutionCallback.h"

class DeleteSeveralCallback : public AfterExecutionCallback {
public:
    explicit DeleteSeveralCallback(const kvo::Set<ElementId>& ids) : m_ids(ids) {}
    Err operator()(ADocument* doc) const override;

private:
    kvo::Set<ElementId> m_ids;
};
