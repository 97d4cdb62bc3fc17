// A user's wish that is tried and refused. Whatever is said within a trial is taken back with it, so the reasons are
// posted again, and the transaction around it tells them.
#pragma once

#include "Ostrel/Err.h"

#include <functional>

class ADocument;

// Like DocTransactions::tryOrTakeBack.
Err tryOrRefuse(ADocument* doc, const std::function<Err()>& work);
