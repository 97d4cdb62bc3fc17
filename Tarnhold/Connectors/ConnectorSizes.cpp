// Determines which sizes a component's connector can have independently, and handles delayed writes.
//
// A family may drive the sizes of several connectors with one parameter, so that a change to one changes all of them.
// Then only the leading connector, as determined by the flow, can be changed.
#define A_SOURCE "Connectors\\MEPFamilyConnectorDataModifier"
#include "Connectors/FamilyConnectorEnumerations.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Ductory/ConnectorDataCell.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Parameters/ValueTexts.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeLists.h"

#include <algorithm>
#include <cmath>

// ---- Size --------------------------------------------------------------------------------------------------------

ConnectorProfileType::Enum MEPFamilyConnectorDataModifier::profileType() const {
    // A connector without a data cell has an unknown profile, which callers must expect.
    const ConnectorDataCell* cell = connectorDataCell();
    return cell ? static_cast<ConnectorProfileType::Enum>(cell->m_profile) : ConnectorProfileType::Unknown;
}

// Gives width and height, or the radius twice for a round connector. A surface connector is asked
// for its own size first; if that fails, the parameters are used as for any other connector.
Err MEPFamilyConnectorDataModifier::getSize(double& first, double& second) const {
    if (MEPConnectorUtils::isFamilySurfaceConnector(getConnector_()) &&
        DLLAccess_Ductory::getInstance().getSurfaceConnectorSize(getConnector_(), first, second) == Err_Success)
        return Err_Success;
    const ConnectorDataCell* cell = connectorDataCell();
    if (!cell)
        return Err_Failure;
    if (cell->m_profile == ConnectorProfileType::Round) {
        // The radius, not the diameter. A radius of 0.5 gives 0.5 and 0.5.
        const Err err = getParam(CONNECTOR_RADIUS, first);
        second = first;
        return err;
    }
    const Err err = getParam(CONNECTOR_WIDTH, first);
    // Err_Success counts as false, so the height is read only if the width could be read.
    return err ? err : getParam(CONNECTOR_HEIGHT, second);
}

Err MEPFamilyConnectorDataModifier::setSize(const double& first, const double& second) {
    if (!getConnector_()->outlastsEarlierCalls())
        return Err_NotFound;
    const EarlierCalls::Whole call;
    const ConnectorDataCell* cell = connectorDataCell();
    if (!cell)
        return Err_Failure;
    SizeState states[2];
    getFixedSizeState(states[0], states[1]);
    // A size that isn't writable is skipped and still counts as success, so callers can't conclude
    // from the result that the size has changed. `second` is ignored for round connectors.
    if (cell->m_profile == ConnectorProfileType::Round)
        return states[0].isWritable ? setParam(CONNECTOR_RADIUS, first) : Err_Success;
    // Only isWritable is checked here, not isFixed, so a size that is shared with other connectors
    // is written as well and changes them too.
    const Err err = states[0].isWritable ? setParam(CONNECTOR_WIDTH, first) : Err_Success;
    // If the width fails, the height isn't attempted and the error of the width is returned.
    return err || !states[1].isWritable ? err : setParam(CONNECTOR_HEIGHT, second);
}

// Only ducts and pipes have a size text, as only they have a matching unit here.
Err MEPFamilyConnectorDataModifier::getSizeFormatted(AString& text) const {
    const ConnectorDomainType::Enum domain = getDomainType();
    if (domain != ConnectorDomainType::Hvac && domain != ConnectorDomainType::Piping)
        return Err_InvalidInput;
    const auto* instance = asKindOf<FamilyInstance>(getElement_());
    if (!instance)
        return Err_Failure;
    double first = 0.0, second = 0.0;
    // Success without a text: `text` keeps what the caller had in it.
    if (getSize(first, second) != Err_Success)
        return Err_Success;
    const ADocument* doc = instance->getDocument();
    const UnitType::Enum unit = domain == ConnectorDomainType::Hvac ? UnitType::DuctSize : UnitType::PipeSize;
    const auto format = [&](double length) { return formatValue(unit, *getAUnits(doc), length); };
    switch (profileType()) {
        case ConnectorProfileType::Round:
            // getSize gives the radius, but the text shows the diameter, so a radius of 0.25 is
            // formatted as 0.5.
            text = format(2 * first);
            return Err_Success;
        case ConnectorProfileType::Rectangular:
            text = format(first) + " x " + format(second);
            return Err_Success;
        case ConnectorProfileType::Oval:
            text = format(first) + " / " + format(second);
            return Err_Success;
        // Other profiles have no notation. Here the text is cleared, unlike above when the size
        // can't be read.
        default:
            text = AString();
            return Err_NotFound;
    }
}

