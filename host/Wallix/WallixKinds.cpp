#define A_REGISTERS_KNOWN_KINDS
#include "Wallix/WallixKinds.h"
