// One change of a document. A benchmark whose changes are refused would measure nothing.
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
