// Connector helpers shared by the MEPCurve sources.
#pragma once

#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Transactions/FailureDefinition.h"

class MEPCurve;

constexpr double kJoinTolerance = 0.001;  // closer connectors count as coincident
constexpr int kFirstSeat = 2;             // the ends have indices 0 and 1
inline constexpr FailureDefinitionId kCopyBeyondEnd{"94C7E1A0-2B5F-4D83-8A6E-F03D71B95C42"};

const Connector* getJoined(const Connector* connector);  // null if there is none; accepts null
bool isUpright(const MEPCurve& curve);
Connector* addConnector(MEPCurve* curve, ConnectorManager* connectors, ConnectorType::Enum type, int index);
Owner<ConnectorManagerModifier> makeCurveConnectionBehavior();
