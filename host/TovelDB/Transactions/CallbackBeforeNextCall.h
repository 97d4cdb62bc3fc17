// A callback that the next call of the same transaction relies on, so that it doesn't wait for the commit. Callers may
// still hold elements, so it must not delete any, unless a deletion has posted it: then it runs at the end of that.
#pragma once

#include "TovelDB/Transactions/AfterExecutionCallback.h"

class CallbackBeforeNextCall : public AfterExecutionCallback {};
