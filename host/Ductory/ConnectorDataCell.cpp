/*
 * Keeps the data of one family connector: its domain, index and profile, its own parameter values,
 * and a map from connector parameters to the family parameters that drive them. The map has
 * entries only for driven parameters. The deletion methods report the drivers as referenced and
 * drop those that are deleted, so the map doesn't keep ids of deleted parameters.
 */
#include "Ductory/ConnectorDataCell.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"

#include <algorithm>

A_CLASS_DEF(ConnectorDataCell, Cell, A_CREATE)
A_FIELDS(ConnectorDataCell, 1, A_F(m_connectorType), A_F(m_domain), A_F(m_connectorIdx), A_F(m_profile),
         A_F_OPT(m_params, 1, 0, 0), A_F(m_drivingParams))

ConnectorDataCell::ConnectorDataCell() : m_params(new FamilyParams) {}
// Delegates to the default constructor, which creates the parameters, so that they exist here too.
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
    // An invalid id ends the driving; storing it would leave an entry without a driver.
    if (familyParam.isValid())
        m_drivingParams[connectorParam] = familyParam;
    else
        m_drivingParams.erase(connectorParam);
}

// A cell counts once, even if the parameter drives both its width and its height. The parameter
// must be valid, because an invalid id would equal the result for a size without a driver. Indices
// are appended to what the list already contains.
int ConnectorDataCell::countCorrelated(const Arr<const ConnectorDataCell*>& cells, ElementId familyParam,
                                       Arr<int>* connectorIndices) {
    constexpr ElementId sizes[] = {CONNECTOR_WIDTH, CONNECTOR_HEIGHT, CONNECTOR_RADIUS, CONNECTOR_DIAMETER};
    int count = 0;
    for (const ConnectorDataCell* cell : cells) {
        if (std::none_of(std::begin(sizes), std::end(sizes),
                         [&](ElementId size) { return cell->getDrivingFamParam(size) == familyParam; }))
            continue;
        ++count;
        if (connectorIndices)
            connectorIndices->append(cell->m_connectorIdx);
    }
    return count;
}

// ---- Deleted parameters are no longer drivers --------------------------------------------------------------------

void ConnectorDataCell::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*, DependencySets*,
                                           kvo::Set<ElementId>* referenced) const {
    // Negative ids belong to built-in parameters, which aren't elements that could be deleted.
    for (const auto& [param, driving] : m_drivingParams)
        if (referenced && driving.getInt() >= 0)
            referenced->insert(driving);
}

bool ConnectorDataCell::updateForDeletion(Element*, UpdateForDeletionArgs*,
                                          const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    // Iterates over a copy, because erasing from the map itself would invalidate the iteration.
    // The element is touched only when an entry is really removed.
    const kvo::Map<ElementId, ElementId> driving = m_drivingParams;
    for (const auto& [param, familyParam] : driving)
        if (isDeleted(familyParam)) {
            preTouchElement();
            m_drivingParams.erase(param);
        }
    return false;
}
