/*
 * Joins connectors of two elements and takes the joins apart again, and answers questions about
 * domain, position and parameters by asking the modifiers in list order. A connection is an entry
 * on both sides: addRef and removeRef change both, while nameRef and forgetRef write one side,
 * touch its owner and notify its modifiers. Entries hold ids rather than pointers, so the other
 * end is looked up through the document and may turn out to be gone.
 */
#include "TovelDB/Connectors/Connector.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/Presence.h"

#include <algorithm>

A_RECORD_DEF(ConnectorId)
A_FIELDS(ConnectorId, 1, A_F(m_elementId), A_F(m_index), A_F(m_type))
A_CLASS_DEF(ConnectorModifier, AObject, A_ABSTRACT)
A_FIELDS(ConnectorModifier, 1, A_F(m_connector))
A_CLASS_DEF(ConnectorPositionModifier, ConnectorModifier, A_ABSTRACT)
A_FIELDS(ConnectorPositionModifier, 1)
A_CLASS_DEF(Connector, AObject, A_CREATE)
A_FIELDS(Connector, 1, A_F(m_owner), A_F(m_type), A_F(m_index), A_F(m_modifiers), A_F(m_refs))

// ---- Modifiers -------------------------------------------------------------------------------------------------

ConnectorModifier::~ConnectorModifier() = default;

Element* ConnectorModifier::getElement_() const { return m_connector ? m_connector->ownerPtr() : nullptr; }
Owner<ParameterValue> ConnectorModifier::getParameterValue_(const ElementId&) const { return nullptr; }

XYZ ConnectorPositionModifier::getOrigin_() const {
    const Owner<Trf> frame = getCoordinateSystem_();
    return frame ? frame->getOrigin() : XYZ();
}

// ---- The connector ---------------------------------------------------------------------------------------------

Connector::~Connector() = default;
// The loops over the modifiers dereference each entry without a check.
void Connector::fieldsReplaced_() { m_modifiers.removeNulls(); }

ConnectorId Connector::connectorId() const {
    return m_owner ? ConnectorId(m_owner->getId(), m_index, m_type) : ConnectorId();
}

ADocument* Connector::getDocument() const { return m_owner ? m_owner->getDocument() : nullptr; }

ConnectorDomainType::Enum Connector::getDomainType() const {
    for (const ConnectorModifier* modifier : m_modifiers)
        if (modifier->specifiesDomain())
            return modifier->getDomain();
    return ConnectorDomainType::Undefined;
}

// The first position modifier that claims to specify the frame decides. If it then yields none,
// the call fails and later modifiers aren't tried. The output changes only on success.
Err Connector::getCoordinateSystem(Trf* frame) const {
    for (const ConnectorModifier* modifier : m_modifiers) {
        const auto* position = asKindOf<ConnectorPositionModifier>(modifier);
        if (!position || !position->specifiesCoordinateSystem_())
            continue;
        const Owner<Trf> found = position->getCoordinateSystem_();
        if (!found)
            return Err_Failure;
        *frame = *found;
        return Err_Success;
    }
    return Err_Failure;
}

Err Connector::getOrigin(XYZ* origin) const {
    Trf frame;
    const Err err = getCoordinateSystem(&frame);
    if (err == Err_Success)
        *origin = frame.getOrigin();
    return err;
}

Err Connector::setOrigin(const XYZ& origin) {
    auto* position = findConnectorModifier<ConnectorPositionModifier>(this);
    if (!position)
        return Err_Failure;
    position->setOrigin_(origin);
    return Err_Success;
}

// An error other than Err_NotFound also ends the search and is passed on inside the value.
Owner<ParameterValue> Connector::getParameterValue(ElementId param) const {
    for (const ConnectorModifier* modifier : m_modifiers)
        if (Owner<ParameterValue> value = modifier->getParameterValue(param);
            getErrFromParameterValue(value) != Err_NotFound)
            return value;
    return nullptr;
}

void Connector::addModifier_(Owner<ConnectorModifier>& modifier) {
    if (!modifier)
        return;
    modifier->m_connector = this;
    m_modifiers.append(std::move(modifier));
}

void Connector::removeModifier(const ConnectorModifier* modifier) {
    // Runs backwards, so that a removal doesn't shift entries still to be visited.
    for (int i = m_modifiers.size() - 1; i >= 0; --i)
        if (m_modifiers[i] == modifier)
            m_modifiers.removeAt(i);
}

// ---- References ------------------------------------------------------------------------------------------------

void Connector::nameRef(const ConnectorId& other) {
    // Writes this side only and doesn't look for duplicates; that is up to the caller.
    m_owner->preTouch();
    m_refs.append(other);
    m_owner->markAtomTouched(AtomType::ConnectorReferences);
    for (ConnectorModifier* modifier : m_modifiers)
        modifier->onReferenceAdded_(other);
}

