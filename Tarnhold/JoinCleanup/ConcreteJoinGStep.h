// Cleans up one end of a concrete member: where it meets others it runs into them, up to their far side or to a common
// face. The order of the joint says which one goes through. Its records keep the order in which the ends were joined.
#pragma once

#include "JoinCleanup/CleanedEndGStep.h"

class CDJoinInfo;
class ControlledConstDocAccess;
class Face;
class Geometry;

class ConcreteJoinGStep : public CleanedEndGStep<ConcreteJoinGStep, EndInfo> {
    A_CLASS(ConcreteJoinGStep)
public:
    // By the angles at which the members meet in plan.
    enum class BeamJoinType : int {
        None = -1,   // not known, or nobody to meet
        Square = 0,  // each ends at the far side of the other
        Mitre = 1,   // almost straight on: they share a slanting face
        Sharp = 2,   // the corner is sharper than a right angle: a prism fills what both leave open
        Open = 3,    // all lie in less than half a turn: nobody goes through
    };
    // What others keep beside the step, for both of its sides.
    enum class NeighborType : int { None = 0 };

    ConcreteJoinGStep(Element* element, int end);

    static const ConcreteJoinGStep* getConcreteJoinGStep(const Element* element, int end) {
        return findAtEnd(element, end);
    }
    static ConcreteJoinGStep* getConcreteJoinGStepForWrite(Element* element, int end);
    static bool addConcreteJoinGStep(Element* element, int end);  // false when there is one
    // Whether a step knows the element, or the end rests on it or is joined to it; for -1 whether there is a step.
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

    // Appends copies of the records that are not in the list; returns how many are in it then. With the flag those are
    // left out that are held by a column: the column itself, and what rests on the same one.
    int copyGeomJoinedFromStep(Arr<EndInfo>* infos, bool withoutColumns) const;

    // ---- The joint of an end (ConcreteJoins.cpp)
    static Err getAllElemsAtCDJoin(const Element* element, int end, CDJoinInfo* info);
    // The user has said who goes through: for all members of the joint.
    static bool getUserDefinedJoin(const ControlledDocAccess& doc, const Element* element, int end);
    static void setUserDefinedJoin(const ControlledDocAccess& doc, Element* element, int end, bool userDefined);

    // ---- Ends that meet on a column, which no curve joins (JoinsOnColumns.cpp). Err_NotApplicable: the end has no
    // column or no step. What the step has recorded of them; with the flag also all others that rest there.
    static Err getStructGeomJoined(const ADocument* doc, const Element* element, int end, Arr<EndInfo>* joined,
                                   bool addColumnChildren);
    static Err setOrReorderStructGeomJoined(const ControlledConstDocAccess& doc, Element* element, int end,
                                            const Arr<EndInfo>& order, bool* changed);

    // ---- Who meets at the end now (JoinedEndsMerge.cpp): those that are joined, and the recorded ones that still are.
    // Those that are not any more are appended to `removed`, which may be null.
    static void mergeEndInfosWithGeomJoined(const FamilyInstance* inst, const Arr<EndInfo>* current, int end,
                                            Arr<EndInfo>* merged, Arr<EndInfo>* removed, bool forParents);

    // The faces that close the member at the end, by solid (JoinControlFaces.cpp).
    Err getGeomControlFacesForWrite(FamilyInstance* inst, int end, kvo::Map<Geometry*, Arr<Face*>>& controlFaces) const;

    // GeomStep
    bool booleansHandleNonManifoldConditions() const override { return getVersion() != 0; }
    void getParents(Arr<Atom>* parents) const override;
    void getOrderOnlyParents(Arr<Atom>* parents) const override;
    Err regen(Element* element) override;

protected:
    // An end that rests on a column ends there, unless others at it lie nearer (JoinsOnColumns.cpp).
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
