#define A_REGISTERS_KNOWN_KINDS
#include "TovelDB/TovelDBKinds.h"
