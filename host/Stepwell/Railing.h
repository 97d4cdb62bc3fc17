// A handrail along a line. Its type says which supports hold it, and how far apart they stand.
#pragma once

#include "Kernova/Instances/LevelMemberOwner.h"
#include "Ostrel/Trf.h"

class BaseRailingSym;
class HostObj;

class Railing : public LevelMemberOwner {
    A_CLASS(Railing)
public:
    // On a level, or on something that belongs to one: floors, roofs and walls take it along. The heights of the ends
    // don't count; null when the line is too short.
    static Railing* create(ADocument* doc, const BaseRailingSym* type, ElementId hostId, const XYZ& start,
                           const XYZ& end);

    Err setEnds(const XYZ& start, const XYZ& end);    // the last support is up to a spacing away from the end
    ElementId getHostId() const { return m_hostId; }  // what it stands on

    ElementId getCarrierId() const override;
    void leaveCarrier();  // from now on only its level takes it along

    // MemberOwner
    Arr<int> getPlaceNumbers() const override;
    bool getPlace(int number, MemberPlace* place) const override;
    void getPlaceParents(Arr<Atom>* parents) const override;
    int getMemberAtomType() const override;

    // Element
    Err finishOrGetParents(Arr<Atom>* parents) override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    Instance* makeMember(const MemberPlace& place) override;
    void bindMember(Element* member, ElementId ownerId) const override;
    int getOwnAtomType() const override;
    Err transformPlan(const Trf& trf) override;
    double getGround() const override;
    Err changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) override;

private:
    Railing() = default;
    explicit Railing(ADocument* doc);
    const BaseRailingSym* getType() const;
    const HostObj* getCarrier() const;  // null on a level
    Trf getWayOfCarrier() const;        // in plan, since the ends were noted
    XYZ getStart() const { return getWayOfCarrier().mapPoint(m_start); }
    XYZ getEnd() const { return getWayOfCarrier().mapPoint(m_end); }
    void noteCarrier();
    bool isMirrored() const;
    double getHeight() const;  // that of its supports: the rail lies on them

    XYZ m_start, m_end;  // in plan
    ElementId m_hostId;
    bool m_isCarried = false;   // not in old files: there it stands on the level of what is below it
    Trf m_carrierFrame;         // when the ends were noted
    double m_aboveLevel = 0.0;  // the ground, as last seen
    bool m_isMirrored = false;  // when the ends were noted: then supports beside the line are on its other side
};
