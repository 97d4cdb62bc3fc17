/*
 * Keeps connected elements together during regeneration. When the position of a connector changes,
 * propagateStep_ on a connected element adds a step that leads from the changed connector to its
 * own. The step looks up both connectors by ID, and its methods settle how they come together
 * again: ends exchange partners or meet halfway, the other side is asked to come, or the
 * connection is removed with a warning. Marks in the document's temporary regeneration data limit
 * how often this is tried, so that two elements don't keep pushing each other about.
 */
#include "Ductory/ConnectorSteps.h"

#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/MEPCurve.h"
#include "Ductory/MEPCurveParts.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/IsOneOf.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/HostObj.h"

#include <algorithm>
#include <cmath>
#include <vector>

A_CLASS_DEF(MEPConnectionBehaviorModifier, ConnectorManagerModifier, A_ABSTRACT)
A_FIELDS(MEPConnectionBehaviorModifier, 1)

HylRsConnectorCoordSystemChangedStep::HylRsConnectorCoordSystemChangedStep(const ConnectorId& connector,
                                                                           const Arr<Atom>& parents)
    : DoNothingStep(AtomType::ConnectorPosition, connector.m_elementId, connector.m_index) {
    // The step itself does no work. It stands for the position of the connector, so that whatever
    // depends on that position waits for these parents.
    setParents(parents);
}

// ---- Moving with connected elements ----------------------------------------------------------------------------

HylRsConnectorKeepConnectedStep::HylRsConnectorKeepConnectedStep(const ConnectorId& from, const ConnectorId& to)
    : RegenStep(AtomType::ConnectorLink, to.m_elementId, to.m_index), m_from(from) {}

Err HylRsConnectorKeepConnectedStep::executeOrGetParents(const ControlledDocAccess&, Arr<Atom>* parents) {
    // When asked for parents, it names the position it follows, so that the step runs after the
    // other connector has its new place. Without `parents` there is nothing to do at this level,
    // and it succeeds.
    if (parents)
        parents->append(Atom(AtomType::ConnectorPosition, m_from.m_elementId, m_from.m_index));
    return Err_Success;
}

// Null if the element is gone or has no connector manager. The atom of a step holds an index but
// no connector type, hence MaskAll.
static Connector* findConnector(const ADocument* doc, ElementId elementId, int index) {
    const Element* element = doc->getElement(elementId);
    const ConnectorManager* manager = element ? element->getConnectorManager() : nullptr;
    return manager ? manager->getConnectorFromConnectorId({elementId, index, ConnectorType::MaskAll}) : nullptr;
}

Connector* HylRsConnectorKeepConnectedStep::fromConnector(const ADocument* doc) const {
    return findConnector(doc, m_from.m_elementId, m_from.m_index);
}

Connector* HylRsConnectorKeepConnectedStep::connector(const ADocument* doc) const {
    // The connection may have been removed or exchanged since the step was added. Checking the
    // references again gives null in that case, and the element isn't pulled towards a former
    // neighbour.
    Connector* own = findConnector(doc, getElementId(), getAtom().getOtherData());
    const auto isFrom = [this](const ConnectorId& ref) { return ref.names(m_from); };
    return own && std::any_of(own->getAllRefs().begin(), own->getAllRefs().end(), isFrom) ? own : nullptr;
}

// ---- Independent and locked elements ----------------------------------------------------------------------------

// Whether it is hosted by a wall, floor, ceiling or roof.
static bool hasHost(const Element& element) {
    const auto* inserted = asKindOf<InsertableInst>(&element);
    return inserted && element.getDocument()->getElementAs<HostObj>(inserted->getHostId2Cut());
}

// Curves never are. Fittings, accessories, terminals and sprinklers are if they have a host: a
// sprinkler in a ceiling is freestanding, the same sprinkler hanging from a pipe is not. Elements
// of other categories, such as equipment, are in either case.
bool isFreestanding(const Element& element) {
    return !asKindOf<MEPCurve>(&element) &&
           (!isOneOf(element.getCategoryId(),
                     {OST_DuctFitting, OST_PipeFitting, OST_CableTrayFitting, OST_ConduitFitting, OST_DuctAccessory,
                      OST_PipeAccessory, OST_DuctTerminal, OST_Sprinklers}) ||
            hasHost(element));
}

