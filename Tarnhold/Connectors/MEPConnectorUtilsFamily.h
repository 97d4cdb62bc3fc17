// The connectors of components, and what their families define for them.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Connectors/ConnectorEnumerations.h"

class Connector;
class ConnectorDataCell;
class ConnectorModifier;
class Element;
class FamilyBase;
class FamilyInstance;
class ParameterValue;

namespace MEPConnectorUtils {

// ---- Connectors ------------------------------------------------------------------------------------------------
// New connectors with the modifiers for components. The caller owns them.
Connector* createFamilyConnector(Element* owner, ConnectorType::Enum type, ConnectorDomainType::Enum domain);
Connector* createFamilySurfaceConnector(Element* owner, ConnectorType::Enum type, ConnectorDomainType::Enum domain);
void addDomainModifiers(Connector* connector, ConnectorDomainType::Enum domain);
Owner<ConnectorModifier> createDataModifier(ConnectorDomainType::Enum domain);  // null for other domains
bool isFamilyConnector(const Connector* connector);                             // includes surface connectors
bool isFamilySurfaceConnector(const Connector* connector);

// ---- Family data -----------------------------------------------------------------------------------------------

const FamilyBase* getFamilyBase(const Element* typeOrInstance);  // null for other elements
void getConnectorDataCells(const Element* typeOrInstance, Arr<const ConnectorDataCell*>* cells);
void computeMissingConnectorData(FamilyBase* family);  // used while the document is loading

// A connector's value in a type or instance: the driving family parameter's, otherwise its own. May be null.
Owner<ParameterValue> getFamilyConnectorParamValue(const Element* typeOrInstance, const ConnectorDataCell* cell,
                                                   ElementId connectorParam);

// The connectors of one domain by descending cross-section, except that the primary connector and the one linked to it
// stay together. For types, `order` contains positions of data cells; for other elements, positions among their
// physical connectors.
void getConnectorOrderBySize(const Element* element, ConnectorDomainType::Enum domain, Arr<int>& order);

// ---- Nested components -----------------------------------------------------------------------------------------
const FamilyInstance* getTopestSuperInstance(const FamilyInstance* instance);  // null if the instance isn't nested
ElementId getHostId(const FamilyInstance* instance);                           // host of the outermost instance

}  // namespace MEPConnectorUtils
