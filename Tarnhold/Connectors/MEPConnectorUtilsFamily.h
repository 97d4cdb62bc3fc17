// What families say of their connectors.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Connectors/ConnectorEnumerations.h"

class ConnectorDataCell;
class Element;
class FamilyBase;
class ParameterValue;

namespace MEPConnectorUtils {

const FamilyBase* getFamilyBase(const Element* typeOrInstance);  // null for other elements
void getConnectorDataCells(const Element* typeOrInstance, Arr<const ConnectorDataCell*>* cells);

// The value that a connector has in a type or an instance: what the family drives it with, else its own. May be null.
Owner<ParameterValue> getFamilyConnectorParamValue(const Element* typeOrInstance, const ConnectorDataCell* cell,
                                                   ElementId connectorParam);

// Indices of the data cells of one domain, the largest cross-section first; the primary connector and the one linked to
// it stay together. Only types are asked: instances have no connectors of their own yet.
void getConnectorOrderBySize(const Element* type, ConnectorDomainType::Enum domain, Arr<int>& order);

}  // namespace MEPConnectorUtils
