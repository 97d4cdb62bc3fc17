// Steps that update slanted columns: their end planes, their levels, and the beams and columns that they follow. End 0
// is the base, end 1 the top.
#pragma once

#include "Ostrel/XYZ.h"
#include "TovelDB/Regeneration/RegenStep.h"

class Element;
class FamilyInstance;

// Reports a line that is too long or doesn't run upwards.
class StructColumnCurveValidityStep : public RegenStep {
public:
    explicit StructColumnCurveValidityStep(ElementId column);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

class StructColumnEndPlaneStep : public RegenStep {
public:
    StructColumnEndPlaneStep(ElementId column, int end);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;

private:
    void addParents(const ControlledDocAccess& doc, const FamilyInstance& column, Arr<Atom>* parents) const;
    int m_end;
};

// Moves the end with the member that it is joined to.
class StructColumnEndPointStep : public RegenStep {
public:
    StructColumnEndPointStep(ElementId column, int end, ElementId driving, bool canBeRemoved);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;

private:
    int m_end;
    ElementId m_drivingId;
};

// Moves the end with its level.
class StructColumnMaintainLevelOffsetStep : public RegenStep {
public:
    StructColumnMaintainLevelOffsetStep(ElementId column, int end);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;

private:
    int m_end;
};

// Updates the offset from the level when the end has moved.
class StructColumnTrackLevelOffsetStep : public RegenStep {
public:
    StructColumnTrackLevelOffsetStep(ElementId column, int end);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;

private:
    int m_end;
};

// How far the end must move to stay on the member that drives it. The position along a beam is given by the attachment
// of the end, or is the joined end of the beam. Err_BeyondBeam if it is beyond the beam.
Err computeColumnEndMove(const FamilyInstance* column, int end, const Element* driving, XYZ* move, bool useAttachment);
Err keepColumnEndAttached(FamilyInstance* column, int end, const Element* driving, bool* didNothing = nullptr);
// Whether the end is where its join requires: at an end of the other member's line, or along it.
bool isEndAtJoinPosition(const Element* element, int end, ElementId otherId, int otherEnd);

// Adds or removes the column's levels when its new type has a different kind of host.
void updateColumnLevelRefsOnHostTypeChange(FamilyInstance* column, int oldHostType, int newHostType);