// ---- Fixed sizes -------------------------------------------------------------------------------------------------

namespace {

// The connector that determines the size of the others.
struct LeadingConnector {
    // Can be true while connectorIdx is -1, namely if this connector leads but has no data cell in
    // the type.
    bool isSelf = false;
    int connectorIdx = -1;  // -1 without one
};

// Takes the downstream connector of the same domain as the leader. An empty result means that no
// connector leads, and then a shared size is fixed for all of its connectors.
LeadingConnector findLeader(const MEPFamilyConnectorDataModifier& data, const FamilyInstance& instance,
                            const Arr<const ConnectorDataCell*>& cells, bool forceLead) {
    const Connector* self = data.getConnector_();
    const auto* manager = asKindOf<FamilyInstanceConnectorManager>(instance.getConnectorManager());
    if (!manager)
        return {};
    const ConnectorDomainType::Enum domain = self->getDomainType();
    // Counts the connectors of this domain only. With three ducts and one pipe, a duct gets 3 and
    // the search goes on; the pipe gets 1 and has no leader unless forceLead is set.
    int numOfDomain = 0;
    for (const Connector* connector : manager->getConnectors(ConnectorType::MaskPhysical))
        numOfDomain += connector->getDomainType() == domain;
    if (numOfDomain <= 2 && !forceLead)
        return {};
    const Connector* leading = nullptr;
    // Without a known flow nobody leads, except that forceLead lets the primary connector lead
    // itself.
    if (manager->getDownstreamConnector(domain, &leading) != Err_Success)
        leading = forceLead && data.isPrimary() ? self : nullptr;
    if (!leading)
        return {};
    const int index = leading->connectorId().m_index;
    // The caller compares the index with groups built from the cells, so an index that no cell has
    // is reported as -1.
    const bool isKnown = std::any_of(cells.begin(), cells.end(),
                                     [&](const ConnectorDataCell* cell) { return cell->m_connectorIdx == index; });
    return {leading == self, isKnown ? index : -1};
}

// Either of these bits is enough to rule out late writing.
constexpr int kNotWrittenLate = MEPBehaviorBits::FixedPlacement | MEPBehaviorBits::SizeTested;

// Whether each component computes the value, so that it can't be set.
bool isComputed(const FamilySymbol& type, ElementId familyParam) {
    // A formula of a type parameter doesn't count here, because its value belongs to the type and
    // not to each component.
    return type.getParams().isInstanceParam(familyParam) && type.getParams().getExpression(familyParam);
}

}  // namespace

