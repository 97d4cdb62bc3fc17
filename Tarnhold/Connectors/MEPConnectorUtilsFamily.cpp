// Builds connectors for components from exchangeable modifiers, and reads what the family defines
// for them. Families keep this data in cells, and a value is looked up through the parameter that
// drives it before the cell's own value is used. The ordering by size has two sources, the data
// cells for types and the live connectors for other elements, and both feed the same sorting
// helper so that the rules agree. The rest walks up nested instances to find the outermost one and
// its host.
#define A_SOURCE "Connectors\\MEPConnectorUtilsFamily"
#include "Connectors/MEPConnectorUtilsFamily.h"

#include "Connectors/FamilyConnectorPosition.h"
#include "Connectors/MEPFamilyConnectorCalculation.h"
#include "Connectors/MEPFamilyConnectorData.h"
#include "Ductory/ConnectorDataCell.h"
#include "Ductory/ConnectorElem.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Connectors/ConnectorManager.h"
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

// ---- Connectors --------------------------------------------------------------------------------------------------

Owner<ConnectorModifier> createDataModifier(ConnectorDomainType::Enum domain) {
    switch (domain) {
        case ConnectorDomainType::Hvac:
            return Owner<ConnectorModifier>(new MEPFamilyConnectorDataHvac);
        case ConnectorDomainType::Electrical:
            return Owner<ConnectorModifier>(new MEPFamilyConnectorDataElectrical);
        case ConnectorDomainType::Piping:
            return Owner<ConnectorModifier>(new MEPFamilyConnectorDataPiping);
        case ConnectorDomainType::CableTrayConduit:
            return Owner<ConnectorModifier>(new MEPFamilyConnectorDataCtc);
        default:
            return nullptr;
    }
}

// Has to cover the same domains as createDataModifier, because addDomainModifiers checks only the
// data modifier to find out whether a domain is supported.
static Owner<ConnectorModifier> createCalculationModifier(ConnectorDomainType::Enum domain) {
    switch (domain) {
        case ConnectorDomainType::Hvac:
            return Owner<ConnectorModifier>(new MEPFamilyConnectorCalculationHvac);
        case ConnectorDomainType::Electrical:
            return Owner<ConnectorModifier>(new MEPFamilyConnectorCalculationElectrical);
        case ConnectorDomainType::Piping:
            return Owner<ConnectorModifier>(new MEPFamilyConnectorCalculationPiping);
        case ConnectorDomainType::CableTrayConduit:
            return Owner<ConnectorModifier>(new MEPFamilyConnectorCalculationCtc);
        default:
            return nullptr;
    }
}

// The two modifiers belong together: the calculation looks up the data modifier on the same
// connector when it needs values.
void addDomainModifiers(Connector* connector, ConnectorDomainType::Enum domain) {
    Owner<ConnectorModifier> data = createDataModifier(domain), calculation = createCalculationModifier(domain);
    if (!data)
        A_WARN("Unable to create the family connector modifiers for this domain.");
    connector->addModifier_(data);
    connector->addModifier_(calculation);
}

// The kinds of connectors differ only in the position modifier, which is also what
// isFamilyConnector and isFamilySurfaceConnector look for later. A connector built without it
// would not be recognized.
static Connector* createConnector(Element* owner, ConnectorType::Enum type, ConnectorDomainType::Enum domain,
                                  Owner<ConnectorModifier> position) {
    auto* connector = new Connector(owner, type);
    connector->addModifier_(position);
    addDomainModifiers(connector, domain);
    return connector;
}

Connector* createFamilyConnector(Element* owner, ConnectorType::Enum type, ConnectorDomainType::Enum domain) {
    return createConnector(owner, type, domain, Owner<ConnectorModifier>(new FamilyConnectorPosition));
}
Connector* createFamilySurfaceConnector(Element* owner, ConnectorType::Enum type, ConnectorDomainType::Enum domain) {
    return createConnector(owner, type, domain, Owner<ConnectorModifier>(new MEPFamilySurfaceConnectorPosition));
}

bool isFamilyConnector(const Connector* connector) { return findConnectorModifier<FamilyConnectorPosition>(connector); }
bool isFamilySurfaceConnector(const Connector* connector) {
    return findConnectorModifier<MEPFamilySurfaceConnectorPosition>(connector);
}

// ---- Family data -------------------------------------------------------------------------------------------------

void computeMissingConnectorData(FamilyBase* family) {
    // An empty range means that the family has no connector cells yet. They are computed only
    // while its document is loading; a family without a document, or one in a loaded document, is
    // left as it is.
    int begin = 0, end = 0;
    family->getCells().getBeginAndEnd(CellSortKey::ConnectorData, &begin, &end);
    if (begin == end && family->getDocument() && family->getDocument()->isLoading())
        ConnectorElem::computeAndSetFamilyData(family, family);
}

// A type is asked for its own family, an instance for that of its type, so callers can pass either
// one.
const FamilyBase* getFamilyBase(const Element* element) {
    if (const auto* type = asKindOf<FamilySymbol>(element))
        return type->getSymbolFamilyBase();
    const auto* instance = asKindOf<FamilyInstance>(element);
    return instance ? instance->getFamInstFamilyBase() : nullptr;
}

