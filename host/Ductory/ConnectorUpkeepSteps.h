// Further steps of components with connectors, in addition to those that keep them connected.
#pragma once

#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStep.h"

// A demolished component stays connected, because it exists until then, but no longer supplies or consumes anything.
// Notifies the connected elements.
class HylConnectorCheckPhaseDemolishedStep : public RegenStep {
public:
    explicit HylConnectorCheckPhaseDemolishedStep(ElementId owner) : RegenStep(AtomType::ConnectorSet, owner) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Commits the values computed for the connectors.
class MEPUpdateCalculatedParamsStep : public RegenStep {
public:
    explicit MEPUpdateCalculatedParamsStep(ElementId owner) : RegenStep(AtomType::ConnectorSystems, owner) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Handles values that can only be set in a type: a fitting searches for a matching type, other components keep theirs.
class CommitDelayedWriteParamsRegenStep : public RegenStep {
public:
    explicit CommitDelayedWriteParamsRegenStep(ElementId owner) : RegenStep(AtomType::DelayedParamWrites, owner) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
