#include "Log.h"

static const Logged s_here("other");
