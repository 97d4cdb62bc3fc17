// Divides parts along profiles, with gaps between them. Not built: the gaps are data only.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class PartMakerMethodToDivideVolumes {
public:
    ElementId m_profileTypeId;
    kvo::Set<double> m_gapWidths;
    kvo::Set<ElementId>& getProfileInstsFW() { return m_profileInstances; }  // one hidden instance for each width

private:
    kvo::Set<ElementId> m_profileInstances;
};