void getConnectorDataCells(const Element* element, Arr<const ConnectorDataCell*>* cells) {
    if (!cells)
        return;
    // Cleared before the family is looked up, so the caller gets an empty list instead of old
    // entries if there is no family.
    cells->clear();
    const FamilyBase* family = getFamilyBase(element);
    if (!family) {
        A_WARN("Unable to get the family when trying to get the connector data cells.");
        return;
    }
    // The cells are sorted by key, so those for connectors form one range, with the end excluded.
    // The list receives plain pointers to cells that remain in the family. Positions in this list
    // are what getConnectorOrderBySize returns for types.
    int begin = 0, end = 0;
    family->getCells().getBeginAndEnd(CellSortKey::ConnectorData, &begin, &end);
    for (int i = begin; i < end; ++i)
        if (const auto* cell = asKindOf<ConnectorDataCell>(family->getCells().getCellByIndex(i)))
            cells->append(cell);
}

namespace {

// Instance parameters are read from the computed type, or else from the type chosen by the user.
Owner<ParameterValue> getDrivingValue(const Element& element, ElementId familyParam) {
    // Reads only if the value so far is an error, so the order of the calls below is the order of
    // precedence: the element itself, then the computed type, then the type chosen by the user.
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
    // If no source has a usable value, this is the result of the last attempt.
    return value;
}

}  // namespace

Owner<ParameterValue> getFamilyConnectorParamValue(const Element* element, const ConnectorDataCell* cell,
                                                   ElementId connectorParam) {
    if (!element || !cell)
        return nullptr;
    // A driving parameter that yields null is no failure; the connector's own value is used then.
    if (const ElementId driving = cell->getDrivingFamParam(connectorParam); driving.isValid())
        if (Owner<ParameterValue> value = getDrivingValue(*element, driving))
            return value;
    // A parameter that can't be read and one without a storage type both count as having no value.
    ParamStorage own;
    if (cell->getRelevantParams()->getParam(element->getDocument(), connectorParam, &own) != Err_Success ||
        own.getStorageType() == StorageTypeEnum::STU_NONE)
        return nullptr;
    return ParameterValue::create(own);
}

// ---- Order by size -----------------------------------------------------------------------------------------------

namespace {

// The index is the position in the caller's list, not the index of the connector.
struct Sized {
    double m_size;
    int m_index;
};

// The primary connector and the one linked to it come first, then all others.
class SizeOrder {
public:
    void add(int index, double size, bool isFirst) { (isFirst ? m_first : m_others).push_back({size, index}); }
    // Sizes that are almost equal count as ties and keep the order in which they were added, so
    // rounding noise doesn't reorder equal connectors.
    void write(Arr<int>& order) {
        for (std::vector<Sized>* list : {&m_first, &m_others})
            std::stable_sort(list->begin(), list->end(), [](const Sized& a, const Sized& b) {
                return !almostEqual(a.m_size, b.m_size) && a.m_size > b.m_size;
            });
        // Both lists are sorted, so their first entries are the largest. The groups change places
        // as a whole if another connector is larger: with 4 and 1 in the first group and 6 and 2
        // in the other, the order is 6, 2, 4, 1. At equal size the primary group stays in front.
        if (!m_first.empty() && !m_others.empty() && m_others[0].m_size > m_first[0].m_size)
            std::swap(m_first, m_others);
        for (const std::vector<Sized>* list : {&m_first, &m_others})
            for (const Sized& sized : *list)
                order.append(sized.m_index);
    }

private:
    std::vector<Sized> m_first, m_others;
};

// For round sections, width and height are both the diameter.
double getSection(int profile, double width, double height) {
    // An oval is treated as an ellipse. A width of 3 and a height of 2 give 6 for a rectangle and
    // about 4.71 for an oval; a diameter of 2 gives about 3.14. An unknown profile gets 0 and so
    // sorts behind the larger ones in its group.
    const double box = width * height;
    return profile == ConnectorProfileType::Rectangular ? box
           : profile == ConnectorProfileType::Oval || profile == ConnectorProfileType::Round
               ? 0.25 * std::numbers::pi * box
               : 0.0;
}

// Orders the connectors of a type from family data alone, as a type is not asked for live
// connectors.
class CellsBySize {
public:
    CellsBySize(const FamilySymbol& type, ConnectorDomainType::Enum domain) : m_type(type), m_domain(domain) {
        getConnectorDataCells(&type, &m_cells);
    }

