// A floor of joists: a rectangle on a level, filled with parallel beams of one type. They are joined to girders and
// walls like other beams.
#pragma once

#include "Kernova/Instances/LevelMemberOwner.h"

class BeamSystem : public LevelMemberOwner {
    A_CLASS(BeamSystem)
public:
    // The rectangle is given by two corners. The first joist starts at `from`; heights are ignored. Null unless there
    // is a level, and the joists have a valid length and direction.
    static BeamSystem* create(ADocument* doc, ElementId typeId, ElementId levelId, const XYZ& from, const XYZ& to,
                              const XYZ& direction, double spacing);

    // If a change is refused, nothing has changed.
    // Joists that follow their walls do so in closed groups, too.
    Err setCorners(const XYZ& from, const XYZ& to, bool isFollowing = false);
    Err setDirection(const XYZ& direction);  // direction of the joists, with the same corners
    // A point in plan at one end of the joists: `across` is 0 at the first joist, and 1 on the far side.
    XYZ getEdge(int end, double across) const { return m_from + end * m_along + across * m_across; }
    double getSpacing() const { return m_spacing; }
    Err setSpacing(double spacing);
    ElementId getBeamTypeId() const { return m_beamTypeId; }
    Err setBeamTypeId(ElementId typeId);  // updates its locked joists

    // MemberOwner
    Arr<int> getPlaceNumbers() const override;
    bool getPlace(int number, MemberPlace* place) const override;
    int getMemberAtomType() const override;

    // Element
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    Instance* makeMember(const MemberPlace& place) override;
    int getOwnAtomType() const override;
    Err transformPlan(const Trf& trf) override;

private:
    BeamSystem() = default;
    explicit BeamSystem(ADocument* doc);
    Err setLayout(const XYZ& from, const XYZ& along, const XYZ& across, double spacing, bool isFollowing);

    // In plan
    XYZ m_from;    // start of the first joist
    XYZ m_along;   // from one end of a joist to the other
    XYZ m_across;  // from the first joist to the far side
    double m_spacing = 1.0;
    ElementId m_beamTypeId;
};
