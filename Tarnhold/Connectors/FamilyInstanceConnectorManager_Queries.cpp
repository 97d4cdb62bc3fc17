// Relations between the connectors of a component: its run and branches, upstream and downstream, systems and loads.
#define A_SOURCE "Connectors\\FamilyInstanceConnectorManager"
#include "Connectors/FamilyConnectorEnumerations.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Connectors/MEPFamilyConnectorCalculation.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Ductory/ConnectorDataCell.h"
#include "Ductory/HylSystem.h"
#include "Ductory/MEPCurve.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySymbol.h"

namespace {

// Keeps the manager's order, on which getMain relies when it settles for the first suitable
// connector.
Arr<const Connector*> getOfDomain(const ConnectorManager& manager, ConnectorDomainType::Enum domain) {
    Arr<const Connector*> connectors;
    for (const Connector* connector : manager.getConnectors(ConnectorType::MaskPhysical))
        if (connector->getDomainType() == domain)
            connectors.append(connector);
    return connectors;
}

const Connector* getOtherOfTwo(const Arr<const Connector*>& connectors, const Connector* one) {
    return connectors.size() == 2 ? connectors[connectors[0] == one ? 1 : 0] : nullptr;
}

// Compares pointers, not contents. A null in `leftOut` matches nothing, so getBranches can pass an
// upstream connector it didn't find.
void appendOthers(const Arr<const Connector*>& connectors, const Arr<const Connector*>& leftOut,
                  Arr<const Connector*>* others) {
    for (const Connector* connector : connectors)
        if (!isOneOf(connector, leftOut))
            others->append(connector);
}

}  // namespace

// ---- Run and branches --------------------------------------------------------------------------------------------

Err FamilyInstanceConnectorManager::getMain(ConnectorDomainType::Enum domain, Arr<const Connector*>* main) const {
    // Picks the main connector by its stored data, not by flow, and adds its partner if there is
    // one. Success may thus mean one entry or two, so callers must check the size before they use
    // the second.
    const Arr<const Connector*> connectors = getOfDomain(*this, domain);
    const Connector* primary = nullptr;
    // A connector marked primary wins wherever it stands; failing that, the first one with data is
    // taken. If A and B have data and C is marked, the result is C.
    for (const Connector* connector : connectors) {
        const auto* data = findConnectorModifier<MEPConnectorDataModifier>(connector);
        if (data && data->isPrimary()) {
            primary = connector;
            break;
        }
        if (data && !primary)
            primary = connector;
    }
    if (!primary)
        return Err_NotFound;
    // The array is appended to, not cleared, so callers pass an empty one to have the main
    // connector at index 0.
    main->append(primary);
    // The modifier can't be missing here, since `primary` is set only for connectors that have
    // one.
    const Connector* linked = findConnectorModifier<MEPConnectorDataModifier>(primary)->getLinked();
    // An explicit link comes first. Without it the partner is clear only if the domain has exactly
    // two connectors; a tee with three and no link gives a single main connector.
    if (const Connector* second = linked ? linked : getOtherOfTwo(connectors, primary))
        main->append(second);
    return Err_Success;
}

Err FamilyInstanceConnectorManager::getBranches(ConnectorDomainType::Enum domain,
                                                Arr<const Connector*>* branches) const {
    // Here the run is defined by flow: what is neither downstream nor upstream is a branch.
    // Compare getBranchesOfFamilyConnector, which goes by the primary connector and its link.
    const Connector *down = nullptr, *up = nullptr;
    if (getDownstreamConnector(domain, &down) != Err_Success)
        return Err_NotApplicable;
    // The result may be ignored, because `up` stays null on failure; then only the downstream
    // connector is left out.
    getUpstreamConnector(domain, &up);
    appendOthers(getOfDomain(*this, domain), {down, up}, branches);
    return Err_Success;
}

Err FamilyInstanceConnectorManager::getBranchesOfFamilyConnector(ConnectorDomainType::Enum domain,
                                                                 Arr<const Connector*>* branches) const {
    Arr<const Connector*> main;
    // Without a main connector the error is passed on and `branches` stays as it was.
    const Err err = getMain(domain, &main);
    if (err == Err_Success)
        appendOthers(getOfDomain(*this, domain), main, branches);
    return err;
}

