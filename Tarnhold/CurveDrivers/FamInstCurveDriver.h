// The curve driver of beams and braces.
#pragma once

#include "CurveDrivers/CurveDriverEnumerations.h"
#include "CurveDrivers/StructCurveDriverBase.h"

class FamInstCurveDriver : public StructCurveDriverBase {
    A_CLASS(FamInstCurveDriver)
public:
    FamInstCurveDriver() = default;
    // An arc in an upright plane, or one that the beam's own plane follows.
    bool isCurvedBeam(const FamilyInstance*) const { return false; }
    // What the ends refer to: slots `end` and `end + 2` belong to an end.
    ElementId getStructRef(int slot) const { return slot >= 0 && slot < 4 ? m_structRefs[slot] : ElementId(); }
    // Does nothing for parts of the instance and for what it is a part of. -1 clears the slot.
    void setStructRef(FamilyInstance* instance, ElementId id, int slot);
    Err structRefContains(ElementId id, int* end) const;  // in the first slot of an end
    BeamOrientation::Enum getBeamOrientation() const { return BeamOrientation::Flush; }  // beams are not turned yet

private:
    ElementId m_structRefs[4];
    int m_version = 9;  // of the driver's behaviour: older documents keep theirs
};
