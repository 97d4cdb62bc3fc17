// Moves the end of a driving curve to its intersection with the curves it is joined to. The step belongs to the atom of
// the neighbour-determined end; it doesn't touch the atoms that signal a move from outside.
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
    Arr<ElementId> m_neighbors;  // the first one that the curve intersects determines the end

private:
    int m_end;
};

// Whether the curve can be extended or trimmed to the point at that end without reversing its direction.
bool canEndAt(const GCurve& curve, int end, const XYZ& point);
