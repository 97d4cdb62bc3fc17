// Deletes elements after the regeneration, with all that cannot live without them. Those that are gone by then do not
// matter.
#pragma once

#include "TovelDB/Transactions/AfterExecutionCallback.h"

class DeleteSeveralCallback : public AfterExecutionCallback {
public:
    explicit DeleteSeveralCallback(const kvo::Set<ElementId>& ids) : m_ids(ids) {}
    Err operator()(ADocument* doc) const override;

private:
    kvo::Set<ElementId> m_ids;
};
