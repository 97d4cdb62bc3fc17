// Texts for result codes, for users and logs.
#pragma once

#include "Ostrel/Err.h"

const char* getErrText(Err err);
