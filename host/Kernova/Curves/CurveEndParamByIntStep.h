// Puts the end of a driving curve where it crosses the curves of those it is joined to. It belongs to the atom of the
// end that others determine, and leaves alone the atoms that say that the curve was placed from outside.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Regeneration/RegenStep.h"

class GCurve;
struct XYZ;

class CurveEndParamByIntStep : public RegenStep {
public:
    CurveEndParamByIntStep(ElementId element, int end, const Arr<ElementId>& neighbors, ElementId = ElementId(),
                           bool = false);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;

protected:
    int getEnd() const { return m_end; }
    Arr<ElementId> m_neighbors;  // the first that the curve crosses says where it ends

private:
    int m_end;
};

// Whether the curve reaches the point with that end, and does not have to turn round.
bool canEndAt(const GCurve& curve, int end, const XYZ& point);
