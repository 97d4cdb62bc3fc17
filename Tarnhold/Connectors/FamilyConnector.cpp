#include "Connectors/FamilyConnector.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/Element.h"

A_CLASS_DEF(FamilyConnector, Connector, A_CREATE)
A_FIELDS(FamilyConnector, 5, A_F(m_pDomain))
A_CLASS_DEF(FamilySurfaceConnector, FamilyConnector, A_CREATE)
A_FIELDS(FamilySurfaceConnector, 1, A_F(m_dXOffset), A_F(m_dYOffset))

void FamilyConnector::setDomain(ConnectorDomain* domain) {
    if (ownerPtr())
        ownerPtr()->preTouch();
    m_pDomain.reset(domain);
}