// ---- Upstream and downstream -------------------------------------------------------------------------------------

namespace {

SystemClassification::Enum getClassification(const Connector* connector) {
    const auto* calculation = findConnectorModifier<MEPConnectorCalculation>(connector);
    SystemClassification::Enum type = SystemClassification::Undefined;
    // No calculation and a failed one both end as Undefined, which getDownstreamConnector treats
    // as no basis for a choice.
    if (!calculation || calculation->getSystemTypeCalculated(type, nullptr, true) != Err_Success)
        return SystemClassification::Undefined;
    return type;
}

// Supply systems enter through the end that leads to their source.
bool isFedByMain(SystemClassification::Enum type) {
    return isOneOf(type,
                   {SystemClassification::SupplyAir, SystemClassification::SupplyHydronic, SystemClassification::Vent,
                    SystemClassification::DomesticWaterDhw, SystemClassification::DomesticWaterChw,
                    SystemClassification::FireProtectionWet, SystemClassification::FireProtectionDry,
                    SystemClassification::FireProtectionPreaction, SystemClassification::FireProtectionOther});
}
// For these systems getDownstreamConnector keeps the outlet. Types in neither list keep it too,
// but with a warning.
bool isLedAway(SystemClassification::Enum type) {
    return isOneOf(
        type, {SystemClassification::ReturnAir, SystemClassification::ExhaustAir, SystemClassification::OtherAir,
               SystemClassification::ReturnHydronic, SystemClassification::Sanitary, SystemClassification::OtherPipe});
}

}  // namespace

// Sorts the domain's connectors by calculated flow direction and takes the one that is alone in
// its direction. If there is one of each, the system type decides. `connector` is written only on
// success.
Err FamilyInstanceConnectorManager::getDownstreamConnector(ConnectorDomainType::Enum domain,
                                                           const Connector** connector) const {
    Arr<const Connector*> in, out;
    for (const Connector* candidate : getOfDomain(*this, domain)) {
        const auto* calculation = findConnectorModifier<MEPConnectorCalculation>(candidate);
        FlowDirectionType::Enum direction = FlowDirectionType::Bidirectional;
        // Connectors without a known direction are passed over, and bidirectional ones end in
        // neither list, so they don't affect the counts.
        if (!calculation || calculation->getDirectionCalculated(direction) != Err_Success)
            continue;
        if (direction == FlowDirectionType::In)
            in.append(candidate);
        else if (direction == FlowDirectionType::Out)
            out.append(candidate);
    }
    // No direction has a single connector, e.g. two in and two out, or none with a known
    // direction.
    if (in.size() != 1 && out.size() != 1)
        return Err_NotApplicable;
    // The test above leaves exactly one inlet here, so in[0] exists. One in and two out gives the
    // inlet; two in and one out gives the outlet below.
    if (out.size() != 1) {
        *connector = in[0];
        return Err_Success;
    }
    *connector = out[0];
    if (in.size() != 1)
        return Err_Success;
    // With one inlet and one outlet, the type counts only if both ends agree on it and it is
    // defined; otherwise the outlet stands.
    const SystemClassification::Enum type = getClassification(in[0]);
    if (type == SystemClassification::Undefined || type != getClassification(out[0]))
        return Err_Success;
    if (isFedByMain(type))
        *connector = in[0];
    else if (!isLedAway(type))
        A_WARN("Unsupported system type");
    return Err_Success;
}

Err FamilyInstanceConnectorManager::getUpstreamConnector(ConnectorDomainType::Enum domain,
                                                         const Connector** connector) const {
    // Starts from the downstream connector and takes the one linked to it, or else the other of
    // exactly two in the domain. It therefore fails whenever getDownstreamConnector does.
    const Connector* down = nullptr;
    const auto* data = getDownstreamConnector(domain, &down) == Err_Success
                           ? findConnectorModifier<MEPConnectorDataModifier>(down)
                           : nullptr;
    if (!data)
        return Err_NotApplicable;
    const Connector* linked = data->getLinked();
    const Connector* up = linked ? linked : getOtherOfTwo(getOfDomain(*this, domain), down);
    // `connector` isn't touched on failure; getBranches depends on this.
    if (!up)
        return Err_NotApplicable;
    *connector = up;
    return Err_Success;
}

