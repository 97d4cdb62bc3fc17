// The steps that place framing. For one member they run in this order: reference level and sketch plane, ends, curve,
// location curve, insertion curve, set-backs, type, transform. The steps that tie its ends to others are in
// FramingEnds/FramingEndSteps.h.
#pragma once

#include "TovelDB/Regeneration/RegenStep.h"

class Element;
class EndInfo;
class FamilyInstance;
class XYZ;

// The level nearest to a height, for a member without one; invalid: the project has none.
ElementId findRefLevel(const FamilyInstance& member, double height);

// Whether the end of another member of its kind lies elsewhere than this end. One along which others end counts as
// elsewhere.
bool hasGoneApart(const FamilyInstance& member, int end, const Arr<EndInfo>& joined);

// Passes on the changes of its parents, and is itself no reason to run. An ambiguous one gives way to others.
Owner<RegenStep> makeOrderStep(const Atom& atom, const Arr<Atom>& parents, bool isAmbiguous = false);

// Gives framing a reference level that has lost its own.
class RefLevelStep : public RegenStep {
public:
    explicit RefLevelStep(ElementId member);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
};

// Keeps what lies along a curve on its sketch plane.
class StructSketchPlaneStep : public RegenStep {
public:
    explicit StructSketchPlaneStep(ElementId member);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
};

// A beam without a sketch plane moves up and down with its reference level.
class RefLevelHeightStep : public RegenStep {
public:
    explicit RefLevelHeightStep(ElementId member);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
};

// How far the old justifications shift the member follows its type.
class StructInsertionPointStep : public RegenStep {
public:
    explicit StructInsertionPointStep(ElementId member);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// A free end of a brace keeps its height above the level that it was drawn at.
class UpdateStructEndPositionForFreeEnd : public RegenStep {
public:
    UpdateStructEndPositionForFreeEnd(ElementId member, int end);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;

private:
    int m_end;
};

// Moves an end of a member onto the element that drives it: a wall or another member. Without one it asks the user
// about an end whose neighbours have gone apart.
class StructCurveEndPointStep : public RegenStep {
public:
    // Driving end 2 or 3: somewhere along the other's curve. With `movedByItself` the member was moved, not the other.
    StructCurveEndPointStep(ElementId member, int end, ElementId driving, int drivingEnd, bool movedByItself,
                            bool canBeRemoved);
    void addParent(const Atom& parent) { m_parents.append(parent); }
    void setDrivingMoved() { m_hasDrivingMoved = true; }  // also when the member was

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }

private:
    bool isAmbiguousJoin() const { return !m_drivingId.isValid() && m_drivingEnd == -1 && m_movedByItself; }
    Err askAboutJoin(ADocument* doc, const FamilyInstance& member);
    Err followWall(FamilyInstance* member, const Element& wall);
    Err followMember(ADocument* doc, FamilyInstance* member, const FamilyInstance& driving);
    bool findPoint(const FamilyInstance& member, const FamilyInstance& driving, const XYZ& normal, XYZ* point) const;
    Err moveEnd(ADocument* doc, FamilyInstance* member, const XYZ& point);
    Err report(ADocument* doc) const;

    int m_end;
    ElementId m_drivingId;
    int m_drivingEnd;
    bool m_movedByItself;
    bool m_hasDrivingMoved = false;
    Arr<Atom> m_parents;
};
