/*
 * Gives the names of flow directions and system classifications, in the order of their values from
 * 0 without gaps: Out is 2, and CableTrayConduit, the last, is 32.
 */
#include "TovelDB/Connectors/ConnectorEnumerations.h"

#include "Ostrel/EnumNames.h"

A_ENUM_NAMES(FlowDirectionType, Bidirectional, In, Out)
A_ENUM_NAMES(SystemClassification, Undefined, SupplyAir, ReturnAir, ExhaustAir, OtherAir, Data, Power, SupplyHydronic,
             ReturnHydronic, Telephone, Security, FireAlarm, NurseCall, Controls, Communication, CondensateDrain,
             Sanitary, Vent, Storm, DomesticWaterDhw, DomesticWaterChw, Recirculation, OtherPipe, FireProtectionWet,
             FireProtectionDry, FireProtectionPreaction, FireProtectionOther, Switch, Fitting, Global, PowerBalanced,
             PowerUnbalanced, CableTrayConduit)
