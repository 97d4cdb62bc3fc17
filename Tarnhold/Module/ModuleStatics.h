// The module's name and singletons. To define a singleton of the module: A_SINGLETON(X, s_moduleStatics).
#pragma once

#include "Ostrel/DllStatics.h"

extern DllStatics s_moduleStatics;
