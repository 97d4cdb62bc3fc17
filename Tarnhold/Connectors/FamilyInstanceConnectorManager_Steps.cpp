// Regeneration steps of a component's connectors.
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Ductory/ConnectorUpkeepSteps.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "Types/FamilySymbol.h"

namespace {

constexpr ResourceId kDeleteInstance("IDS_DELETE_INSTANCE", 10539);
// The error and the warning of each pair share one text resource and differ only in severity, so
// editing a text changes both. The two for deleted connectors also offer deletion under the
// kDeleteInstance text; the two for a family change offer no deletion.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(FamilyFailures::FamilyConnectorDeletedError, FailureSeverity::Error,
                  {"IDS_FAMILYCONNECTOR_DELETEDWARNING", 37401})
        .addDeletion(kDeleteInstance),
    defineFailure(FamilyFailures::FamilyConnectorDeletedWarning, FailureSeverity::Warning,
                  {"IDS_FAMILYCONNECTOR_DELETEDWARNING", 37401})
        .addDeletion(kDeleteInstance),
    defineFailure(FamilyFailures::UnexpectedFamilyChangeResultsError, FailureSeverity::Error,
                  {"IDS_HYL_WARN_UNEXPECTED_RESULTS_FITTING_FAMILY_CHANGE", 5402}),
    defineFailure(FamilyFailures::UnexpectedFamilyChangeResultsWarning, FailureSeverity::Warning,
                  {"IDS_HYL_WARN_UNEXPECTED_RESULTS_FITTING_FAMILY_CHANGE", 5402}),
};

// One connector that supports late writes is enough. getAllAtoms and getDetermRegenSteps both ask
// this function, so the DelayedParamWrites atom is listed under the same condition as the step
// that commits those writes. Keep the two calls in agreement.
bool supportsLateWrites(const ConnectorManager& manager) {
    for (int i = 0; i < manager.numConnectors(); ++i)
        if (const auto* data = findConnectorModifier<MEPConnectorDataModifier>(manager.getAt(i));
            data && data->supportsDelayedWriteParams())
            return true;
    return false;
}

// Touches the flows that the component exchanges with its systems.
RegenStep* makeFlowsStep(const ConnectorManager& manager, const Element& owner) {
    const ElementId id = owner.getId();
    // The step only carries dependencies: what matters are the parents added below, whose changes
    // reach ConnectorFlows through it.
    auto* step = new DoNothingStep(AtomType::ConnectorFlows, id);
    for (const int type : {AtomType::ConnectorSet, AtomType::SettledType})
        step->addParent(Atom(type, id));
    // Without a computed symbol, or for an owner that is no FamilyInstance, the type contributes
    // no parent and the flows depend on the component alone.
    if (const auto* instance = asKindOf<FamilyInstance>(&owner); instance && instance->getComputedSymbol())
        step->addParent(Atom(AtomType::Finish, instance->getComputedSymbol()->getId()));
    // A connector value driven by a family parameter changes with that parameter, so the parameter
    // of this component becomes a parent. An invalid id means that nothing drives the value.
    // Connectors without the family modifier are passed over, and one parameter driving two
    // connectors is added twice.
    for (int i = 0; i < manager.numConnectors(); ++i)
        if (const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(manager.getAt(i)))
            for (const ElementId param :
                 {HYL_DUCT_FLOW_PARAM, HYL_PIPE_FLOW_PARAM, HYL_PIPE_FIXTURE_UNITS_PARAM, HYL_FLOW_FACTOR_PARAM,
                  HYL_DUCT_FLOW_CONFIGURATION_PARAM, HYL_PIPE_FLOW_CONFIGURATION_PARAM})
                if (const ElementId driving = data->getDrivingFamilyParam(param); driving.isValid())
                    step->addParent(Atom(AtomType::Param, id, driving));
    return step;
}

bool isTrayOrConduitFitting(ElementId category) {
    return isOneOf(category, {OST_CableTrayFitting, OST_ConduitFitting});
}

}  // namespace

// Lists what can be computed for the connectors. The list grows more specific as it goes and stops
// early: first the atoms for any component, then those for a valid family, last those for
// fittings. An atom placed after one of the returns is missing for the components that left before
// it.
void FamilyInstanceConnectorManager::getAllAtoms(const Element* owner, Arr<Atom>* atoms) const {
    const ElementId id = owner->getId();
    for (const int type :
         {AtomType::ConnectorSet, AtomType::ConnectorReferences, AtomType::ConnectorSystems, AtomType::ConnectorSizes})
        atoms->append(Atom(type, id));
    for (const int domain : {ConnectorDomainType::CableTrayConduit, ConnectorDomainType::Electrical,
                             ConnectorDomainType::Hvac, ConnectorDomainType::Piping})
        atoms->append(Atom(AtomType::ConnectorDomain, id, domain));
    atoms->append(Atom(AtomType::ConnectorFlows, id));
    atoms->append(Atom(AtomType::ConnectorSettings, id));
    if (supportsLateWrites(*this))
        atoms->append(Atom(AtomType::DelayedParamWrites, id));
    // Called before the family check, so the base class's atoms are listed even when the family is
    // invalid.
    ConnectorManager::getAllAtoms(owner, atoms);
    if (!isValidFamily())
        return;
    atoms->append(Atom(AtomType::Param, id, HYL_CIRCUIT_DIRECTION));

    const ElementId category = owner->getCategoryId();
    // Tray and conduit fittings get both CableFittingConnectors and FittingConnectors. Duct and
    // pipe fittings skip the first branch and get only FittingConnectors; other categories leave
    // here.
    if (isTrayOrConduitFitting(category))
        atoms->append(Atom(AtomType::CableFittingConnectors, id));
    else if (!isOneOf(category, {OST_DuctFitting, OST_PipeFitting}))
        return;
    atoms->append(Atom(AtomType::FittingConnectors, id));
    // A fitting's size can come from an instance parameter, which then counts as an input to the
    // fitting. For example, a connector whose radius alone is driven adds one atom, and a
    // connector without the modifier adds none, because its driving id stays invalid.
    for (const Connector* connector : getConnectors(ConnectorType::MaskPhysical)) {
        const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(connector);
        for (const ElementId size : {CONNECTOR_WIDTH, CONNECTOR_HEIGHT, CONNECTOR_RADIUS, CONNECTOR_DIAMETER})
            if (const ElementId driving = data ? data->getDrivingFamilyParam(size) : ElementId(); driving.isValid())
                atoms->append(Atom(AtomType::InstanceParamInput, id, driving));
    }
}

