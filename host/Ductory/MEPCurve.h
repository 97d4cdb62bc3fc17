// A straight duct, pipe, tray or wire. It has a connector at each end, and one along it for each thing that sits on it.
//
// What it is joined to may pull it. At an end it keeps its direction: along it, its length changes; across it, it moves
// as a whole, once in a regeneration. When the piece at its other end has moved by itself, and when it is pulled across
// again, as in closed loops, it joins both points. So it does, and turns, when one end is pulled past the other: what
// hangs there is not pushed away. Nor does it take along what stands by itself when something else that does pulls it,
// or when it is connected: then it lies askew. Where both ends meet it lets go, and so does what sits along it where it
// can't be reached any more without taking others along. A wire has no direction to keep.
//
// Whatever has stayed where an end and its neighbour last lay together does not pull: it may be regenerated for any
// reason. When both have moved, each does so along the curve, aside or upwards.
//
// It belongs to the storey through which it runs, and a riser to the one in which it begins.
#pragma once

#include "Ductory/MEPConnectorCalculation.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

#include <optional>
#include <utility>

class Trf;

class MEPCurve : public Element {
    A_CLASS(MEPCurve)
public:
    MEPCurve(ADocument* doc, ConnectorDomainType::Enum domain, const XYZ& start, const XYZ& end);
    ~MEPCurve() override;

    ConnectorDomainType::Enum getDomain() const { return m_domain; }
    const XYZ& getEnd(int end) const { return m_ends[end]; }
    XYZ getDirection() const;
    double getLength() const;
    void setEnds(XYZ start, XYZ end);
    // The foot of a point, or the end that is nearest to it. The flag says that the foot lies beyond that end.
    XYZ getNearestPoint(const XYZ& point, bool* isBeyond = nullptr) const;

    ConnectorProfileType::Enum getProfile() const { return m_profile; }
    double getSize(int index) const { return m_size[index]; }  // the radius, twice; or width and height
    void setProfile(ConnectorProfileType::Enum profile, double first, double second);
    void setSize(double first, double second);
    void offerSize(int end) const;  // to what is joined there: with each other size, and when it is joined

    // ---- What flows through it, as its system has found. At each connector it can be another amount
    ElementId getSystemId() const { return m_systemId; }  // -1: none reaches it
    const ConnectorFlow& getFlow(int connector) const;
    const ConnectorFlow& getLargestFlow() const;
    void setFlow(int connector, ElementId system, const ConnectorFlow& flow);
    double getActualFlow(const ConnectorFlow& flow) const;  // also of those that have fixture units instead

    Connector* getEndConnector(int end) const;
    Connector* getFreeSeat();  // a connector along the curve, for one thing to sit on

    // A joined connector has moved to a point, or has been joined there.
    void pull(const Connector& own, const XYZ& to, bool isJoining);
    void shrinkBack();  // where it became longer for what sits on it, which has come back
    // Where an end and what is joined to it come together, of which either may have moved, or both.
    enum class Leads { Curve, Other };  // who counts where both have moved the same way
    XYZ findMeeting(int end, const XYZ& other, Leads leads) const;
    void noteMeeting(int end);                                                 // both lie together now
    bool asksOther(int end) { return !std::exchange(m_hasAsked[end], true); }  // to come: once, until they meet
    void onRegenerationBegins() { m_hasMovedAcross = false; }
    void onRegenerationEnds();
    void transform(const Trf& trf);
    void riseWithLevel(double way);  // what is joined to an end and belongs to another storey holds that

    // Element. Its values are those of schedules: its length, its diameter or width and height, and its flow
    ElementId getCategoryId() const override;  // one of CurveIds.h
    Err listParams(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const override;
    const ConnectorManager* getConnectorManager() const override;
    ConnectorManager* getConnectorManagerForWrite() override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    RegenHelper* getRegenHelper() override;
    const RegenHelper* getRegenHelper() const override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    GRep* generateGRep(const DBView* view, bool* visible) override;  // cut where the view cuts it

protected:
    MEPCurve() = default;

private:
    bool takeEnds(const XYZ& start, const XYZ& end);
    void stretch(const double (&lengths)[2], const XYZ& across = XYZ());
    void pullEnd(int end, const XYZ& to, bool isJoining);
    bool isTornAt(int end) const;
    bool isHeldAt(int end) const;
    void letGo(int end);
    void tellIfTurned();
    Arr<ElementId> getFlowParams() const;

    ConnectorDomainType::Enum m_domain = ConnectorDomainType::Undefined;
    XYZ m_ends[2];
    double m_stretch[2] = {0.0, 0.0};  // how much longer it became at each end for what sits on it
    ConnectorProfileType::Enum m_profile = ConnectorProfileType::Round;
    double m_size[2] = {0.0, 0.0};
    Owner<ConnectorManager> m_oConnectors;
    ElementId m_systemId;
    kvo::Map<int, ConnectorFlow> m_flows;  // by connector
    bool m_hasMovedAcross = false;         // in this regeneration
    bool m_sparesOthers = false;           // in this regeneration it lies askew for them, and so does what sits on it
    std::optional<XYZ> m_turnedFrom;
    // Of each end, until the regeneration is over.
    std::optional<XYZ> m_lastMeeting[2];  // none: it has not moved
    bool m_hasAsked[2] = {false, false};
};