// Terminals and sprinklers are named again because isFreestanding leaves them out when they have
// no host.
bool endsRun(const Element& element) {
    return isFreestanding(element) || isOneOf(element.getCategoryId(), {OST_DuctTerminal, OST_Sprinklers});
}

// Not symmetric: a locked element is fixed relative to everything, but its neighbour needn't be.
// Membership of a group counts only towards elements outside the outermost group, so two members
// of one group, even in different nested groups, can still move relative to each other.
bool isFixedRelativeTo(const Element& element, const Element& other) {
    return element.isLockedByElement() ||
           (isHeldByGroup(element) && getOutermostGroupId(element) != getOutermostGroupId(other));
}

bool faceEachOther(const Connector& a, const Connector& b) {
    constexpr double kStraight = 0.9999;  // within one degree
    Trf first, second;
    // Connectors face each other if their Z axes are opposite: at 0.5 degrees off, the product is
    // about -0.99996 and passes; at 1 degree it is -0.99985 and fails. If either has no coordinate
    // system, the answer is true, so such connectors are never taken for turned ones.
    return a.getCoordinateSystem(&first) || b.getCoordinateSystem(&second) ||
           vecDot(first.getZ(), second.getZ()) < -kStraight;
}

static constexpr FailureDefinitionId kLifted{"C7E1503A-96D8-4B2F-8A47-0F3B6E95D18C"};
static constexpr FailureDefinitionId kMovedSideways{"4D8E1B67-F2A9-4C53-8B0D-95E73A6C21F4"};
static constexpr FailureDefinitionId kMovedWithConnection{"90D4B6E1-5A27-4C38-B1F6-3E8D07A95C24"};
static constexpr FailureDefinitionId kHeld{"2E95B7D4-60AC-4F13-9B58-D7014CA3E86F"};
static constexpr FailureDefinitionId kOutOfReach{"A7D2640F-5C1B-4E98-8F30-62B9E4D7C51A"};
static constexpr FailureDefinitionId kBothHeld{"B3D60F82-17E9-4C5A-A2F4-8E59C07B416D"};
// The first three report that an element was moved by its connection; the other three go with the
// removal of a connection.
static const RegisterFailureDefinition kDefinitions[] = {
    defineFailure(kLifted, FailureSeverity::Warning, {"Failure_LiftedByCurve", 60755}),
    defineFailure(kMovedSideways, FailureSeverity::Warning, {"Failure_TakenAside", 60762}),
    defineFailure(kMovedWithConnection, FailureSeverity::Warning, {"Failure_TakenAlong", 60758}),
    defineFailure(kHeld, FailureSeverity::Warning, {"Failure_LetGoOfHeld", 60756}),
    defineFailure(kOutOfReach, FailureSeverity::Warning, {"Failure_OutOfReach", 60760}),
    defineFailure(kBothHeld, FailureSeverity::Warning, {"Failure_NeitherCanCome", 60757})};

Owner<FailureMessage> makeJoiningMessage(const FailureDefinitionId& id, const kvo::Set<ElementId>& shown) {
    Owner<FailureMessage> message(new FailureMessage(id));
    message->setRefsToShow(shown);
    message->setShouldIgnoreAtoms(true);
    return message;
}

void HylRsConnectorKeepConnectedStep::disconnect(const Connector& own, const Connector& from) const {
    // The message has to tell two cases apart: kBothHeld while the connection is being made,
    // kOutOfReach for one that existed before. Once the reference is gone, connector() returns
    // null for this step.
    own.getDocument()->postFailure(
        makeJoiningMessage(isJoining() ? kBothHeld : kOutOfReach, {own.ownerId(), from.ownerId()}));
    const_cast<Connector&>(own).removeRef(from.connectorId());
}

