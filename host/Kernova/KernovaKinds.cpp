#define A_REGISTERS_KNOWN_KINDS
#include "Kernova/KernovaKinds.h"
