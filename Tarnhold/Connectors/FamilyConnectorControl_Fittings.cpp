// Commands that rotate a fitting within its run, or add or remove a branch. The module for building systems finds the
// fitting type and replaces the old fitting.
#include "Connectors/FamilyConnectorControl.h"
#include "Connectors/FamilyConnectorEnumerations.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeLists.h"

#include <numbers>
#include <optional>
#include <vector>

namespace {

// The code below posts HighlightedElementDisconnected after a rotation and the two NoFitting
// errors after a failed conversion. The two entries for a missing routing solution share one text
// and differ only in severity.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(AutoRouteFailures::FailedDowngradeCrossToElbow, FailureSeverity::Error,
                  {"IDS_HYL_WARN_FAILED_DOWNGRADE_TEE_TO_ELBOW", 6266}),
    defineFailure(AutoRouteFailures::FailedDowngradeCrossToTee, FailureSeverity::Error,
                  {"IDS_HYL_WARN_FAILED_DOWNGRADE_CROSS_TO_TEE", 6265}),
    defineFailure(AutoRouteFailures::FailedDowngradeTeeToCross, FailureSeverity::Error,
                  {"IDS_HYL_WARN_FAILED_UPGRADE_TEE_TO_CROSS", 6267}),
    defineFailure(AutoRouteFailures::HighlightedElementDisconnected, FailureSeverity::Warning,
                  {"IDS_HYL_MSG_CURVE_DISCONNECTED", 7291}),
    defineFailure(AutoRouteFailures::NoAutoRouteSolutionFoundError, FailureSeverity::Error,
                  {"IDS_HYL_AUTOROUTE_NO_SOLUTION", 5395}),
    defineFailure(AutoRouteFailures::NoAutoRouteSolutionFoundWarning, FailureSeverity::Warning,
                  {"IDS_HYL_AUTOROUTE_NO_SOLUTION", 5395}),
    defineFailure(AutoRouteFailures::NoFittingInRoutingError, FailureSeverity::Error,
                  {"IDS_HYL_NOFITTINGINROUTING_ERROR", 8112}),
    defineFailure(AutoRouteFailures::NoFittingLoadedInProjectError, FailureSeverity::Error,
                  {"IDS_HYL_NOFITTINGLOADEDINPROJECT_ERROR", 8113}),
};

// ---- Rotating ------------------------------------------------------------------------------------------------------

// A connected position of the fitting: the neighbour's connector, and an element that must be deleted first.
struct Place {
    // Empty means that there is nothing to reconnect, which connect counts as success.
    std::optional<ConnectorId> connector;  // of the neighbour
    // Valid only if findPlace found a coupling that has to go; the connector then belongs to the
    // element beyond that coupling.
    ElementId toDelete;
};

// Gives a fitting half a turn and joins it to its old neighbours again, with the two ends of the
// run swapped. It keeps plain pointers into the fitting's connector manager, so an object should
// serve one rotation and then be dropped.
class FittingTurn {
public:
    // The connector manager is dereferenced here, so the caller must have checked that the fitting
    // has one. flipFitting does so.
    FittingTurn(ADocument* doc, FamilyInstance* fitting, const Arr<int>& first, const Arr<int>& second)
        : m_doc(doc), m_fitting(fitting), m_connectors(*fitting->getConnectorManagerForWrite()) {
        collect(first, &m_run);
        collect(second, &m_branches);
    }
    // Must be true before exec is called, because exec and its helpers use both run connectors
    // without testing them.
    bool hasRun() const { return m_run.size() == 2 && m_run[0] && m_run[1]; }

