// Old instances of doors and windows kept the places of their tags. They are gathered here while such a document is
// read, until its tags are brought up to date.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"

struct FamInstTagOrigins {
    XYZ m_plan;
    XYZ m_section;
    bool m_planInited = false;

    // By instance, of the document read last.
    static kvo::Map<ElementId, FamInstTagOrigins>& getAll();
};
