// The module's name and singletons. Singletons of the module name it: A_SINGLETON(X, s_moduleStatics).
#pragma once

#include "Ostrel/DllStatics.h"

extern DllStatics s_moduleStatics;