// `other` must not refer to an entry of m_refs, because it is still read while the list is
// compacted and afterwards for the modifiers. If nothing matches, the owner isn't touched.
void Connector::forgetRef(const ConnectorId& other) {
    const auto isNamed = [&other](const ConnectorId& ref) { return ref.names(other); };
    if (std::none_of(m_refs.begin(), m_refs.end(), isNamed))
        return;
    m_owner->preTouch();
    m_refs.erase(std::remove_if(m_refs.begin(), m_refs.end(), isNamed), m_refs.end());
    m_owner->markAtomTouched(AtomType::ConnectorReferences);
    for (ConnectorModifier* modifier : m_modifiers)
        modifier->onReferenceRemoved_(other.m_elementId);
}

// Disconnects elements that are demolished before the new one is built, since it replaces them.
void Connector::makeRoomFor(const Element& joining) {
    // Works on a copy, since removeRef shortens the list.
    const Arr<ConnectorId> refs = m_refs;
    for (const ConnectorId& ref : refs)
        if (const Element* former = getDocument()->getElement(ref.m_elementId);
            former && (ref.m_type & ConnectorType::MaskPhysical) &&
            getPresence(*former, joining.getCreatedPhaseId()) == Presence::Demolished)
            removeRef(ref);
}

static Connector* findConnector(const ADocument* doc, const ConnectorId& id) {
    const Element* element = doc ? doc->getElement(id.m_elementId) : nullptr;
    const ConnectorManager* manager = element ? element->getConnectorManager() : nullptr;
    return manager ? manager->getConnectorFromConnectorId(id) : nullptr;
}

bool Connector::outlastsEarlierCalls() const {
    ADocument* doc = getDocument();
    // Taken before settling, because this object may be deleted by then and only its address can
    // still be compared.
    const ConnectorId id = connectorId();
    return !EarlierCalls::settle(doc) || findConnector(doc, id) == this;
}

Err Connector::addRef(Connector* other) {
    if (!other || !m_owner || !other->m_owner || other->m_owner == m_owner)
        return Err_InvalidInput;
    // Earlier calls may have changed the types of both elements. The connectors that the caller means may then be gone.
    ADocument* doc = getDocument();
    const ConnectorId ids[] = {connectorId(), other->connectorId()};
    if (EarlierCalls::settle(doc) && (findConnector(doc, ids[0]) != this || findConnector(doc, ids[1]) != other))
        return Err_NotFound;
    const EarlierCalls::Whole call;
    // An undefined domain goes with any other: Undefined and Hvac may join, Hvac and Piping may
    // not.
    const ConnectorDomainType::Enum here = getDomainType(), there = other->getDomainType();
    if (here != there && here != ConnectorDomainType::Undefined && there != ConnectorDomainType::Undefined)
        return Err_InvalidInput;
    // Physical joins only: End with End gives 1 | 1 = 1, without the Logical bit, while End with
    // Logical gives 5. Each side may offer another connector as the seat. The call then starts
    // over with the seats and goes on once both sides return the connectors they were asked about.
    if (!((m_type | other->m_type) & ConnectorType::Logical)) {
        Connector* otherSeat = other->findSeatFor(*this);
        Connector* ownSeat = findSeatFor(*other);
        if (!otherSeat || !ownSeat)
            return Err_Failure;
        if (otherSeat != other || ownSeat != this)
            return ownSeat->addRef(otherSeat);
    }
    const ConnectorId id = other->connectorId();
    // Checked before makeRoomFor, so that a repeated call disconnects nothing.
    if (std::any_of(m_refs.begin(), m_refs.end(), [&](const ConnectorId& ref) { return ref.names(id); }))
        return Err_AlreadyPresent;
    if (!((m_type | other->m_type) & ConnectorType::Logical)) {
        makeRoomFor(*other->m_owner);
        other->makeRoomFor(*m_owner);
    }
    nameRef(id);
    other->nameRef(connectorId());
    if ((m_type | other->m_type) & ConnectorType::Logical)
        return Err_Success;
    // nameRef has marked only the references; a physical join also marks the position of the other
    // connector.
    other->m_owner->markAtomTouched(AtomType::ConnectorPosition, other->m_index);
    return Err_Success;
}

// Without a manager the connector is its own seat. A null seat makes addRef fail.
Connector* Connector::findSeatFor(const Connector& joining) {
    ConnectorManager* manager = m_owner->getConnectorManagerForWrite();
    return manager ? manager->getSeatFor(joining, this) : this;
}

// Uses MaskAll instead of the stored type, so that a connector is found by element and index even
// if its type differs from the entry.
Connector* Connector::findOther(const ConnectorId& ref) const {
    return findConnector(getDocument(), {ref.m_elementId, ref.m_index, ConnectorType::MaskAll});
}

void Connector::removeRef(const ConnectorId& other) {
    const ConnectorId named = other;  // copied, because `other` may refer to an entry of the list that changes
    forgetRef(named);
    if (Connector* there = findOther(named))
        there->forgetRef(connectorId());
}

// The mask applies to the type of the other end, not to this connector. With MaskPhysical, refs of
// type 1, 2 and 16 go and those of type 4 stay.
void Connector::removeAllRefs(int types) {
    const Arr<ConnectorId> refs = m_refs;
    for (const ConnectorId& ref : refs)
        if (ref.m_type & types)
            removeRef(ref);
}