// Finds the family parameter behind each size, the connectors that share it, and whether this
// connector may change it. Both results are reset first, so an error leaves no old values. For a
// round connector only `first` is filled in. forceLead allows a leader with two or fewer
// connectors of the domain.
Err MEPFamilyConnectorDataModifier::getFixedSizeState(SizeState& first, SizeState& second, bool forceLead) const {
    first = second = SizeState();
    const auto* instance = asKindOf<FamilyInstance>(getElement_());
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    if (!type)
        return A_WARNED(Err_Failure, instance ? "NULL family symbol pointer." : "NULL family instance pointer.");
    Arr<const ConnectorDataCell*> cells;
    MEPConnectorUtils::getConnectorDataCells(type, &cells);
    const ConnectorDataCell* cell = connectorDataCell();
    if (!cell)
        return Err_Failure;

    const bool isRound = cell->m_profile == ConnectorProfileType::Round;
    ElementId driving[2] = {cell->getDrivingFamParam(isRound ? CONNECTOR_RADIUS : CONNECTOR_WIDTH),
                            cell->getDrivingFamParam(CONNECTOR_HEIGHT)};
    // A family may drive a round connector by its radius or its diameter. The radius has
    // precedence.
    if (isRound && !driving[0].isValid())
        driving[0] = cell->getDrivingFamParam(CONNECTOR_DIAMETER);
    SizeState* states[] = {&first, &second};
    const int numSizes = isRound ? 1 : 2;
    // One missing driving parameter is enough to give width and height the same state, even if the
    // other one is driven. This is a normal result and not an error.
    if (!driving[0].isValid() || (!isRound && !driving[1].isValid())) {
        for (int i = 0; i < numSizes; ++i)
            *states[i] = {true, false, {-1}};
        return Err_Success;
    }
    // Found once for both sizes, because it depends on the flow and not on the parameter.
    const LeadingConnector leader = findLeader(*this, *instance, cells, forceLead);
    const bool isWrittenLate = supportsDelayedWriteParams() && !(type->behaviorType() & kNotWrittenLate);
    for (int i = 0; i < numSizes; ++i) {
        SizeState& state = *states[i];
        cell->countCorrelated(cells, driving[i], &state.correlated);
        // A type parameter can't be set on one component, but the late write can choose another
        // type, see commitDelayedWriteParams. This is accepted for the first size only. A formula
        // or a bound global parameter rules out both ways.
        state.isWritable = (type->getParams().isInstanceParam(driving[i]) || (i == 0 && isWrittenLate)) &&
                           !isComputed(*type, driving[i]) && !isGlobalInstanceParam(driving[i]);
        const bool isShared = state.correlated.size() >= 2;
        // If the leader isn't in the group, the group's first connector is free.
        const bool leads =
            leader.isSelf || (leader.connectorIdx != -1 && isShared &&
                              !state.correlated.contains(leader.connectorIdx) && state.correlated[0] == getDataIndex());
        // Suppose the sizes of connectors 0, 1 and 2 share a writable parameter. If 1 leads, it is
        // free and 0 and 2 are fixed. If connector 5 leads, 0 is free as the first of the group.
        // Without a leader all three are fixed.
        state.isFixed = !state.isWritable || (isShared && !leads);
    }
    return Err_Success;
}

// True if the connector can't take the given profile and size. A free size may differ, a fixed one
// must already agree. With a fixed width of 1.0 and a free height, 1.0 x 2.0 gives false and 1.1 x
// 2.0 gives true.
bool MEPFamilyConnectorDataModifier::isFromFixedSize(const ConnectorProfileType::Enum& profile, const double& first,
                                                     const double& second) const {
    constexpr double tolerance = 0.0001;
    SizeState states[2];
    double current[2];
    // Any error counts as fixed, so callers don't rely on a size that couldn't be determined. The
    // order matters: the current size is compared only after both calls have succeeded.
    if (getFixedSizeState(states[0], states[1]) || getSize(current[0], current[1]) ||
        (states[0].isFixed && states[1].isFixed))
        return true;
    return (states[0].isFixed && std::abs(first - current[0]) > tolerance) ||
           (states[1].isFixed && std::abs(second - current[1]) > tolerance) || profileType() != profile;
}

bool MEPFamilyConnectorDataModifier::isFromFixedSize(bool forceLead) const {
    return isWidthFromFixedSize(forceLead) || isHeightFromFixedSize(forceLead);
}
// For a round connector this is about the radius. An error counts as fixed here too.
bool MEPFamilyConnectorDataModifier::isWidthFromFixedSize(bool forceLead) const {
    SizeState first, second;
    return getFixedSizeState(first, second, forceLead) || first.isFixed;
}
bool MEPFamilyConnectorDataModifier::isHeightFromFixedSize(bool forceLead) const {
    SizeState first, second;
    return getFixedSizeState(first, second, forceLead) || second.isFixed;
}