    // The order matters: record the neighbours, detach, delete couplings, rotate, reconnect. Only
    // a lost run neighbour makes the result a failure; a lost branch is merely reported, since the
    // fitting still sits in its run.
    Err exec(const XYZ& axis, const XYZ& centre) {
        std::vector<Place> ofRun, ofBranches;
        // Must come before the references are removed, as they are the only record of the
        // neighbours.
        for (Connector* connector : m_run)
            ofRun.push_back(findPlace(*connector, removesCouplings()));
        // Unlike findPlace, leaveBranch also detaches the branch, unless the branch can stay
        // connected as it is.
        for (std::size_t i = 0; i < m_branches.size(); ++i)
            ofBranches.push_back(leaveBranch(i));
        for (Connector* connector : m_run)
            connector->removeAllRefs(ConnectorType::MaskPhysical);
        // The couplings can be deleted only now: findBeyond had to look through them to find the
        // neighbours on their far sides.
        for (const Place& place : ofRun)
            if (place.toDelete.isValid())
                m_doc->deleteElementAndChildren(place.toDelete);
        turn(axis, centre);
        for (std::size_t i = 0; i < m_branches.size(); ++i)
            connect(ofBranches[i], m_branches[i]);
        bool isLost = false;
        // The ends are crossed. For i = 0, the old neighbour of m_run[0] is joined to m_run[1],
        // which the half turn has brought to that end. connect stands to the left of || so that
        // the second end is still tried after the first has failed.
        for (int i : {0, 1})
            isLost = !connect(ofRun[i], m_run[1 - i]) || isLost;
        reportLost();
        return isLost ? Err_Failure : Err_Success;
    }

private:
    void collect(const Arr<int>& positions, std::vector<Connector*>* connectors) const {
        // Null pointers are kept as well; hasRun rejects them in the run and leaveBranch passes
        // over them among the branches.
        for (const int position : positions)
            connectors->push_back(m_connectors.getAt(position));
    }
    // A missing connector or a failing coordinate system gives a default XYZ instead of an error,
    // so leaveBranch can ask for the direction before it tests the branch for null.
    static XYZ getDirection(const Connector* connector) {
        Trf frame;
        return connector && connector->getCoordinateSystem(&frame) == Err_Success ? frame.getZ() : XYZ();
    }

    // A coupling between ends of different gender fits only one way round.
    bool removesCouplings() const {
        // An end without connector data keeps the enumeration's zero value and is compared with
        // that.
        ConnectorGenderType::Enum genders[2]{};
        for (int i : {0, 1})
            if (const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(m_run[i]))
                genders[i] = data->genderType();
        // Two ends of Kind1 count as well, even though they are equal. Two equal ends of another
        // kind keep their couplings, which are then simply joined to the opposite end.
        return genders[0] != genders[1] || genders[0] == ConnectorGenderType::Kind1;
    }

    // Returns null for a reference that isn't physical, whose element no longer exists, or whose
    // element has no connector manager. Callers therefore skip stale references without further
    // tests.
    const Connector* findJoined(const ConnectorId& ref) const {
        const Element* element =
            (ref.m_type & ConnectorType::MaskPhysical) ? m_doc->getElement(ref.m_elementId) : nullptr;
        const ConnectorManager* manager = element ? element->getConnectorManager() : nullptr;
        return manager ? manager->getConnectorFromConnectorId(ref) : nullptr;
    }

    // The connector on the far side of a coupling.
    std::optional<ConnectorId> findBeyond(const FamilyInstance& coupling) const {
        // The coupling refers to this fitting and possibly to itself; both are skipped, and the
        // first remaining reference that leads to a real connector is the neighbour.
        for (const Connector* connector : coupling.getConnectorManager()->getConnectors(ConnectorType::MaskPhysical))
            for (const ConnectorId& ref : connector->getAllRefs())
                if (ref.m_elementId != m_fitting->getId() && ref.m_elementId != coupling.getId() && findJoined(ref))
                    return ref;
        // The coupling's far end is open. The coupling is still deleted, and nothing is joined in
        // its place.
        return std::nullopt;
    }

    // The first reference that leads to an existing connector decides; later ones are not
    // considered. Branches are looked up without the coupling rule, so a coupling on a branch is
    // treated like any other neighbour.
    Place findPlace(const Connector& connector, bool withoutCouplings) const {
        for (const ConnectorId& ref : connector.getAllRefs()) {
            const Connector* joined = findJoined(ref);
            const auto* other = joined ? asKindOf<FamilyInstance>(joined->ownerPtr()) : nullptr;
            // behaviorType is a set of bits, so the test is a mask and not a comparison.
            if (withoutCouplings && other && (other->behaviorType() & MEPBehaviorBits::Union))
                return {findBeyond(*other), other->getId()};
            if (joined)
                return {ref, ElementId()};
        }
        return {};
    }

