// A user's wish that is tried and refused. Whatever is said within a trial is taken back with it, so the reasons are
// posted again, and the transaction around it tells them.
#pragma once

#include "Ostrel/Err.h"

#include <functional>

class ADocument;

// Like DocTransactions::tryOrTakeBack.
Err tryOrRefuse(ADocument* doc, const std::function<Err()>& work);
// What went wrong in a document that nobody will see is reported in the one that it was made for.
void tellErrorsOf(ADocument* hidden, ADocument* doc);
