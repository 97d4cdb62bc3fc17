// What instances of types have in common when they are moved and regenerated.
#pragma once

#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenHelper.h"

// An instance goes where its transformation says.
class InstanceMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override;
    bool allowMirrorOrRotateZ() const override;  // as its type says
};

class InstanceRegenHelper : public RegenHelper {
public:
    using RegenHelper::RegenHelper;
};
