#include "Ductory/ConnectorDataCell.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Parameters/FamilyParams.h"

A_CLASS_DEF(ConnectorDataCell, Cell, A_CREATE)
A_FIELDS(ConnectorDataCell, 1, A_F(m_connectorType), A_F(m_domain), A_F(m_connectorIdx), A_F(m_profile), A_F(m_params),
         A_F(m_drivingParams))

ConnectorDataCell::ConnectorDataCell() : m_params(new FamilyParams) {}
ConnectorDataCell::ConnectorDataCell(ConnectorDomainType::Enum domain, int connectorIdx) : ConnectorDataCell() {
    m_domain = domain;
    m_connectorIdx = connectorIdx;
}
ConnectorDataCell::~ConnectorDataCell() = default;

ElementId ConnectorDataCell::getDrivingFamParam(ElementId connectorParam) const {
    const ElementId* param = kvo::find(m_drivingParams, connectorParam);
    return param ? *param : ElementId();
}

void ConnectorDataCell::setDrivingFamParam(ElementId connectorParam, ElementId familyParam) {
    if (familyParam.isValid())
        m_drivingParams[connectorParam] = familyParam;
    else
        m_drivingParams.erase(connectorParam);
}
