// After each regeneration an instance is held against its hosts: whether it still cuts one of them, and whether it
// still stands on its face. One that has slid off goes over to the next face in the same plane, or keeps its place
// without a host.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

// For inserts in several hosts; each host looks at a single insert by itself.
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
