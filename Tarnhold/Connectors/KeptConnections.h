// Keeps pipes, ducts and wires in place when a component gets another family, or a new version of its own, that has the
// same connectors in another order.
#pragma once

#include "Kernova/FamilyContent/ConnectorData.h"
#include "Ostrel/Arr.h"
#include "TovelDB/Connectors/Connector.h"

#include <utility>
#include <vector>

class FamilyInstance;
class FamilySymbol;

class KeptConnections {
public:
    // In a new version, a connector with the same index is the same one, even if it has moved.
    enum class Change { OtherFamily, NewVersion };

    // Call this before the change, with the connectors before and after it. Disconnects whatever will belong to a
    // connector with another index.
    KeptConnections(FamilyInstance* instance, Change change, const Arr<ConnectorData>& before,
                    const FamilySymbol& newType, const Arr<ConnectorData>& after);
    void restore(FamilyInstance* instance) const;  // call this when the instance has its new connectors

private:
    std::vector<std::pair<int, ConnectorId>> m_moved;  // by index of the new connector
};
