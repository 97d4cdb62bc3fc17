// A callback that the next call of the same transaction relies on, so that it doesn't wait for the commit. It must not
// replace or delete elements, because that call may have been given one of them.
#pragma once

#include "TovelDB/Transactions/AfterExecutionCallback.h"

class CallbackBeforeNextCall : public AfterExecutionCallback {};
