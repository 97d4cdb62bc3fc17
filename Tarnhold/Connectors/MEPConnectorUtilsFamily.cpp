#define A_SOURCE "Connectors\\MEPConnectorUtilsFamily"
#include "Connectors/MEPConnectorUtilsFamily.h"

#include "Ductory/ConnectorDataCell.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/CellList.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <numbers>
#include <vector>

namespace MEPConnectorUtils {

const FamilyBase* getFamilyBase(const Element* element) {
    if (const auto* type = asKindOf<FamilySymbol>(element))
        return type->getSymbolFamilyBase();
    const auto* instance = asKindOf<FamilyInstance>(element);
    return instance ? instance->getFamInstFamilyBase() : nullptr;
}

void getConnectorDataCells(const Element* element, Arr<const ConnectorDataCell*>* cells) {
    if (!cells)
        return;
    cells->clear();
    const FamilyBase* family = getFamilyBase(element);
    if (!family) {
        A_WARN("Unable to get the family when trying to get the connector data cells.");
        return;
    }
    int begin = 0, end = 0;
    family->getCells().getBeginAndEnd(CellSortKey::ConnectorData, &begin, &end);
    for (int i = begin; i < end; ++i)
        if (const auto* cell = asKindOf<ConnectorDataCell>(family->getCells().getCellByIndex(i)))
            cells->append(cell);
}

namespace {

// Instance parameters are found in the type that the instance is built from, or in the one that the user chose.
Owner<ParameterValue> getDrivingValue(const Element& element, ElementId familyParam) {
    const auto read = [familyParam](const Element* from, Owner<ParameterValue>* value) {
        if (from && getErrFromParameterValue(*value))
            *value = from->getParameterValue(familyParam);
    };
    Owner<ParameterValue> value = element.getParameterValue(familyParam);
    if (const auto* type = asKindOf<FamilySymbol>(&element)) {
        read(type->getMasterSymbol(), &value);
    } else if (const auto* instance = asKindOf<FamilyInstance>(&element)) {
        read(instance->getComputedSymbol(), &value);
        read(instance->getMasterFamilySymbol(), &value);
    }
    return value;
}

}  // namespace

Owner<ParameterValue> getFamilyConnectorParamValue(const Element* element, const ConnectorDataCell* cell,
                                                   ElementId connectorParam) {
    if (!element || !cell)
        return nullptr;
    if (const ElementId driving = cell->getDrivingFamParam(connectorParam); driving.isValid())
        if (Owner<ParameterValue> value = getDrivingValue(*element, driving))
            return value;
    ParamStorage own;
    if (cell->getRelevantParams()->getParam(element->getADocument(), connectorParam, &own) != Err_Success)
        return nullptr;
    return ParameterValue::create(own);
}

namespace {

class CellsBySize {
public:
    CellsBySize(const FamilySymbol& type, ConnectorDomainType::Enum domain) : m_type(type), m_domain(domain) {
        getConnectorDataCells(&type, &m_cells);
    }

    void getOrder(Arr<int>& order) const {
        const int primary = findPrimary(), linked = findLinked(primary);
        std::vector<Sized> first, others;
        for (int i = 0; i < m_cells.size(); ++i)
            if (takesPart(i))
                (i == primary || i == linked ? first : others).push_back({getSize(*m_cells[i]), i});
        for (std::vector<Sized>* list : {&first, &others})
            std::stable_sort(list->begin(), list->end(), [](const Sized& a, const Sized& b) {
                return !almostEqual(a.m_size, b.m_size) && a.m_size > b.m_size;
            });
        if (!first.empty() && !others.empty() && others[0].m_size > first[0].m_size)
            std::swap(first, others);
        for (const std::vector<Sized>* list : {&first, &others})
            for (const Sized& sized : *list)
                order.append(sized.m_index);
    }

private:
    struct Sized {
        double m_size;
        int m_index;
    };

    bool takesPart(int index) const {
        return m_cells[index]->m_domain == m_domain && m_cells[index]->m_connectorType != ConnectorType::Surface;
    }
    int getInteger(const ConnectorDataCell& cell, ElementId param, int otherwise) const {
        const Owner<ParameterValue> value = getFamilyConnectorParamValue(&m_type, &cell, param);
        return value && value->isInteger() ? value->asInteger() : otherwise;
    }
    double getLength(const ConnectorDataCell& cell, ElementId param) const {
        const Owner<ParameterValue> value = getFamilyConnectorParamValue(&m_type, &cell, param);
        return value && value->isDouble() ? value->asDouble() : 0.0;
    }

    int findPrimary() const {
        for (int i = 0; i < m_cells.size(); ++i)
            if (takesPart(i) && getInteger(*m_cells[i], HYL_CONNECTOR_ISPRIMARY, 0))
                return i;
        return -1;
    }
    int findLinked(int primary) const {
        const int connectorIdx = primary < 0 ? -1 : getInteger(*m_cells[primary], CONNECTOR_REFERENCE_INDEX, -1);
        for (int i = 0; connectorIdx != -1 && i < m_cells.size(); ++i)
            if (m_cells[i]->m_connectorIdx == connectorIdx)
                return i;
        return -1;
    }
    double getSize(const ConnectorDataCell& cell) const {
        if (cell.m_profile == ConnectorProfileType::Round) {
            const FamilyBase* family = m_type.getSymbolFamilyBase();
            const bool isByDiameter =
                family && family->roundConnectorDimType() == RoundConnectorDimensionType::Diameter;
            const double diameter =
                isByDiameter ? getLength(cell, CONNECTOR_DIAMETER) : 2 * getLength(cell, CONNECTOR_RADIUS);
            return 0.25 * std::numbers::pi * diameter * diameter;
        }
        const double box = getLength(cell, CONNECTOR_WIDTH) * getLength(cell, CONNECTOR_HEIGHT);
        return cell.m_profile == ConnectorProfileType::Rectangular ? box
               : cell.m_profile == ConnectorProfileType::Oval      ? 0.25 * std::numbers::pi * box
                                                                   : 0.0;
    }

    const FamilySymbol& m_type;
    const ConnectorDomainType::Enum m_domain;
    Arr<const ConnectorDataCell*> m_cells;
};

}  // namespace

void getConnectorOrderBySize(const Element* element, ConnectorDomainType::Enum domain, Arr<int>& order) {
    order.clear();
    if (const auto* type = asKindOf<FamilySymbol>(element))
        CellsBySize(*type, domain).getOrder(order);
}

}  // namespace MEPConnectorUtils
