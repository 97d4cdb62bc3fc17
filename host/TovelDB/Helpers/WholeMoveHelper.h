// For what moves as a whole: turning and mirroring are transforms like any other.
#pragma once

#include "TovelDB/Helpers/MoveHelper.h"

class WholeMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err rotateWithIds(const GLine* axis, double angle, const Arr<ElementId>& ids, Arr<Atom>* atoms) override;
    Err mirror(const Plane* plane, const Arr<ElementId>& ids, Arr<Atom>* atoms) override;
};
