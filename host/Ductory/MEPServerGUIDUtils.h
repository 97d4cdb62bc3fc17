// The programs that compute pressure losses. There are none here.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/GUIDvalue.h"

namespace MEPServerGUIDUtils {
inline GUIDvalue getMEPServerId(ElementId /*category*/, int /*lossMethod*/) { return GUIDvalue(); }
}  // namespace MEPServerGUIDUtils
