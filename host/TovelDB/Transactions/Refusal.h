// For user operations that are tried and refused. Rolling back a trial also drops its messages, so the reasons are
// posted again for the surrounding transaction.
#pragma once

#include "Ostrel/Err.h"

#include <functional>

class ADocument;

// Like DocTransactions::tryOrRollBack, but keeps the errors.
Err tryOrRefuse(ADocument* doc, const std::function<Err()>& work);
// Posts the errors of a temporary document in the document it was created for.
void forwardErrors(ADocument* hidden, ADocument* doc);
