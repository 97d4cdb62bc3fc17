// Steps that each component with connectors has, besides those that keep it connected.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

// What is demolished stays connected, as it is there until then, but feeds and takes no more. What it is connected to
// notices it.
class HylConnectorCheckPhaseDemolishedStep : public RegenStep {
public:
    explicit HylConnectorCheckPhaseDemolishedStep(ElementId owner) : RegenStep(AtomType::ConnectorSet, owner) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Values that were computed for the connectors take the place of those that hold.
class MEPUpdateCalculatedParamsStep : public RegenStep {
public:
    explicit MEPUpdateCalculatedParamsStep(ElementId owner) : RegenStep(AtomType::ConnectorSystems, owner) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Values that only a type can have: a fitting looks for such a type, everything else keeps its own.
class CommitDelayedWriteParamsRegenStep : public RegenStep {
public:
    explicit CommitDelayedWriteParamsRegenStep(ElementId owner) : RegenStep(AtomType::DelayedParamWrites, owner) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
