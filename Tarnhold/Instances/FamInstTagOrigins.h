// Tag positions that old door and window instances stored. They are kept as upgrade notes until the document's tags
// have been upgraded.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"

struct FamInstTagOrigins {
    XYZ m_plan;
    XYZ m_section;
    bool m_planInited = false;
};
using TagOriginsByInstance = kvo::Map<ElementId, FamInstTagOrigins>;