// ---- Connectors on one line --------------------------------------------------------------------------------------

bool FamilyInstanceConnectorManager::getConnectorsOf(ConnectorDomainType::Enum domain, Arr<const Connector*>& mains,
                                                     Arr<const Connector*>& others) const {
    // Cleared first, so that both arrays are empty whenever the result is false.
    mains.clear();
    others.clear();
    const Arr<const Connector*> connectors = getOfDomain(*this, domain);
    // Finds the first connector whose Z axis points exactly the other way, for which
    // vecsAreParallel gives -1. `there` is reused for each candidate and holds the frame of the
    // one returned.
    const auto findOpposite = [&](const Connector* first, const Trf& frame, Trf* there) -> const Connector* {
        for (const Connector* second : connectors)
            if (second != first && second->getCoordinateSystem(there) == Err_Success &&
                vecsAreParallel(frame.getZ(), there->getZ()) == -1)
                return second;
        return nullptr;
    };
    for (const Connector* first : connectors) {
        Trf here, there;
        const Connector* second =
            first->getCoordinateSystem(&here) == Err_Success ? findOpposite(first, here, &there) : nullptr;
        if (!second)
            continue;
        // Opposite axes aren't enough: the line between the origins must run along them too. With
        // axes along X, (0,0,0) and (5,0,0) pass, but (0,0,0) and (5,1,0) don't. A pair that is
        // out of line ends the search.
        if (!vecsAreParallel(here.getZ(), here.getOrigin() - there.getOrigin()))
            return false;
        mains = {first, second};
        // Unlike the search for the pair, this takes connectors of every domain.
        for (int i = 0; i < numConnectors(); ++i)
            if (!isOneOf<const Connector*>(getAt(i), mains))
                others.append(getAt(i));
        return true;
    }
    return false;
}

// ---- Counting ----------------------------------------------------------------------------------------------------

void FamilyInstanceConnectorManager::getConnectorsOf(ConnectorDomainType::Enum domain,
                                                     SystemClassification::Enum classification,
                                                     Arr<const Connector*>& connectors) const {
    // Indexed by domain, so the order must follow ConnectorDomainType. The first entry is a
    // placeholder for Undefined, which the range check below keeps from being read.
    const ElementId params[] = {ElementId(), HYL_DUCT_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM, HYL_ELEC_CIRCUIT_TYPE,
                                HYL_PIPE_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM, HYL_CABLETRAYCONDUIT_SYSTEM_TYPE};
    for (int i = 0; i < numConnectors(); ++i) {
        const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(getAt(i));
        if (!data || data->getDomainType() != domain)
            continue;
        int type = 0;
        // If the parameter can't be read, the type counts as 0, so such a connector matches a
        // classification whose value is 0. The same holds for domains outside the range.
        if (domain > ConnectorDomainType::Undefined && domain <= ConnectorDomainType::CableTrayConduit &&
            data->getParam(params[domain], type) != Err_Success)
            type = 0;
        if (type == classification)
            connectors.append(getAt(i));
    }
}

int FamilyInstanceConnectorManager::numConnectorsOf(ConnectorDomainType::Enum domain) const {
    int count = 0;
    for (int i = 0; i < numConnectors(); ++i) {
        const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(getAt(i));
        // The condition adds 1 or 0; connectors without family data count as 0.
        count += data && data->getDomainType() == domain;
    }
    return count;
}

int FamilyInstanceConnectorManager::numConnectorsOf(ConnectorDomainType::Enum domain,
                                                    SystemClassification::Enum classification) const {
    Arr<const Connector*> connectors;
    getConnectorsOf(domain, classification, connectors);
    return connectors.size();
}

