// Cleans up one end of a concrete member: it extends into the members that it meets, up to their far side or to a
// shared face. The order of the joint decides which member runs through. The records keep the order in which the ends
// were joined.
#pragma once

#include "JoinCleanup/CleanedEndGStep.h"

class CDJoinInfo;
class ControlledConstDocAccess;
class Face;
class Geometry;

class ConcreteJoinGStep : public CleanedEndGStep<ConcreteJoinGStep, EndInfo> {
    A_CLASS(ConcreteJoinGStep)
public:
    // The kind of corner, from the angles between the members in plan.
    enum class BeamJoinType : int {
        None = -1,   // unknown, or there is only one member
        Square = 0,  // each member ends at the far side of the other
        Mitre = 1,   // almost straight on: they share a sloping face
        Sharp = 2,   // an acute angle: a prism fills the corner that both leave open
        Open = 3,    // all members are within half a turn: none runs through
    };
    // Data that other modules store with the step, for both of its sides.
    enum class NeighborType : int { None = 0 };

    ConcreteJoinGStep(Element* element, int end);

    static const ConcreteJoinGStep* getConcreteJoinGStep(const Element* element, int end) {
        return findAtEnd(element, end);
    }
    static ConcreteJoinGStep* getConcreteJoinGStepForWrite(Element* element, int end);
    static bool addConcreteJoinGStep(Element* element, int end);  // false if it already has one
    // Whether the element is recorded by a step, or the end is joined to it or supported by it; for -1, whether there
    // is a step at all.
    static bool hasConcreteJoinGStep(const Element* element, ElementId id);

    BeamJoinType getBeamJoinType() const { return m_joinType; }
    void setBeamJoinType(BeamJoinType type) { set(m_joinType, type); }
    ElementId getNeighborId(int index) const { return m_neighborIds[index]; }
    void setNeighborId(int index, ElementId id) { set(m_neighborIds[index], id); }
    NeighborType getNeighborType(int index) const { return m_neighborTypes[index]; }
    void setNeighborType(int index, NeighborType type) { set(m_neighborTypes[index], type); }
    bool getUserDefinedJoinLocally() const { return m_userDefined; }
    void setUserDefinedJoinLocally(bool userDefined) { set(m_userDefined, userDefined); }
    bool getJoinToColumnOnly() const { return m_columnCleanupOnly; }
    void setJoinToColumnOnly(bool only) { set(m_columnCleanupOnly, only); }

    // Appends copies of the records that aren't in the list yet, and returns the new size of the list.
    // `withoutColumns`: without the column that supports the end, and the members on the same column.
    int copyGeomJoinedFromStep(Arr<EndInfo>* infos, bool withoutColumns) const;

    // ---- The joint of an end (ConcreteJoins.cpp)
    static Err getAllElemsAtCDJoin(const Element* element, int end, CDJoinInfo* info);
    // Whether the user has decided which member runs through. Applies to all members of the joint.
    static bool getUserDefinedJoin(const ControlledDocAccess& doc, const Element* element, int end);
    static void setUserDefinedJoin(const ControlledDocAccess& doc, Element* element, int end, bool userDefined);

    // ---- Ends that meet on a column without their curves being joined (JoinsOnColumns.cpp). Err_NotApplicable if the
    // end has no column or no step. Returns the recorded ends; with `addColumnChildren` also all others on that column.
    static Err getStructGeomJoined(const ADocument* doc, const Element* element, int end, Arr<EndInfo>* joined,
                                   bool addColumnChildren);
    static Err setOrReorderStructGeomJoined(const ControlledConstDocAccess& doc, Element* element, int end,
                                            const Arr<EndInfo>& order, bool* changed);

    // ---- Elements that meet at the end now (JoinedEndsMerge.cpp): those joined to it, and recorded ones that still
    // are. Recorded ones that no longer meet it are appended to `removed`, which may be null.
    static void mergeEndInfosWithGeomJoined(const FamilyInstance* inst, const Arr<EndInfo>* current, int end,
                                            Arr<EndInfo>* merged, Arr<EndInfo>* removed, bool forParents);

    // The faces that close the member at this end, by solid (JoinControlFaces.cpp).
    Err getGeomControlFacesForWrite(FamilyInstance* inst, int end, kvo::Map<Geometry*, Arr<Face*>>& controlFaces) const;

    // GeomStep
    bool booleansHandleNonManifoldConditions() const override { return getVersion() != 0; }
    void getParents(Arr<Atom>* parents) const override;
    void getOrderOnlyParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;

protected:
    // An end supported by a column ends there, unless other members at the column are nearer (JoinsOnColumns.cpp).
    void processNonCDGeomJoinEndInfos(const ControlledDocAccess& doc, Arr<EndInfo>& joined) const;

private:
    template <class Step, class Record>
    friend class CleanedEndGStep;
    ConcreteJoinGStep();
    void addCopyTo(Element* element) const;
    template <class T>
    void set(T& member, T value);

    Arr<EndInfo> m_geomJoined;
    ElementId m_neighborIds[2];
    NeighborType m_neighborTypes[2] = {};
    int m_end = -1;
    BeamJoinType m_joinType = BeamJoinType::None;
    bool m_userDefined = false;
    bool m_columnCleanupOnly = false;
};