    // After half a turn, a branch perpendicular to the run, or one of two opposite branches, is back in place.
    Place leaveBranch(std::size_t index) {
        Connector* branch = m_branches[index];
        const XYZ direction = getDirection(branch);
        // The result -1 stands for directions that are parallel but point opposite ways. With one
        // branch the size test fails first, which keeps 1 - index within the list.
        const bool isOpposite =
            m_branches.size() == 2 && vecsAreParallelExact(direction, getDirection(m_branches[1 - index])) == -1;
        // These branches keep their references, and the empty place makes connect pass over them
        // later. A branch at 90 degrees to the run ends here; one at 45 degrees goes on and is
        // detached.
        if (!branch || isOpposite || vecsAreOrthogonal(direction, getDirection(m_run[0])))
            return {};
        Place place = findPlace(*branch, false);
        const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(branch);
        // A slanting branch points elsewhere after the turn. It can be joined again only if a
        // family parameter drives its angle; otherwise its neighbour is noted as lost and the
        // place emptied so that no attempt is made.
        if (place.connector && !(data && data->getDrivingFamilyParam(CONNECTOR_ANGLE).isValid())) {
            m_lost.insert(place.connector->m_elementId);
            place = {};
        }
        // Applies whether or not the neighbour will be joined again, since the old connection no
        // longer fits the turned branch.
        branch->removeAllRefs(ConnectorType::MaskPhysical);
        return place;
    }

    void turn(const XYZ& axis, const XYZ& centre) {
        // Cable tray fittings are flipped in their own coordinate system instead of being rotated
        // in space, and the centre isn't used for them.
        if (m_fitting->getCategoryId() == OST_CableTrayFitting) {
            // The flips refer to the fitting's own axes, so the axis has to be expressed in these
            // first.
            const XYZ own = m_fitting->getTrf().invert().mapVector(axis);
            // An own axis of (0, 1, 0) is orthogonal to X and leads to flipX; (1, 0, 0) is not and
            // leads to flipY.
            vecsAreOrthogonal(own, {1, 0, 0}) ? m_fitting->flipX() : m_fitting->flipY();
            return;
        }
        Trf halfTurn;
        halfTurn.setToRotationAtPoint(centre, axis, std::numbers::pi);
        // Only the fitting's own id is passed, as the neighbours are meant to stay where they are.
        m_fitting->getMoveHelper()->transformWithIds(halfTurn, {m_fitting->getId()}, nullptr);
    }

    // True also if there was nothing to connect, so an end that was open before the turn doesn't
    // count as lost.
    bool connect(const Place& place, Connector* connector) {
        if (!place.connector)
            return true;
        const ElementId id = place.connector->m_elementId;
        Element* element = m_doc->getElement(id);
        DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
        // A neighbouring component is joined connector to connector, a curve through its own call.
        // An element that has disappeared counts as a failure.
        const Err err =
            !element ? Err_Failure
            : asKindOf<FamilyInstance>(element)
                ? systems.connectToFamilyInstance(m_doc, m_fitting, connector, element, place.connector->m_index)
                : systems.connectCurveToFitting(m_doc, m_fitting->getId(), id, place.connector->m_index,
                                                connector->connectorId());
        // Only an existing element can be shown in the message, so a missing neighbour affects the
        // result but not the list.
        if (err != Err_Success && element)
            m_lost.insert(id);
        return err == Err_Success;
    }

    // One warning covers all lost neighbours, from branches and run alike, so the user isn't shown
    // a message for each.
    void reportLost() const {
        if (m_lost.empty())
            return;
        Owner<FailureMessage> message(new FailureMessage(AutoRouteFailures::HighlightedElementDisconnected));
        message->setRefsToShow(m_lost);
        m_doc->postError(std::move(message));
    }

    ADocument* m_doc;
    FamilyInstance* m_fitting;
    ConnectorManager& m_connectors;
    std::vector<Connector*> m_run, m_branches;
    kvo::Set<ElementId> m_lost;
};

}  // namespace

Err FamilyConnectorControl::flipFitting(ADocument* doc) {
    if (!doc)
        return Err_InvalidInput;
    const EarlierCalls::Whole call(doc);
    auto* fitting = doc->getElementAs<FamilyInstance>(m_idFamInst);
    // Also protects FittingTurn, which dereferences the manager without a test of its own.
    if (!fitting || !asKindOf<FamilyInstanceConnectorManager>(fitting->getConnectorManagerForWrite()))
        return Err_Failure;
    FittingTurn turn(doc, fitting, m_first, m_second);
    // Without two usable run connectors nothing has been touched yet, so the command doesn't apply
    // rather than having failed.
    return turn.hasRun() ? turn.exec(m_flipAxis, m_rotationCentre) : Err_NotApplicable;
}

// ---- Adding or removing a branch -----------------------------------------------------------------------------------

