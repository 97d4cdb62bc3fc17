// External programs that compute pressure losses; none are available.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/GUIDvalue.h"

namespace MEPServerGUIDUtils {
inline GUIDvalue getMEPServerId(ElementId /*category*/, int /*lossMethod*/) { return GUIDvalue(); }
}  // namespace MEPServerGUIDUtils