int FamilyInstanceConnectorManager::numConnectorsOf(ConnectorDomainType::Enum domain,
                                                    SystemClassification::Enum classification,
                                                    FlowDirectionType::Enum direction) const {
    Arr<const Connector*> connectors;
    getConnectorsOf(domain, classification, connectors);
    int count = 0;
    // Bidirectional matches every direction, both as the request and as the connector's own value.
    // Of three connectors set to In, Out and Bidirectional, asking for In counts 2 and asking for
    // Bidirectional counts 3.
    for (const Connector* connector : connectors) {
        // Needs no null check, since getConnectorsOf returns only connectors that have this
        // modifier.
        const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(connector);
        // Domains other than Hvac and Piping read no direction and keep this value, so all their
        // connectors count.
        int own = FlowDirectionType::Bidirectional;
        if (domain == ConnectorDomainType::Hvac)
            data->getParam(HYL_DUCT_FLOW_DIRECTION_PARAM, own);
        else if (domain == ConnectorDomainType::Piping)
            data->getParam(HYL_PIPE_FLOW_DIRECTION_PARAM, own);
        count += direction == FlowDirectionType::Bidirectional || own == FlowDirectionType::Bidirectional ||
                 own == direction;
    }
    return count;
}

static int countSystems(const ADocument* doc, const Arr<ElementId>& ids, ConnectorDomainType::Enum domain,
                        SystemClassification::Enum classification) {
    int count = 0;
    for (const ElementId id : ids) {
        const auto* system = doc->getElementAs<HylSystem>(id);
        // Ids that don't lead to a HylSystem are passed over.
        count += system && system->getDomain() == domain && system->getClassification() == classification;
    }
    return count;
}

int FamilyInstanceConnectorManager::numDependentSystemsOf(ConnectorDomainType::Enum domain,
                                                          SystemClassification::Enum classification) const {
    // Without an instance the answer is 1, whatever domain and classification are asked for;
    // numParentSystemsOf does the same.
    return getInstance() ? countSystems(getDocument_(), HylSystem::getDependentSystems(*this), domain, classification)
                         : 1;
}

int FamilyInstanceConnectorManager::numParentSystemsOf(ConnectorDomainType::Enum domain,
                                                       SystemClassification::Enum classification) const {
    return getInstance() ? countSystems(getDocument_(), HylSystem::getParentSystems(*this), domain, classification) : 1;
}

// Goes by the instance's connector data cells, not by this manager's connectors as numConnectorsOf
// does, so the two needn't be interchangeable. Without an instance or its family the answer is
// false.
bool FamilyInstanceConnectorManager::hasConnectorsOf(ConnectorDomainType::Enum domain) const {
    const FamilyInstance* instance = getInstance();
    if (!instance || !instance->getFamInstFamilyBase())
        return false;
    Arr<const ConnectorDataCell*> cells;
    MEPConnectorUtils::getConnectorDataCells(instance, &cells);
    for (const ConnectorDataCell* cell : cells)
        if (cell->m_domain == domain)
            return true;
    return false;
}

// ---- Loads -------------------------------------------------------------------------------------------------------

static int getLoadClass(ElementId category) {
    // The class depends on the component's category alone, so all connectors of one component
    // share it.
    if (isOneOf(category, {OST_LightingFixtures, OST_LightingDevices}))
        return ConnectorLoadClass::Lighting;
    return category == OST_MechanicalEquipment ? ConnectorLoadClass::Mechanical : ConnectorLoadClass::Other;
}

// Sums the true loads stored on the power connectors. If the element or instance is missing,
// `load` is left unchanged; after that it starts at 0.0.
Err FamilyInstanceConnectorManager::getLoadForClass(int loadClass, double& load) const {
    if (!getElement_())
        return Err_NotFound;
    if (!getInstance())
        return Err_Failure;
    load = 0.0;
    bool isAny = false;
    // An invalid family skips the loop, which ends in Err_NotFound with a load of 0.0.
    for (int i = 0; isValidFamily() && i < numConnectors(); ++i) {
        const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(getAt(i));
        int circuit = 0;
        double own = 0.0;
        // The order matters: each value is read before it is used. For a lighting fixture with
        // power connectors of 100 and 250, asking for Lighting gives 350, and asking for
        // Mechanical gives Err_NotFound.
        if (!data || data->getParam(HYL_ELEC_CIRCUIT_TYPE, circuit) != Err_Success ||
            circuit != SystemClassification::Power || data->getParam(HYL_ELEC_TRUE_LOAD, own) != Err_Success ||
            getLoadClass(getInstance()->getCategoryId()) != loadClass)
            continue;
        load += own;
        isAny = true;
    }
    // The flag tells a total of zero from having no matching connector at all.
    return isAny ? Err_Success : Err_NotFound;
}

