// The steps that keep columns along their lines in order: the planes at their ends, their levels, and the beams and
// columns that they follow. End 0 is the base, 1 the top.
#pragma once

#include "Ostrel/XYZ.h"
#include "TovelDB/Regeneration/RegenStep.h"

class Element;
class FamilyInstance;

// Reports a line that is too long, or does not run upwards.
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

// The end follows the member that it is joined to.
class StructColumnEndPointStep : public RegenStep {
public:
    StructColumnEndPointStep(ElementId column, int end, ElementId driving, bool canBeRemoved);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;

private:
    int m_end;
    ElementId m_drivingId;
};

// The end goes with its level.
class StructColumnMaintainLevelOffsetStep : public RegenStep {
public:
    StructColumnMaintainLevelOffsetStep(ElementId column, int end);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;

private:
    int m_end;
};

// The offset from the level follows an end that has moved.
class StructColumnTrackLevelOffsetStep : public RegenStep {
public:
    StructColumnTrackLevelOffsetStep(ElementId column, int end);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;

private:
    int m_end;
};

// How far the end must move to stay on the member that drives it. The place along a beam is the one that the attachment
// of the end says, or the end of the beam that is joined. Err_BeyondBeam: that place lies beyond the beam.
Err computeColumnEndMove(const FamilyInstance* column, int end, const Element* driving, XYZ* move, bool useAttachment);
Err keepColumnEndAttached(FamilyInstance* column, int end, const Element* driving, bool* didNothing = nullptr);
// Whether the end lies where its join says: at an end of the other member's line, or between them.
bool isEndAtJoinPosition(const Element* element, int end, ElementId otherId, int otherEnd);

// A column gets levels, or loses them, with a type that stands otherwise.
void updateColumnLevelRefsOnHostTypeChange(FamilyInstance* column, int oldHostType, int newHostType);
