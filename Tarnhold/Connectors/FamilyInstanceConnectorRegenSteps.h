// Moves a component with the elements it is connected to, until both connectors coincide. On a duct or pipe the
// component keeps its position along the line, and an air terminal is rotated to keep facing it.
#pragma once

#include "Ductory/ConnectorSteps.h"

class FamilyInstance;

class HylRsFamilyConnectorKeepConnectedStep : public HylRsConnectorKeepConnectedStep {
public:
    using HylRsConnectorKeepConnectedStep::HylRsConnectorKeepConnectedStep;
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }

private:
    void follow(FamilyInstance* instance, const Connector& from, const Connector& own);
};
