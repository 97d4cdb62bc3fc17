/*
 * Logs the destruction of a static object in the module's second source file.
 */
#include "Log.h"

static const Logged kHere("other");
