// Keeps pipes, ducts and wires in place when a component gets another family, or a new version of its own, that has the
// same connectors in another order.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Connectors/Connector.h"

#include <utility>
#include <vector>

class ADocument;
class ConnectorData;
class FamilyInstance;
class FamilySymbol;

class KeptConnections {
public:
    // In a new version, a connector with the same index is the same one, even if it has moved.
    enum class Change { OtherFamily, NewVersion };
    explicit KeptConnections(Change change) : m_change(change) {}

    // Call this before the change, for each instance, with its connectors before and after it. Disconnects whatever
    // will belong to a connector with another index, or to none.
    void add(FamilyInstance* instance, const Arr<ConnectorData>& before, const FamilySymbol& newType,
             const Arr<ConnectorData>& after);
    // Call this when all instances have their new connectors. Warns about those that are gone, and about elements that
    // are now connected elsewhere, because in a new version theirs may be gone, too.
    void restore(ADocument* doc) const;

private:
    Change m_change;
    // Both ends may belong to instances that change, so they are stored with their former indices.
    std::vector<std::pair<ConnectorId, ConnectorId>> m_connections;
    kvo::Map<std::pair<ElementId, int>, int> m_newIndices;  // -1 for connectors that are gone
    kvo::Set<std::pair<ElementId, int>> m_guessed;          // former indices of those that may be gone
};
