// How joined elements stay joined. When a connector has moved, its atom (ConnectorPosition, owner, index) changes; all
// whatever is joined to that connector notices, and brings in a step on its own atom (ConnectorLink, itself, index)
// that lets it follow.
#pragma once

#include "TovelDB/Connectors/Connector.h"
#include "TovelDB/Connectors/ConnectorManagerModifier.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Transactions/FailureDefinition.h"

// The connector stands elsewhere, or may.
class HylRsConnectorCoordSystemChangedStep : public DoNothingStep {
public:
    HylRsConnectorCoordSystemChangedStep(const ConnectorId& connector, const Arr<Atom>& parents);
};

// Brings an element to a connector that it is joined to. What elements do to get there is up to their kind.
class HylRsConnectorKeepConnectedStep : public RegenStep {
public:
    HylRsConnectorKeepConnectedStep(const ConnectorId& from, const ConnectorId& to);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;  // the parents only

protected:
    // From: the connector that has moved. To: that of the step's own element. Null when they have gone or are not
    // joined.
    Connector* fromConnector(const ADocument* doc) const;
    Connector* connector(const ADocument* doc) const;
    const ConnectorId& fromConnectorId() const { return m_from; }
    bool isExternalChange() const { return m_from.m_elementId != getElementId(); }
    // Both have been connected in this very change. They meet without taking along what stands by itself.
    bool isJoining() const;
    // Whether the own element is not to be pulled: what is pinned or belongs to a group, and what stands by itself when
    // a pipe is connected to it. Then the other side comes; where it can't, they are disconnected.
    bool letsOtherCome(const Connector& own, const Connector& from);
    // Whether they have looked for each other in vain, as in a ring that does not close. Then they are disconnected.
    bool givesUp(const Connector& own, const Connector& from) const;
    void disconnect(const Connector& own, const Connector& from) const;  // as neither reaches the other
    // The end of a pipe and its neighbour, which may both have moved since they last lay together.
    bool canMeetHalfway(const Connector& own, const Connector& from) const;
    static void noteMeeting(const Connector& own, const Connector& from);  // they lie together now
    // For who has followed another one. Boilers and the like are not meant to hang on ducts, pipes or trays, and where
    // two are connected directly nobody may have thought of the other.
    static void tellIfTakenAlong(const Element& element, const Element& other, const XYZ& way);

private:
    ConnectorId m_from;
};

// On a floor, or in a wall or a ceiling. Fittings, and what sits in a run, go along with it.
bool standsByItself(const Element& element);
// What stands by itself, and outlets: they go along with their run, but moving one does not mean the others.
bool endsRun(const Element& element);
// Pinned, or a member of a group to which the other one does not belong.
bool isHeldAgainst(const Element& element, const Element& other);

// What a step has done to keep elements joined. Reported also when the step runs again and has nothing left to do.
Owner<FailureMessage> makeJoiningMessage(const FailureDefinitionId& id, const kvo::Set<ElementId>& shown);

class MEPConnectionBehaviorModifier : public ConnectorManagerModifier {
    A_CLASS(MEPConnectionBehaviorModifier)
public:
    // New and the caller's.
    virtual HylRsConnectorKeepConnectedStep* getConnectorKeepConnectedStep(const ConnectorId& from,
                                                                           const ConnectorId& to) const = 0;

protected:
    bool propagateStep_(const Element* owner, const Atom& atom, RegenStepRepository* repository, bool secondPass,
                        int mode) const override;
    void addPullers_(kvo::Set<ElementId>* ids) const override;
};
