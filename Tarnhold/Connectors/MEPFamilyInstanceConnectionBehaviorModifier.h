// Updates a component when its connected elements change, and notifies them when its own connectors move.
#pragma once

#include "Ductory/ConnectorSteps.h"

// Has no fields of its own, so its answers follow from the current connectors and their
// references. The protected overrides work as a set, and a change to what counts as a connected
// terminal affects them together.
class MEPFamilyInstanceConnectionBehaviorModifier : public MEPConnectionBehaviorModifier {
    A_CLASS(MEPFamilyInstanceConnectionBehaviorModifier)
public:
    MEPFamilyInstanceConnectionBehaviorModifier() = default;
    // Returns a new step that the caller owns. For a terminal, `from` is the duct's connector.
    HylRsConnectorKeepConnectedStep* getConnectorKeepConnectedStep(const ConnectorId& from,
                                                                   const ConnectorId& to) const override;

protected:
    void getDetermRegenSteps_(const Element* owner, Arr<RegenStep*>* steps) const override;
    void getAllAtoms_(const Element* owner, Arr<Atom>* atoms) const override;
    bool propagateStep_(const Element* owner, const Atom& atom, RegenStepRepository* repository, bool secondPass,
                        int mode) const override;
};