Err FamilyInstanceConnectorManager::getLoadForSystemType(SystemClassification::Enum classification,
                                                         double& load) const {
    // Set before the checks, so unlike in getLoadForClass the load is 0.0 after every error. This
    // method also uses calculated classifications and loads instead of stored parameters.
    load = 0.0;
    if (!getElement_())
        return Err_NotFound;
    if (!getInstance())
        return Err_Failure;
    bool isAny = false;
    for (int i = 0; isValidFamily() && i < numConnectors(); ++i) {
        const auto* calculation = findConnectorModifier<MEPConnectorCalculation>(getAt(i));
        double own = 0.0;
        if (!calculation || getClassification(getAt(i)) != classification ||
            calculation->getLoadCalculated(own) != Err_Success)
            continue;
        load += own;
        isAny = true;
    }
    return isAny ? Err_Success : Err_NotFound;
}

// ---- For types and moves -----------------------------------------------------------------------------------------

void FamilyInstanceConnectorManager::getAdditionalParamsToMatch(Arr<ElementId>* params) const {
    constexpr ElementId sizes[] = {CONNECTOR_WIDTH, CONNECTOR_HEIGHT, CONNECTOR_RADIUS, CONNECTOR_DIAMETER,
                                   CONNECTOR_ANGLE};
    // Remembers the last driving parameter for each size separately. This drops direct repeats
    // only: widths driven by P, P, Q, P add P, Q, P, and a P that drives both width and height is
    // added for each.
    ElementId last[std::size(sizes)];
    for (const Connector* connector : getConnectors(ConnectorType::MaskPhysical)) {
        const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(connector);
        for (std::size_t i = 0; data && i < std::size(sizes); ++i)
            if (const ElementId driving = data->getDrivingFamilyParam(sizes[i]);
                driving.isValid() && driving != last[i]) {
                params->append(driving);
                last[i] = driving;
            }
    }
}

// A component in a run is preferably moved perpendicular to it.
Err FamilyInstanceConnectorManager::getPreferredMoveNormVector(const Pick*, double* normal, bool* found) const {
    // Success is returned even without a preference, and `found` is never set to false here, so
    // the caller must do that beforehand.
    const FamilyInstance* instance = isValidFamily() ? getInstance() : nullptr;
    if (!instance || !(instance->behaviorType() & MEPBehaviorBits::InRun))
        return Err_Success;
    // Only the first connected object is considered; if it isn't an MEPCurve, there is no
    // preference.
    const Arr<ElementId> connected = getConnectedObjects(ConnectorType::MaskPhysical);
    if (const auto* curve = connected.empty() ? nullptr : getDocument_()->getElementAs<MEPCurve>(connected[0])) {
        // The wrapper writes through to the caller's array, so the assignment below fills
        // `normal`.
        const XYZOut out = normal;
        out = getOrientedOrthoVecFrom(curve->getDirection());
        *found = true;
    }
    return Err_Success;
}

// The plane passes through the instance origin, with the instance's Z axis as its normal. Without
// an instance neither output is written.
Err FamilyInstanceConnectorManager::getWorkPlane(XYZ* normal, XYZ* origin) const {
    const FamilyInstance* instance = getInstance();
    if (!instance)
        return Err_Failure;
    instance->getInstZAxis(normal);
    instance->getInstanceOrigin(origin, true);
    return Err_Success;
}

void FamilyInstanceConnectorManager::offset(const XYZ& way, bool moveOrigin) {
    auto* instance = isValidFamily() ? asKindOf<FamilyInstance>(getElement_()) : nullptr;
    if (!instance)
        return;
    // Either the instance is moved as a whole, or just its origin is set anew.
    if (!moveOrigin) {
        instance->move(way.data(), nullptr);
        return;
    }
    XYZ origin;
    // The same flag is passed for reading and for setting, so that `way` is added to the same
    // origin that is written back.
    instance->getInstanceOrigin(&origin, true);
    instance->setInstanceOrigin(origin + way, true);
    // Setting the origin is followed by marking its first two coordinates as touched; the third
    // isn't marked, even if `way` has a Z part.
    for (const int axis : {0, 1})
        instance->markAtomTouched(AtomType::OriginCoordinate, axis);
}
