// Ties a component's connectors into regeneration. For each physical connector it registers a step
// that depends on the placement, host, type and level of the component. For an air terminal it
// also maintains an AirTerminal atom, which depends on the duct that the terminal sits on. When
// that atom reaches propagateStep_, a step is added that keeps the terminal connected to this
// duct. The overrides extend what the base class returns instead of replacing it.
#define A_SOURCE "Connectors\\MEPFamilyInstanceConnectionBehaviorModifier"
#include "Connectors/MEPFamilyInstanceConnectionBehaviorModifier.h"

#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Connectors/FamilyInstanceConnectorRegenSteps.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"

A_CLASS_DEF(MEPFamilyInstanceConnectionBehaviorModifier, MEPConnectionBehaviorModifier, A_CREATE)
A_FIELDS(MEPFamilyInstanceConnectionBehaviorModifier, 0)

namespace {

// Null unless the owner is an air terminal.
const FamilyInstance* getTerminal(const Element* owner) {
    const auto* instance = asKindOf<FamilyInstance>(owner);
    return instance && instance->getCategoryId() == OST_DuctTerminal ? instance : nullptr;
}

// The duct connectors that this connector sits on.
Arr<ConnectorId> getSeats(const Connector& connector) {
    Arr<ConnectorId> seats;
    // References of other types are skipped, such as those to the end of another element.
    for (const ConnectorId& ref : connector.getAllRefs())
        if (ref.m_type == ConnectorType::Curve)
            seats.append(ref);
    return seats;
}

}  // namespace

void MEPFamilyInstanceConnectionBehaviorModifier::getAllAtoms_(const Element* owner, Arr<Atom>* atoms) const {
    MEPConnectionBehaviorModifier::getAllAtoms_(owner, atoms);
    const auto* manager = asKindOf<FamilyInstanceConnectorManager>(getConnectorManager_());
    // This is the atom that getDetermRegenSteps_ gives parents and that propagateStep_ reacts to,
    // so the three methods have to agree on its type and element.
    if (getTerminal(owner) && manager && manager->isValidFamily())
        atoms->append(Atom(AtomType::AirTerminal, owner->getId()));
}

void MEPFamilyInstanceConnectionBehaviorModifier::getDetermRegenSteps_(const Element* owner,
                                                                       Arr<RegenStep*>* steps) const {
    MEPConnectionBehaviorModifier::getDetermRegenSteps_(owner, steps);
    const auto* instance = asKindOf<FamilyInstance>(owner);
    const ConnectorManager& manager = *getConnectorManager_();
    if (!instance)
        return;
    const ElementId id = instance->getId();
    // One list serves all connectors of the component, since none of them has a parent of its own.
    Arr<Atom> parents;
    for (const int type :
         {AtomType::InstancePlacement, AtomType::HostParam, AtomType::SettledTypeAndTransform, AtomType::AssocLevel})
        parents.append(Atom(type, id));
    // A component without a level has no datum plane to depend on.
    if (instance->getAssocLevelId().isValid())
        parents.append(Atom(AtomType::DatumPlane, instance->getAssocLevelId()));
    for (const Connector* connector : manager.getConnectors(ConnectorType::MaskPhysical))
        steps->append(new HylRsConnectorCoordSystemChangedStep(connector->connectorId(), parents));

    if (!getTerminal(owner) || manager.numConnectors() != 1)
        return;
    const Arr<ConnectorId> seats = getSeats(*manager.getAt(0));
    if (seats.empty())
        return;
    const ElementId ductId = seats[0].m_elementId;
    // Without this, the placement atoms of the component would become parents of the AirTerminal
    // atom as well.
    parents.clear();
    DLLAccess_Ductory::getInstance().getHostCurveAtoms(ductId, &parents);
    parents.append(Atom(AtomType::TypeInUse, id));
    parents.append(Atom(AtomType::TypeInUse, ductId));
    // The step is there for its parents: it makes the AirTerminal atom depend on the host duct and
    // on both types.
    auto* step = new DoNothingStep(AtomType::AirTerminal, id);
    step->setParents(parents);
    steps->append(step);
}

bool MEPFamilyInstanceConnectionBehaviorModifier::propagateStep_(const Element* owner, const Atom& atom,
                                                                 RegenStepRepository* repository, bool secondPass,
                                                                 int mode) const {
    // Such elements get no steps at all, not even those of the base class.
    if (owner->isTransient() || owner->isUnplaced_())
        return false;
    const bool added = MEPConnectionBehaviorModifier::propagateStep_(owner, atom, repository, secondPass, mode);
    if (atom.getType() != AtomType::AirTerminal || atom.getElementId() != owner->getId() || !getTerminal(owner))
        return added;
    const Arr<Connector*> connectors = getConnectorManager_()->getConnectors(ConnectorType::MaskPhysical);
    if (connectors.size() != 1) {
        A_WARN("Air terminal should have exactly one duct");
        return added;
    }
    const Arr<ConnectorId> seats = getSeats(*connectors[0]);
    // Without a seat there is nothing to follow, and with two or more no duct is chosen, so only
    // the result of the base class counts.
    if (seats.size() != 1)
        return added;
    Owner<RegenStep> step(getConnectorKeepConnectedStep(seats[0], connectors[0]->connectorId()));
    // Has to come before the move below, which hands the step over to the repository.
    AmbiguousRegenStepAccess::setAmbiguous(step.get());
    // addStep stands to the left of the || so that it runs even if the base class has already
    // added a step.
    return repository->addStep(std::move(step), owner->getDocument()) == Err_Success || added;
}

HylRsConnectorKeepConnectedStep* MEPFamilyInstanceConnectionBehaviorModifier::getConnectorKeepConnectedStep(
    const ConnectorId& from, const ConnectorId& to) const {
    return new HylRsFamilyConnectorKeepConnectedStep(from, to);
}
