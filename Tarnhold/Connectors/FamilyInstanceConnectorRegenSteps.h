// How a component follows what it is connected to: it moves until its connector lies on the other one. On a duct or
// pipe it keeps its place along the line, and an air terminal turns so that it goes on facing it.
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