namespace {

// Attempts to bring two connectors together in the current regeneration.
struct Attempts : RegenTempDataEntry {
    Attempts() : RegenTempDataEntry(true) {}
    int number = 0;
};

// Whether neither element can adapt. A pipe can change its length even if the element at its other end can't move.
bool areStiff(const Connector& own, const Connector& from) {
    // A connector of type Curve makes the pair stiff even if an MEPCurve owns it, since a change
    // of length helps only at an end.
    const auto isSeat = [](const Connector& each) { return each.connectorType() == ConnectorType::Curve; };
    return isSeat(own) || isSeat(from) || !(asKindOf<MEPCurve>(own.ownerPtr()) || asKindOf<MEPCurve>(from.ownerPtr()));
}

// Looks for a second connection between the same two elements that already fits within 0.001. If
// two stiff units are joined at two places, spaced 2.0 on one and 2.1 on the other, closing one
// gap opens the other by 0.1, and moving them would never finish.
bool meetAtOtherConnector(const Connector& own, const Connector& from) {
    for (const Connector* each : own.ownerPtr()->getConnectorManager()->getConnectors(ConnectorType::MaskPhysical))
        for (const ConnectorId& ref : each->getAllRefs()) {
            const Connector* other = each != &own && ref.m_elementId == from.ownerId()
                                         ? findConnector(own.getDocument(), ref.m_elementId, ref.m_index)
                                         : nullptr;
            XYZ here, there;
            if (other && !each->getOrigin(&here) && !other->getOrigin(&there) && vecAlmostEqual(here, there, 0.001))
                return true;
        }
    return false;
}

}  // namespace

bool HylRsConnectorKeepConnectedStep::disconnectIfStuck(const Connector& own, const Connector& from) const {
    constexpr int kMostAttempts = 4;  // two attempts are enough if they can be connected
    ADocument* doc = own.getDocument();
    // The count belongs to this connector of the receiving element, so its other connectors have
    // attempts of their own.
    const Atom key(AtomType::ConnectorReferences, own.ownerId(), own.connectorId().m_index);
    if (!doc->getRegenTempDataEntry(key))
        doc->setRegenTempDataEntry(key, new Attempts);
    const bool holdEachOther = own.getDomainType() != ConnectorDomainType::Electrical && areStiff(own, from) &&
                               meetAtOtherConnector(own, from);
    // Calls 1 to 4 return false and let the caller try; the fifth disconnects. Elements that hold
    // each other are disconnected at once, without using up an attempt. After true, the connection
    // no longer exists and must not be worked on.
    if (!holdEachOther && ++static_cast<Attempts*>(doc->getRegenTempDataEntry(key))->number <= kMostAttempts)
        return false;
    disconnect(own, from);
    return true;
}

static bool areInLine(const Connector& a, const Connector& b) {
    Trf first;
    XYZ second;
    // The length of the cross product is the distance of the second origin from the axis of the
    // first. With the axis along Z through the origin, (0.0005, 0, 10) is in line and (0.01, 0,
    // 10) is not. The direction of the second connector isn't considered.
    return !a.getCoordinateSystem(&first) && !b.getOrigin(&second) &&
           vecLength(vecCross(second - first.getOrigin(), first.getZ())) < 0.001;
}

// The end that has taken the place of this one, which faces away from its neighbour. Null if there is none. Both may
// belong to different elements of a straight run that were turned together.
static const Connector* findExchangedEnd(const Connector& end) {
    const Connector* joined = getJoined(&end);
    if (!joined || end.getDomainType() == ConnectorDomainType::Electrical || faceEachOther(end, *joined))
        return nullptr;
    // Remembers the elements already reached, so that a closed loop of connections ends the
    // search.
    kvo::Set<ElementId> known{end.ownerId()};
    std::vector<const Element*> turned{end.ownerPtr()};
    // Counts by index because elements are appended to `turned` during the loop, which would
    // invalidate iterators.
    for (size_t i = 0; i < turned.size(); ++i)
        for (const Connector* other : turned[i]->getConnectorManager()->getConnectors(ConnectorType::End)) {
            const Connector* theirs = other->getDomainType() == end.getDomainType() ? getJoined(other) : nullptr;
            if (!theirs)
                continue;
            if (!faceEachOther(*other, *theirs)) {
                // An exchange must make both connections fit. Take a fitting reversed between
                // pipes A and B: its end joined to A now faces B, and the one joined to B faces A,
                // so they swap. Comparing the owners also keeps `end` from being found as its own
                // counterpart. Beyond the first element, the two neighbours must be in line as
                // well, or ends of unrelated branches could be swapped.
                if (theirs->ownerId() != joined->ownerId() && faceEachOther(end, *theirs) &&
                    faceEachOther(*other, *joined) && (i == 0 || areInLine(*joined, *theirs)))
                    return other;
            } else if (!isFreestanding(*theirs->ownerPtr()) && known.insert(theirs->ownerId()).second) {
                // A connection that still fits leads on to the next element of the run; the search
                // doesn't pass through freestanding ones.
                turned.push_back(theirs->ownerPtr());
            }
        }
    return nullptr;
}

