// Shared by the sources of MEPCurve: its connectors, and what is joined to them.
#pragma once

#include "TovelDB/Connectors/ConnectorManager.h"

class MEPCurve;

constexpr double kJoinTolerance = 0.001;  // closer connectors count as coincident
constexpr int kFirstSeat = 2;             // the ends have indices 0 and 1

const Connector* getJoined(const Connector* connector);  // null if nothing is joined to it, or for a null connector
bool isUpright(const MEPCurve& curve);
Connector* addConnector(MEPCurve* curve, ConnectorManager* connectors, ConnectorType::Enum type, int index);
Owner<ConnectorManagerModifier> makeCurveConnectionBehavior();
