// What the result codes say, in words for the user or a log.
#pragma once

#include "Ostrel/Err.h"

const char* getErrText(Err err);
