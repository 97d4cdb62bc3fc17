// Common move and regeneration helpers for instances.
#pragma once

#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenHelper.h"

// Applies the transform to the instance.
class InstanceMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override;
    bool allowMirrorOrRotateZ() const override;  // as defined by its type
};

class InstanceRegenHelper : public RegenHelper {
public:
    using RegenHelper::RegenHelper;
};