bool HylRsConnectorKeepConnectedStep::exchangeIfTurned(const Connector& own, const Connector& from) {
    ADocument* doc = own.getDocument();
    for (const Connector* end : {&own, &from}) {
        const Atom key(AtomType::ConnectorSet, end->ownerId(), end->connectorId().m_index);
        if (!DLLAccess_Ductory::getInstance().choosesTypes(end->ownerPtr()) || doc->getRegenTempDataEntry(key))
            continue;
        // Both partners are fetched before the references are removed, because they can't be found
        // through them afterwards.
        const Connector *other = findExchangedEnd(*end), *joined = getJoined(end), *theirs = getJoined(other);
        if (!other)
            continue;
        doc->setRegenTempDataEntry(key, new RegenTempDataEntry(true));  // if they still don't fit, they stay
        // The old references go first, so that no end has two partners in between. The result is
        // `end` with `theirs` and `other` with `joined`; the caller's pair is then out of date.
        const_cast<Connector*>(end)->removeRef(joined->connectorId());
        const_cast<Connector*>(other)->removeRef(theirs->connectorId());
        const_cast<Connector*>(joined)->addRef(const_cast<Connector*>(other));
        const_cast<Connector*>(theirs)->addRef(const_cast<Connector*>(end));
        return true;
    }
    return false;
}

// Sharing the gap needs an MEPCurve on at least one side to take up the difference, and two
// elements that are both free to move. While a connection is being made it is refused, and one
// side comes to the other.
bool HylRsConnectorKeepConnectedStep::canMeetHalfway(const Connector& own, const Connector& from) const {
    const Element &element = *own.ownerPtr(), &other = *from.ownerPtr();
    return own.connectorType() == ConnectorType::End && from.connectorType() == ConnectorType::End &&
           own.getDomainType() != ConnectorDomainType::Electrical &&
           (asKindOf<MEPCurve>(&element) || asKindOf<MEPCurve>(&other)) && !isJoining() &&
           !isFixedRelativeTo(element, other) && !isFixedRelativeTo(other, element);
}

void HylRsConnectorKeepConnectedStep::noteMeeting(const Connector& own, const Connector& from) {
    for (const Connector* connector : {&own, &from})
        if (auto* curve = asKindOf<MEPCurve>(connector->ownerPtr());
            curve && connector->connectorType() == ConnectorType::End)
            curve->noteMeeting(connector->connectorId().m_index);
}

bool HylRsConnectorKeepConnectedStep::isJoining() const {
    // A connection counts as being made if the references of both elements are regenerating. A
    // plain move touches positions, and a change to the references of one element alone isn't
    // enough.
    return getRegeneratingAtoms().count(Atom(AtomType::ConnectorReferences, m_from.m_elementId)) &&
           getRegeneratingAtoms().count(Atom(AtomType::ConnectorReferences, getElementId()));
}

// Whether the element's group will get the changes that are being made to the other element's group, or follow it in a
// row.
static bool isToBeUpdatedLike(const Element& other, const Element& element) {
    const ADocument& doc = *element.getDocument();
    const ElementId first = getOutermostGroupId(other), next = getOutermostGroupId(element);
    kvo::Set<ElementId> row{first};
    // Adds the copies to `row` in place. The group itself is in there too, hence the test that the
    // two differ.
    DLLAccess_Replico::getInstance().addCopiesOf(&doc, &row);
    if (next != first && row.count(next))
        return true;
    const Element *group = doc.getElement(element.getGroupId()), *open = doc.getElement(other.getGroupId());
    // Compares the immediate groups here, not the outermost ones. An element without a group gives
    // false.
    return group && open && group->getTypeId() == open->getTypeId() && open->getGroupHelper()->isBeingModified();
}