void FamilyInstanceConnectorManager::getDetermRegenSteps(const Element* owner, Arr<RegenStep*>* steps) const {
    // The base class's steps come first in the array, followed by the ones for this kind of
    // manager. The steps are created with new and handed over as raw pointers, so this method
    // keeps none of them.
    ConnectorManager::getDetermRegenSteps(owner, steps);
    const ElementId id = owner->getId();
    if (owner->allowsPhases_())
        steps->append(new HylConnectorCheckPhaseDemolishedStep(id));
    steps->append(new MEPUpdateCalculatedParamsStep(id));
    steps->append(makeFlowsStep(*this, *owner));
    if (supportsLateWrites(*this))
        steps->append(new CommitDelayedWriteParamsRegenStep(id));
    const DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
    // A null result means that there is no such step for this element, so it must not reach the
    // array.
    if (RegenStep* step = systems.createRegenStep(id))
        steps->append(step);
    if (!isTrayOrConduitFitting(owner->getCategoryId()))  // these add the steps themselves, with or without connectors
        systems.appendRegenSteps(owner, steps);
}

void FamilyInstanceConnectorManager::addAppearanceParents(const Element*, Arr<Atom>* parents) const {
    // Without a valid system type the appearance gets no parent from here.
    if (const ElementId type = getSystemTypeId(); type.isValid())
        parents->append(Atom(AtomType::Appearance, type));
}

// Indices allow for 999 slaves per surface, so unused ones are removed.
Err FamilyInstanceConnectorManager::onFinishStep(Element* owner) {
    // A slave stays only while its id is occupied by a physical connection. The removal comes
    // before the base class finishes, so that the base class no longer meets the unused slaves.
    for (const Connector* slave : getConnectors(ConnectorType::SurfaceSlave))
        if (const ConnectorId id = slave->connectorId(); !isOccupied(id, ConnectorType::MaskPhysical))
            removeConnector(id);
    return ConnectorManager::onFinishStep(owner);
}

// The settings of the systems that the component can belong to.
void FamilyInstanceConnectorManager::addFinishParents(const Element* owner, Arr<Atom>* parents) const {
    parents->append(Atom(AtomType::ConnectorReferences, owner->getId()));  // open ends are drawn differently
    struct Row {
        ElementId category;
        int domain;   // a SystemsDomain
        int setting;  // -1: none for this category
    };
    // Example: a pipe fitting matches the Pipes row with setting 11 and gets two parents, that
    // setting and the PipeSettings atom. Mechanical equipment has -1 and gets only PipeSettings. A
    // duct fitting gets only setting 5.
    static constexpr Row rows[] = {
        {OST_DuctFitting, SystemsDomain::Ducts, 5},          {OST_DuctAccessory, SystemsDomain::Ducts, 5},
        {OST_PipeFitting, SystemsDomain::Pipes, 11},         {OST_PipeAccessory, SystemsDomain::Pipes, 11},
        {OST_MechanicalEquipment, SystemsDomain::Pipes, -1}, {OST_CableTrayFitting, SystemsDomain::CableTrays, 30},
        {OST_ConduitFitting, SystemsDomain::Conduits, 33},
    };
    const FamilyInstance* instance = getInstance();
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    // Without a type there is no category to look up, and ConnectorReferences remains the only
    // parent.
    if (!type)
        return;
    // The loop goes on after a match, so a category may be given several rows, for instance one
    // for each domain it can belong to.
    for (const Row& row : rows) {
        if (row.category != type->getCategoryId())
            continue;
        // The id is invalid if the document has no settings element for the domain; both parents
        // below are then left out.
        const ElementId settings = DLLAccess_Ductory::getInstance().getDomainElementId(getDocument_(), row.domain);
        if (settings.isValid() && row.setting >= 0)
            parents->append(Atom(AtomType::SystemsSetting, settings, row.setting));
        if (settings.isValid() && row.domain == SystemsDomain::Pipes)
            parents->append(Atom(AtomType::PipeSettings, settings));
    }
}
