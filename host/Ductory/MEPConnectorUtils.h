// Questions about the connectors of elements. There are none here.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Helpers/ConnectorEnumerations.h"

class Connector;
class ConnectorDataCell;
class Element;

namespace MEPConnectorUtils {
inline bool isFamilyConnector(const Connector*) { return false; }
inline bool isSystemConnector(const Connector*) { return false; }
inline void getConnectorDataCells(const Element*, Arr<const ConnectorDataCell*>* cells) { cells->clear(); }
inline void getConnectorOrderBySize(const Element*, ConnectorDomainType::Enum, Arr<int>& order) { order.clear(); }
}  // namespace MEPConnectorUtils