// A stricter check for a single parameter: no leader is considered, so a parameter that drives two
// or more connectors is fixed for all of them.
Err MEPFamilyConnectorDataModifier::isParamFixed(const ElementId& param, bool& isFixed) const {
    const ConnectorDataCell* cell = connectorDataCell();
    const auto* instance = asKindOf<FamilyInstance>(getElement_());
    if (!cell || !instance)
        return Err_NotFound;
    // Set before the remaining checks, so every early return from here on leaves the parameter
    // fixed. The return above leaves `isFixed` untouched.
    isFixed = true;
    const ElementId driving = cell->getDrivingFamParam(param);
    if (driving.getInt() < 0)
        return Err_Success;
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type)
        return Err_NotFound;
    Arr<const ConnectorDataCell*> cells;
    MEPConnectorUtils::getConnectorDataCells(type, &cells);
    // Only an instance parameter that drives a single connector can be free, and then a formula or
    // a bound global parameter still fixes it.
    if (type->getParams().isInstanceParam(driving) && cell->countCorrelated(cells, driving) < 2)
        isFixed = isComputed(*type, driving) || isGlobalInstanceParam(driving);
    return Err_Success;
}

TrueFalseMaybe MEPFamilyConnectorDataModifier::isParameterModifiable_(ElementId param) const {
    bool isFixed = false;
    // Only a definite "fixed" is answered here. If the check fails or finds the parameter free,
    // the base class decides.
    return isParamFixed(param, isFixed) == Err_Success && isFixed
               ? TrueFalseMaybe::False
               : MEPConnectorDataModifier::isParameterModifiable_(param);
}

// `isTypeParam` is written only on success.
Err MEPFamilyConnectorDataModifier::isMappedToTypeParam(const ElementId& param, bool& isTypeParam) const {
    const auto* instance = asKindOf<FamilyInstance>(getElement_());
    if (!instance)
        return A_WARNED(Err_NotFound, "NULL FamilyInstance pointer");
    const ElementId driving = getDrivingFamilyParam(param);
    // The type isn't looked up without a driving parameter, so both cases end in the same
    // Err_NotFound. Unlike a missing instance, this gives no warning.
    const FamilySymbol* type = driving.isValid() ? instance->getComputedSymbol() : nullptr;
    if (!type || !type->getSymbolFamily())
        return Err_NotFound;
    isTypeParam = !type->getParams().isInstanceParam(driving);
    return Err_Success;
}

// The binding alone isn't enough; the global parameter must also be valid in this document.
bool MEPFamilyConnectorDataModifier::isGlobalInstanceParam(ElementId familyParam) const {
    const Element* owner = getElement_();
    ElementId global;
    return PEP::isBoundProp(owner, familyParam, &global) &&
           GlobalParametersManager::isValidGlobalParameter(owner->getDocument(), global);
}

// ---- Delayed writes ----------------------------------------------------------------------------------------------

namespace {

// Keeps ids instead of pointers, because the element or the connector may be gone when the
// callback runs.
class HylSetParamDelayedCallback : public AfterExecutionCallback {
public:
    HylSetParamDelayedCallback(const ConnectorId& connector, const ElementId& param, const double& value)
        : m_connector(connector), m_param(param), m_value(value) {}
    Err operator()(ADocument* doc) const override {
        // Every step of the search may fail. Then there is nothing left to write, and the result
        // is still success.
        const auto* owner = doc ? doc->getElement(m_connector.m_elementId) : nullptr;
        const auto* manager = owner ? asKindOf<FamilyInstanceConnectorManager>(owner->getConnectorManager()) : nullptr;
        Connector* connector = manager ? manager->getConnectorFromConnectorId(m_connector) : nullptr;
        auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(connector);
        double current = 0.0;
        // The parameter is read only to test that the connector still has it; the value isn't
        // used.
        if (data && data->getParam(m_param, current) == Err_Success)
            data->setParam(m_param, m_value);
        return Err_Success;
    }
    bool replaces(const AfterExecutionCallback& earlier) const override {
        // The cast is valid only if the queue compares callbacks of the same class.
        const auto& other = static_cast<const HylSetParamDelayedCallback&>(earlier);
        return other.m_connector == m_connector && other.m_param == m_param;
    }

private:
    ConnectorId m_connector;
    ElementId m_param;
    double m_value;
};

}  // namespace

