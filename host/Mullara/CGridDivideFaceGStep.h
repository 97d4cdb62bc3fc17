// Divides a face along the lines of a curtain grid. There are no objects of the class here.
#pragma once

#include "TovelDB/Regeneration/GeomStep.h"

class CGridDivideFaceGStep : public GeomStep {
    A_CLASS(CGridDivideFaceGStep)
public:
    bool isMarginRelevantSeg(int /*segment*/) const { return false; }
    // The parameter of the host's type that names the mullions of an edge.
    ElementId classifyEdgeForMullion(int /*edge*/) const { return ElementId(); }

protected:
    CGridDivideFaceGStep() = default;
};
