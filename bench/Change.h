// Makes one change to a document. Aborts if it is refused, because the benchmark would then measure nothing.
#pragma once

#include "TovelDB/Transactions/Transaction.h"

#include <cstdlib>

template <class Work>
void change(ADocument* doc, const Work& work) {
    Transaction transaction({}, doc, AString("Change"));
    work();
    if (transaction.commit() != Err_Success)
        std::abort();
}
