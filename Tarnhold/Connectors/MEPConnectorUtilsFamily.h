// The connectors of components, and what their families say of them.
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
// New, with the modifiers that make it one of a component; the caller's.
Connector* createFamilyConnector(Element* owner, ConnectorType::Enum type, ConnectorDomainType::Enum domain);
Connector* createFamilySurfaceConnector(Element* owner, ConnectorType::Enum type, ConnectorDomainType::Enum domain);
void addDomainModifiers(Connector* connector, ConnectorDomainType::Enum domain);
Owner<ConnectorModifier> createDataModifier(ConnectorDomainType::Enum domain);  // null for other domains
bool isFamilyConnector(const Connector* connector);                             // also one on a surface
bool isFamilySurfaceConnector(const Connector* connector);

// ---- Their family ----------------------------------------------------------------------------------------------

const FamilyBase* getFamilyBase(const Element* typeOrInstance);  // null for other elements
void getConnectorDataCells(const Element* typeOrInstance, Arr<const ConnectorDataCell*>* cells);
void computeMissingConnectorData(FamilyBase* family);  // while the document is loading

// The value that a connector has in a type or an instance: what the family drives it with, else its own. May be null.
Owner<ParameterValue> getFamilyConnectorParamValue(const Element* typeOrInstance, const ConnectorDataCell* cell,
                                                   ElementId connectorParam);

// The connectors of one domain, the largest cross-section first; the primary connector and the one linked to it stay
// together. Of a type the positions of the data cells, of other elements those among their physical connectors.
void getConnectorOrderBySize(const Element* element, ConnectorDomainType::Enum domain, Arr<int>& order);

// ---- Nested components -----------------------------------------------------------------------------------------
const FamilyInstance* getTopestSuperInstance(const FamilyInstance* instance);  // null for one that is not nested
ElementId getHostId(const FamilyInstance* instance);                           // of the outermost one

}  // namespace MEPConnectorUtils
