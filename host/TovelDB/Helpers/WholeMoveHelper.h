// For elements that are moved as a whole: rotation and mirroring are handled like any other transform.
#pragma once

#include "TovelDB/Helpers/MoveHelper.h"

class WholeMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err rotateWithIds(const GLine* axis, double angle, const Arr<ElementId>& ids, Arr<Atom>* atoms) override;
    Err mirror(const Plane* plane, const Arr<ElementId>& ids, Arr<Atom>* atoms) override;
};
