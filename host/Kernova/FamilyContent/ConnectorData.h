// The position of a family's connector in one of its types.
#pragma once
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/Trf.h"

class ConnectorData {
    A_RECORD(ConnectorData)
public:
    ConnectorData() = default;
    ConnectorData(int connectorIdx, const Trf& trf) : m_connectorIdx(connectorIdx), m_trf(trf) {}

    int getConnectorIdx() const { return m_connectorIdx; }
    const Trf& getConnectorTrf() const { return m_trf; }  // z points out of the element

private:
    int m_connectorIdx = -1;
    Trf m_trf;
};