    // Cells that don't take part are skipped but still counted, so the positions remain valid for
    // the complete list of cells. If there is no primary or linked connector, its -1 equals no
    // position.
    void getOrder(Arr<int>& order) const {
        const int primary = findPrimary(), linked = findLinked(primary);
        SizeOrder sizes;
        for (int i = 0; i < m_cells.size(); ++i)
            if (takesPart(i))
                sizes.add(i, getSize(*m_cells[i]), i == primary || i == linked);
        sizes.write(order);
    }

private:
    bool takesPart(int index) const {
        return m_cells[index]->m_domain == m_domain && m_cells[index]->m_connectorType != ConnectorType::Surface;
    }
    // The fallback is also used if the value exists but has another storage type.
    int getInteger(const ConnectorDataCell& cell, ElementId param, int otherwise) const {
        const Owner<ParameterValue> value = getFamilyConnectorParamValue(&m_type, &cell, param);
        return value && value->isInteger() ? value->asInteger() : otherwise;
    }
    double getLength(const ConnectorDataCell& cell, ElementId param) const {
        const Owner<ParameterValue> value = getFamilyConnectorParamValue(&m_type, &cell, param);
        return value && value->isDouble() ? value->asDouble() : 0.0;
    }

    // If several cells are marked as primary, the first one in this domain wins.
    int findPrimary() const {
        for (int i = 0; i < m_cells.size(); ++i)
            if (takesPart(i) && getInteger(*m_cells[i], HYL_CONNECTOR_ISPRIMARY, 0))
                return i;
        return -1;
    }
    // The parameter holds a connector index, which has to be translated into a position in the
    // list. With -1 the loop doesn't run at all.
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
            // The family decides whether its round connectors are given by diameter or by radius;
            // without a family, the radius is read. A radius of 0.5 becomes a diameter of 1 and a
            // section of about 0.785.
            const bool isByDiameter =
                family && family->roundConnectorDimType() == RoundConnectorDimensionType::Diameter;
            const double diameter =
                isByDiameter ? getLength(cell, CONNECTOR_DIAMETER) : 2 * getLength(cell, CONNECTOR_RADIUS);
            return getSection(cell.m_profile, diameter, diameter);
        }
        return getSection(cell.m_profile, getLength(cell, CONNECTOR_WIDTH), getLength(cell, CONNECTOR_HEIGHT));
    }

    const FamilySymbol& m_type;
    const ConnectorDomainType::Enum m_domain;
    Arr<const ConnectorDataCell*> m_cells;
};

// The counterpart of CellsBySize for live connectors, which reads the sizes from their data
// modifiers.
void getOrderOfConnectors(const ConnectorManager& manager, ConnectorDomainType::Enum domain, Arr<int>& order) {
    const Arr<Connector*> connectors = manager.getConnectors(ConnectorType::MaskPhysical);
    // Null for connectors without such a modifier and for those of another domain, so one test
    // excludes both.
    const auto getData = [domain](const Connector* connector) {
        const auto* data = findConnectorModifier<MEPConnectorDataModifier>(connector);
        return data && data->getDomain() == domain ? data : nullptr;
    };
    const Connector *primary = nullptr, *linked = nullptr;
    // Once a primary connector is found, no more data is read here, so the first one wins and its
    // link is kept.
    for (const Connector* connector : connectors)
        if (const auto* data = primary ? nullptr : getData(connector); data && data->isPrimary()) {
            primary = connector;
            linked = data->getLinked();
        }
    SizeOrder sizes;
    for (int i = 0; i < connectors.size(); ++i) {
        const auto* data = getData(connectors[i]);
        double size[2] = {0.0, 0.0};
        if (!data)
            continue;
        data->getSize(size[0], size[1]);
        // A round profile reports its radius, while getSection expects the diameter, hence the
        // factor.
        const int profile = data->profileType(), factor = profile == ConnectorProfileType::Round ? 2 : 1;
        sizes.add(i, getSection(profile, factor * size[0], factor * size[1]),
                  connectors[i] == primary || connectors[i] == linked);
    }
    sizes.write(order);
}

}  // namespace

// Previous content is dropped in any case, so null and elements without connectors give an empty
// order.
void getConnectorOrderBySize(const Element* element, ConnectorDomainType::Enum domain, Arr<int>& order) {
    order.clear();
    if (const auto* type = asKindOf<FamilySymbol>(element))
        CellsBySize(*type, domain).getOrder(order);
    else if (const ConnectorManager* manager = element ? element->getConnectorManager() : nullptr)
        getOrderOfConnectors(*manager, domain, order);
}

// ---- Nested components -------------------------------------------------------------------------------------------

const FamilyInstance* getTopestSuperInstance(const FamilyInstance* instance) {
    // The set of visited ids ends the walk if the chain of super instances leads back to one
    // already seen; without it the loop would not end.
    const FamilyInstance* top = nullptr;
    kvo::Set<ElementId> seen;
    for (const FamilyInstance* next = instance ? instance->getSuperInstance() : nullptr;
         next && seen.insert(next->getId()).second; next = next->getSuperInstance())
        top = next;
    return top;
}

// A nested instance takes the host of the outermost one, even if it has one of its own. Null gives
// a default id.
ElementId getHostId(const FamilyInstance* instance) {
    const FamilyInstance* top = getTopestSuperInstance(instance);
    return top ? top->getHostId() : instance ? instance->getHostId() : ElementId();
}

}  // namespace MEPConnectorUtils
