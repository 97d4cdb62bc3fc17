// An owner of members that lies level on a storey, such as a floor of joists or a handrail. The level lifts it, and
// with it its members.
#pragma once

#include "Kernova/Instances/MemberOwner.h"

class Trf;

class LevelMemberOwner : public MemberOwner {
    A_CLASS(LevelMemberOwner)
public:
    double getBase() const;    // its height in the model
    double getOffset() const;  // above its ground; the parameter INSTANCE_ELEVATION_PARAM
    void setOffset(double offset);
    Err setLevelId(ElementId levelId);  // it stays where it is

    // What would tilt it is refused. With an atom array it only reports.
    Err transformOwner(const Trf& trf, Arr<Atom>* atoms);

    virtual ElementId getCarrierId() const { return ElementId(); }  // what takes it along when it is moved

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
    virtual Err transformPlan(const Trf& trf) = 0;  // all that it keeps is in plan
    virtual double getGround() const;               // the height of its level, or of what it stands on there
};
