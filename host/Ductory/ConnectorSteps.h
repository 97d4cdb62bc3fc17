// Keeps connected elements together. When a connector has moved, its atom (ConnectorPosition, owner, index) changes.
// Every element connected to it then adds a step with its own atom (ConnectorLink, element, index), which makes it
// follow.
#pragma once

#include "TovelDB/Connectors/Connector.h"
#include "TovelDB/Connectors/ConnectorManagerModifier.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Transactions/FailureDefinition.h"

// The connector has moved, or may have.
class HylRsConnectorCoordSystemChangedStep : public DoNothingStep {
public:
    HylRsConnectorCoordSystemChangedStep(const ConnectorId& connector, const Arr<Atom>& parents);
};

// Moves an element to a connector that it is connected to. The movement depends on the kind of element.
class HylRsConnectorKeepConnectedStep : public RegenStep {
public:
    HylRsConnectorKeepConnectedStep(const ConnectorId& from, const ConnectorId& to);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;  // only adds the parents

protected:
    // `fromConnector` is the one that has moved, `connector` that of the step's own element. Null if they don't exist
    // or are no longer connected.
    Connector* fromConnector(const ADocument* doc) const;
    Connector* connector(const ADocument* doc) const;
    const ConnectorId& fromConnectorId() const { return m_from; }
    bool isExternalChange() const { return m_from.m_elementId != getElementId(); }
    // Whether both were connected in the current transaction. Then they are brought together without moving independent
    // elements.
    bool isJoining() const;
    // Whether the other side must move instead, because the step's own element is pinned, in a group, or independent
    // and just being connected to a pipe. If the other side can't move, they are disconnected.
    bool mustMoveOtherSide(const Connector& own, const Connector& from);
    // Whether several attempts have failed, as in a loop that can't be closed. Then they are disconnected.
    bool disconnectIfStuck(const Connector& own, const Connector& from) const;
    // When a valve is rotated by 180°, mirrored or flipped, its ends exchange places, and therefore also connections.
    // Both neighbours then follow in steps of their own.
    static bool exchangeIfTurned(const Connector& own, const Connector& from);
    void disconnect(const Connector& own, const Connector& from) const;  // for connectors that can't reach each other
    // For the end of a pipe and its neighbour, if both may have moved since they last met.
    bool canMeetHalfway(const Connector& own, const Connector& from) const;
    static void noteMeeting(const Connector& own, const Connector& from);  // they coincide now
    // Call this for an element that has followed another one. Boilers and similar equipment should not be moved by
    // ducts, pipes or trays, and if two of them are connected directly, the user may not expect it. Posts a warning in
    // such cases.
    static void warnIfMovedByConnection(const Element& element, const Element& other, const XYZ& way);

private:
    ConnectorId m_from;
};

// Whether the element is on a floor, or in a wall or ceiling. Fittings and accessories follow their run instead.
bool isFreestanding(const Element& element);
// Independent elements and outlets: they follow their run, but moving one of them doesn't move the others.
bool endsRun(const Element& element);
// Whether it is pinned, or in a group that doesn't contain the other element.
bool isFixedRelativeTo(const Element& element, const Element& other);

// True for connectors without a direction.
bool faceEachOther(const Connector& a, const Connector& b);

// Describes what was done to keep elements connected. Still reported if the step runs again without changes.
Owner<FailureMessage> makeJoiningMessage(const FailureDefinitionId& id, const kvo::Set<ElementId>& shown);

class MEPConnectionBehaviorModifier : public ConnectorManagerModifier {
    A_CLASS(MEPConnectionBehaviorModifier)
public:
    // The caller owns the new step.
    virtual HylRsConnectorKeepConnectedStep* getConnectorKeepConnectedStep(const ConnectorId& from,
                                                                           const ConnectorId& to) const = 0;

protected:
    bool propagateStep_(const Element* owner, const Atom& atom, RegenStepRepository* repository, bool secondPass,
                        int mode) const override;
};
