// Questions about the connectors of elements. There are none here.
#pragma once

class Connector;

namespace MEPConnectorUtils {
inline bool isFamilyConnector(const Connector*) { return false; }
inline bool isSystemConnector(const Connector*) { return false; }
}  // namespace MEPConnectorUtils
