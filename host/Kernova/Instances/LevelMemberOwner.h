// The base of member owners that are horizontal and belong to a storey, such as beam systems and handrails. They and
// their members move up and down with the level.
#pragma once

#include "Kernova/Instances/MemberOwner.h"

class Trf;

class LevelMemberOwner : public MemberOwner {
    A_CLASS(LevelMemberOwner)
public:
    double getBase() const;    // its height in the model
    double getOffset() const;  // above `getGround`; the parameter INSTANCE_ELEVATION_PARAM
    void setOffset(double offset);
    Err setLevelId(ElementId levelId);  // doesn't move the element

    // Refuses transforms that would tilt it. If `atoms` is given, only lists the affected atoms.
    Err transformOwner(const Trf& trf, Arr<Atom>* atoms);

    virtual ElementId getCarrierId() const { return ElementId(); }  // moves this element with it

    // MemberOwner
    void getPlaceParents(Arr<Atom>* parents) const override;

    // Element
    bool supportAssocLevelId() const override { return true; }
    Err move(const double* vector, Arr<Atom>* atoms) override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;

protected:
    LevelMemberOwner() = default;
    explicit LevelMemberOwner(ADocument* doc);
    virtual Err transformPlan(const Trf& trf) = 0;  // transforms the stored plan geometry
    virtual double getGround() const;               // the height of its level, or of the element on which it is placed
};
