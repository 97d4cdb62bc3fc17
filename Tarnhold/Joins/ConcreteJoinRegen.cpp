#include "Joins/ConcreteJoinGStep.h"

// The end stays as the driver of the member has cut it back.
Err ConcreteJoinGStep::regen(Element*) { return Err_Success; }
