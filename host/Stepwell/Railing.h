// A handrail along a line. Its type specifies the supports and their spacing.
#pragma once

#include "Kernova/Instances/LevelMemberOwner.h"
#include "Ostrel/Trf.h"

class BaseRailingSym;
class HostObj;

class Railing : public LevelMemberOwner {
    A_CLASS(Railing)
public:
    // The host is a level, or a floor, roof or wall, which the railing then follows. The heights of the ends are
    // ignored. Null if the line is too short.
    static Railing* create(ADocument* doc, const BaseRailingSym* type, ElementId hostId, const XYZ& start,
                           const XYZ& end);

    Err setEnds(const XYZ& start, const XYZ& end);    // the last support is less than a spacing from the end
    ElementId getHostId() const { return m_hostId; }  // level or host element

    ElementId getCarrierId() const override;
    void leaveCarrier();  // from now on it only follows its level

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
    Err moveEnds(const XYZ& start, const XYZ& end, bool isFollowing);
    const BaseRailingSym* getType() const;
    const HostObj* getCarrier() const;  // null if it is on a level
    Trf getTransformOfCarrier() const;  // in plan, since the ends were stored
    XYZ getStart() const { return getTransformOfCarrier().mapPoint(m_start); }
    XYZ getEnd() const { return getTransformOfCarrier().mapPoint(m_end); }
    void noteCarrier();
    bool isMirrored() const;
    double getHeight() const;  // height of its supports, which carry the rail

    XYZ m_start, m_end;  // in plan
    ElementId m_hostId;
    bool m_isCarried = false;   // missing in old files, where it is on the level of the element below
    Trf m_carrierFrame;         // when the ends were stored
    double m_aboveLevel = 0.0;  // height of the ground when last updated
    bool m_isMirrored = false;  // when the ends were stored; if it differs now, supports beside the line change sides
};
