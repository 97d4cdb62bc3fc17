// Old instances of doors and windows kept the places of their tags. They are among the upgrade notes of such a
// document, until its tags are brought up to date.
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