// False means that the element of `own` may move. True means that it must stay and the matter is
// settled: the other side was asked to come, the connection was removed, or it was left for the
// group update to restore.
bool HylRsConnectorKeepConnectedStep::mustMoveOtherSide(const Connector& own, const Connector& from) {
    Element &element = *own.ownerPtr(), &other = *from.ownerPtr();
    const bool isHeld = isFixedRelativeTo(element, other);
    ADocument* doc = element.getDocument();
    // Loading and upgrading don't count as making a connection, so freestanding elements aren't
    // favoured then.
    const bool isNew = !doc->isLoading() && !doc->isBeforeDocUpgrade() && isJoining();
    if (!isHeld && !(isNew && isFreestanding(element) && !isFreestanding(other)))
        return false;
    const Atom ownPlace(AtomType::ConnectorPosition, element.getId(), own.connectorId().m_index);
    const bool canOtherMove = !isFixedRelativeTo(other, element) && !(isNew && isFreestanding(other)) &&
                              !doc->getRegenTempDataEntry(ownPlace);  // it was already asked to move
    // An existing connection calls the other side only if the held element's own position is
    // changing. If a pipe is dragged away from a locked unit, the unit hasn't moved, so the pipe
    // isn't called back and the connection is removed below.
    if (canOtherMove && (isNew || getRegeneratingAtoms().count(ownPlace))) {
        // The mark allows one request per regeneration; otherwise the two sides could pass it back
        // and forth. Touching the position without changing it makes propagateStep_ add a step for
        // the neighbour, which then comes here.
        doc->setRegenTempDataEntry(ownPlace, new RegenTempDataEntry(true));
        element.markAtomTouched(ownPlace.getType(), ownPlace.getOtherData());
    } else if (isNew) {
        // isNew implies isJoining(), so this posts kBothHeld.
        disconnect(own, from);
    } else if (!isToBeUpdatedLike(other, element)) {
        doc->postFailure(makeJoiningMessage(kHeld, {element.getId(), other.getId()}));
        const_cast<Connector&>(own).removeRef(from.connectorId());
    }
    return true;
}

// Posts at most one warning, and none for elements that simply go along with a run. Between two
// freestanding elements the direction doesn't matter. Otherwise `way` decides: (0.5, 0, 0) is
// sideways, while (0.5, 0, 0.2) counts as lifted, which is reported if the element has a level or
// a host to be lifted from.
void HylRsConnectorKeepConnectedStep::warnIfMovedByConnection(const Element& element, const Element& other,
                                                              const XYZ& way) {
    if (!isFreestanding(element))
        return;
    ADocument* doc = element.getDocument();
    if (isFreestanding(other))
        doc->postFailure(makeJoiningMessage(kMovedWithConnection, {element.getId(), other.getId()}));
    else if (std::abs(way.z) < 0.001)
        doc->postFailure(makeJoiningMessage(kMovedSideways, {element.getId()}));
    else if (element.getAssocLevelId().isValid() || hasHost(element))
        doc->postFailure(makeJoiningMessage(kLifted, {element.getId()}));
}

bool MEPConnectionBehaviorModifier::propagateStep_(const Element* owner, const Atom& atom,
                                                   RegenStepRepository* repository, bool secondPass, int) const {
    // Changes to the owner's own connectors are left to the modifiers of its neighbours; the owner
    // would otherwise be told to follow itself.
    if (secondPass || atom.getType() != AtomType::ConnectorPosition || atom.getElementId() == owner->getId())
        return false;
    bool added = false;
    for (const Connector* connector : getConnectorManager_()->getConnectors(ConnectorType::MaskPhysical))
        for (const ConnectorId& ref : connector->getAllRefs())
            if (ref.m_elementId == atom.getElementId() && ref.m_index == atom.getOtherData())
                added = repository->addStep(getConnectorKeepConnectedStep(ref, connector->connectorId()),
                                            owner->getDocument()) == Err_Success ||
                        added;
    return added;
}
