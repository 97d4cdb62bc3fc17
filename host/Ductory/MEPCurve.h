// A straight duct, pipe, tray or wire. It has a connector at each end, and one along it for each element connected to
// its side.
//
// Connected elements can move it. If an end is pulled, the curve normally keeps its direction: movements along it
// change its length, others move the whole curve, but only once per regeneration. It changes its direction and simply
// connects both points in these cases: the element at its other end has moved independently; it is pulled sideways a
// second time, as in a closed loop; one end is pulled past the other, which must not push away the elements there; or
// an independent element pulls it or was just connected to it, and another independent element would have to move. If
// both ends would coincide, it is disconnected. So are elements on its side that can't be reached without moving
// others. A wire has no direction to keep.
//
// An element that is still where it last met the curve doesn't pull it, as it may have been regenerated for any reason.
// If both have moved, each one determines a different direction: along the curve, sideways or vertically.
//
// It belongs to the storey that it is in; a riser belongs to the one where it starts.
#pragma once

#include "Ductory/MEPConnectorCalculation.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

#include <array>
#include <optional>
#include <utility>

class RegisterPendingState;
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
    void takeEnds(const XYZ& start, const XYZ& end);  // to follow others; also possible in closed groups
    // The projection of a point onto the curve, or the closest end if the projection is beyond it; `isBeyond` is set in
    // that case.
    XYZ getNearestPoint(const XYZ& point, bool* isBeyond = nullptr) const;

    ConnectorProfileType::Enum getProfile() const { return m_profile; }
    double getSize(int index) const { return m_size[index]; }  // twice the radius, or width and height
    void setProfile(ConnectorProfileType::Enum profile, double first, double second);
    void takeProfileOf(const MEPCurve& other);  // also in closed groups; connected pipes keep their size
    void setSize(double first, double second);
    void offerSize(int end) const;  // to the connected element, whenever the size changes and when they are connected

    // ---- Flow as computed by its system; it can be different at each connector
    ElementId getSystemId() const { return m_systemId; }  // -1 if it isn't reached by any system
    const ConnectorFlow& getFlow(int connector) const;
    const ConnectorFlow& getLargestFlow() const;
    void setFlow(int connector, ElementId system, const ConnectorFlow& flow);
    double getActualFlow(const ConnectorFlow& flow) const;  // includes consumers with fixture units

    Connector* getEndConnector(int end) const;
    Connector* getFreeSeat();  // a connector along the curve for one element on its side

    // A connected element has moved to this point, or was just connected there.
    void pull(const Connector& own, const XYZ& to, bool isJoining);
    void shrinkBack();  // removes an extension for an element on its side that has moved back
    // Extends a free end for an element that is about to join its side beyond it.
    bool canExtendTo(const XYZ& point) const;
    void extendTo(const XYZ& point);
    // The point where an end and the element connected to it come together. Either or both may have moved.
    enum class Leads { Curve, Other };  // who takes precedence if both have moved in the same direction
    XYZ findMeeting(int end, const XYZ& other, Leads leads) const;
    void noteMeeting(int end);  // both coincide now
    bool requestMeeting(int end) {
        return !std::exchange(m_hasRequestedMeeting[end], true);
    }  // asks it to move, once until they meet
    void onRegenerationBegins() { m_hasMovedAcross = false; }
    void onRegenerationEnds();
    // Whether it runs at an angle to an element at its end since this transaction, because it couldn't move others.
    bool isLeftAskew() const;
    void warnIfAskew();
    void transform(const Trf& trf);
    void riseWithLevel(double way);  // connected elements of other storeys hold their end

    // Element. The parameters are those for schedules: length, diameter or width and height, and flow
    ElementId getCategoryId() const override;  // one of those in CurveIds.h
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
    GRep* generateGRep(const DBView* view, bool* visible) override;  // cut by the view if necessary

protected:
    MEPCurve() = default;

private:
    void stretch(const double (&lengths)[2], const XYZ& across = XYZ());
    void pullEnd(int end, const XYZ& to, bool isJoining);
    bool isTornAt(int end) const;
    bool isHeldAt(int end) const;
    double getHeightOfJoined(int end) const;
    void disconnectEnd(int end);
    void warnIfTurned();
    Arr<ElementId> getFlowParams() const;

    ConnectorDomainType::Enum m_domain = ConnectorDomainType::Undefined;
    XYZ m_ends[2];
    double m_stretch[2] = {0.0, 0.0};  // extension at each end for elements on its side
    ConnectorProfileType::Enum m_profile = ConnectorProfileType::Round;
    double m_size[2] = {0.0, 0.0};
    Owner<ConnectorManager> m_oConnectors;
    ElementId m_systemId;
    kvo::Map<int, ConnectorFlow> m_flows;  // by connector
    bool m_hasMovedAcross = false;         // in the current regeneration
    bool m_sparesOthers = false;           // in this regeneration it changes direction instead of moving others
    bool m_hasSparedOthers = false;        // in the current transaction
    std::optional<XYZ> m_turnedFrom;
    // For each end, until the regeneration has finished.
    std::array<std::optional<XYZ>, 2> m_lastMeeting;  // none: it hasn't moved
    bool m_hasRequestedMeeting[2] = {false, false};
    static const RegisterPendingState s_lastMeeting, s_hasSparedOthers;
};
