// A floor of joists: a rectangle on a level, filled with beams of one type that lie side by side. They meet girders and
// walls like all other beams.
#pragma once

#include "Kernova/Instances/LevelMemberOwner.h"

class BeamSystem : public LevelMemberOwner {
    A_CLASS(BeamSystem)
public:
    // Between two corners, the first of which says where the first joist begins; their heights don't count. Null unless
    // there is a level, and the joists have a length and a way to lie.
    static BeamSystem* create(ADocument* doc, ElementId typeId, ElementId levelId, const XYZ& from, const XYZ& to,
                              const XYZ& direction, double spacing);

    // A refused change changes nothing.
    Err setCorners(const XYZ& from, const XYZ& to);
    Err setDirection(const XYZ& direction);  // of the joists, within the same two corners
    // In plan, at an end of its joists: 0 at the first of them, 1 on the far side.
    XYZ getEdge(int end, double across) const { return m_from + end * m_along + across * m_across; }
    double getSpacing() const { return m_spacing; }
    Err setSpacing(double spacing);
    ElementId getBeamTypeId() const { return m_beamTypeId; }
    Err setBeamTypeId(ElementId typeId);  // its held joists follow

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
    Err setLayout(const XYZ& from, const XYZ& along, const XYZ& across, double spacing);

    // In plan
    XYZ m_from;    // where the first joist begins
    XYZ m_along;   // the way of a joist
    XYZ m_across;  // from the first joist to the far side
    double m_spacing = 1.0;
    ElementId m_beamTypeId;
};
