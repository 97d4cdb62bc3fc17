// Checks instances against their hosts after each regeneration: whether they still cut them, and whether they are still
// on their face. An instance that is no longer on its face moves to another face in the same plane, or keeps its
// position without a host.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

// For inserts in several hosts. Each host checks inserts that are only in that host.
class CheckMultiHostCutStep : public RegenStep {
public:
    explicit CheckMultiHostCutStep(ElementId instance) : RegenStep(AtomType::MultiHostCutCheck, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isFaultyStepForPostError() const override { return true; }
};

class CheckPositionWRTHostStep : public RegenStep {
public:
    explicit CheckPositionWRTHostStep(ElementId instance) : RegenStep(AtomType::HostPositionCheck, instance) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