namespace {

// 0 if several elements share a connector; such a fitting can't be converted.
int countConnected(const FamilyInstance& fitting) {
    const ConnectorManager* manager = fitting.getConnectorManager();
    int count = 0;
    // A fitting without a manager runs through an empty array and yields 0, like one without
    // neighbours.
    for (const Connector* connector :
         manager ? manager->getConnectors(ConnectorType::MaskPhysical) : Arr<Connector*>()) {
        Arr<ElementId> connected;
        manager->getConnectedObjects(connector->connectorId(), &connected, ConnectorType::MaskPhysical);
        // 0 is below every minimum that the commands ask for, so changeKind refuses the fitting.
        if (connected.size() > 1)
            return 0;
        // Adds 0 or 1 at this point. An elbow with both ends joined gives 2, enough for a tee; a
        // tee with one open end also gives 2, too few for a cross.
        count += connected.size();
    }
    return count;
}

// Only chooses the wording after a failure: either no such fitting is loaded at all, or one is
// loaded but the routing didn't yield it.
bool isAnyFittingInProject(const ADocument* doc, ElementId category, PartType::Enum part) {
    Arr<ElementId> types;
    getAllFamSymsOfType(doc, &types, category, false);
    for (const ElementId id : types)
        if (const auto* type = doc->getElementAs<FamilySymbol>(id); type && type->partType() == part)
            return true;
    return false;
}

// Common frame of the four conversions: check the neighbours, run the change, then regenerate or
// post an error. The change is called only after null and the minimum have been checked, so the
// lambdas may use the fitting freely.
template <class Change>
Err changeKind(ADocument* doc, FamilyInstance* fitting, int leastConnected, PartType::Enum wanted, const char* label,
               const Change& change) {
    const EarlierCalls::Whole call(doc);
    if (!doc || !fitting || countConnected(*fitting) < leastConnected)
        return Err_Failure;
    // Read before the change, because the change replaces the fitting and the pointer may not be
    // usable for the message afterwards.
    const ElementId category = fitting->getCategoryId(), id = fitting->getId();
    if (change() == Err_Success) {
        // Only a successful change is regenerated; the label names the command that asked for it.
        doc->regenerate(RegenerateOptions(label));
        return Err_Success;
    }
    Owner<FailureMessage> message(new FailureMessage(isAnyFittingInProject(doc, category, wanted)
                                                         ? AutoRouteFailures::NoFittingInRoutingError
                                                         : AutoRouteFailures::NoFittingLoadedInProjectError));
    message->setRefsToShow(id);
    doc->postError(std::move(message));
    return Err_Failure;
}

}  // namespace

// Both ends of the elbow must be connected. m_nIndex tells the routing at which connector the
// command was given.
Err FamilyConnectorControl::upgradeElbowToTee(ADocument* doc, FamilyInstance* fitting) {
    return changeKind(doc, fitting, 2, PartType::Tee, "FamilyConnectorControl::upgradeElbowToTee",
                      [&] { return DLLAccess_Ductory::getInstance().upgradeFitting(doc, fitting->getId(), m_nIndex); });
}
// All three connectors of the tee must be connected, so a tee with an open end can't become a
// cross.
Err FamilyConnectorControl::upgradeTeeToCross(ADocument* doc, FamilyInstance* fitting) {
    return changeKind(doc, fitting, 3, PartType::Cross, "FamilyConnectorControl::upgradeTeeToCross",
                      [&] { return DLLAccess_Ductory::getInstance().upgradeFitting(doc, fitting->getId(), m_nIndex); });
}
// Two neighbours are enough here, because the conversion removes a connector instead of adding
// one. No position is passed, so the choice of the branch to drop is left to downgradeFitting.
Err FamilyConnectorControl::downgradeCrossToTee(ADocument* doc, FamilyInstance* fitting) {
    return changeKind(doc, fitting, 2, PartType::Tee, "FamilyConnectorControl::downgradeCrossToTee",
                      [&] { return DLLAccess_Ductory::getInstance().downgradeFitting(doc, fitting); });
}
// The two neighbours required are as many as an elbow can hold.
Err FamilyConnectorControl::downgradeTeeToElbow(ADocument* doc, FamilyInstance* fitting) {
    return changeKind(doc, fitting, 2, PartType::Elbow, "FamilyConnectorControl::downgradeTeeToElbow",
                      [&] { return DLLAccess_Ductory::getInstance().downgradeFitting(doc, fitting); });
}