// Posts the value to be written after the execution. Success doesn't promise a write: for computed
// or unreadable parameters nothing is posted.
Err MEPFamilyConnectorDataModifier::setParamDelayed(const ElementId& param, const double& value) {
    Element* owner = getElement_();
    const ElementId driving = getDrivingFamilyParam(param);
    if (!owner || !driving.isValid())
        return Err_Failure;
    const auto* instance = asKindOf<FamilyInstance>(owner);
    if (const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
        type && isComputed(*type, driving))
        return Err_Success;
    double current = 0.0;
    if (getParam(param, current) != Err_Success)
        return Err_Success;
    ADocument* doc = owner->getDocument();
    // Made before the decision, because the queue needs it for the comparison. If the current
    // value is 1.0 and 2.0 is waiting, a call with 1.0 must still be posted, or 2.0 would be
    // written in the end.
    Owner<AfterExecutionCallback> write(new HylSetParamDelayedCallback(getConnector_()->connectorId(), param, value));
    // an earlier value may still be waiting to be written
    if (!almostEqual(current, value) || doc->getAfterExecutionQueue().isAnyReplacedBy(*write))
        doc->postAfterExecutionCallback(std::move(write), nullptr);
    return Err_Success;
}

// Chooses the type with the wanted values that differs least from the current one.
void MEPFamilyConnectorDataModifier::commitDelayedWriteParams() {
    auto* instance = asKindOf<FamilyInstance>(getElement_());
    const FamilySymbol* present = instance ? instance->getMasterFamilySymbol() : nullptr;
    // Keyed by the family parameter, so two connector parameters with the same driving parameter
    // become one entry, and the later one in the loop wins.
    kvo::Map<ElementId, ParamStorage> wanted;
    for (const auto& [param, value] : getDelayedWriteParams())
        if (const ElementId driving = getDrivingFamilyParam(param); driving.isValid())
            wanted[driving] = value;
    // Cleared before the checks below, so requests that can't be met are dropped and don't return
    // at the next commit.
    clearDelayedWriteParams();
    if (!present || wanted.empty() || isHeldByGroup(*instance))  // members of a group must stay alike
        return;
    const FamilySymbol* best = nullptr;
    int leastDifferences = 0;
    for (const FamilySymbol* type : getOwnTypes(present->getDocument(), present->getSymbolFamilyId())) {
        // A type without the parameter doesn't have the value.
        const auto hasValue = [type](ElementId param, const ParamStorage& value) {
            ParamStorage own;
            return type->getParams().getParam_(param, &own) == Err_Success && own == value;
        };
        // All values must be equal, without a tolerance. If 0.5 is wanted and the types have 0.4
        // and 0.6, none is chosen.
        if (!std::all_of(wanted.begin(), wanted.end(),
                         [&](const auto& entry) { return hasValue(entry.first, entry.second); }))
            continue;
        int differences = 0;
        // The wanted parameters may be counted here as well, but all candidates agree in them, so
        // they don't affect the choice.
        for (const ElementId param : present->getParams().listFamParams(true, false)) {
            ParamStorage value;
            present->getParams().getParam_(param, &value);
            differences += !hasValue(param, value);
        }
        // In a tie the earlier type stays. With 3, 1 and 1 differences the second type is chosen.
        if (!best || differences < leastDifferences) {
            best = type;
            leastDifferences = differences;
        }
    }
    // The present type is among the candidates, so it can turn out to be the best, and then
    // nothing is changed or touched.
    if (!best || best == present)
        return;
    instance->changeTypeIdInternal(best->getId(), nullptr, false);
    instance->markAtomTouched(AtomType::TypeInUse);  // steps that choose types touch it themselves
}
