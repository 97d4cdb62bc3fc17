// The steps that position framing. For one member they run in this order: reference level and sketch plane, ends,
// curve, location curve, insertion curve, set-backs, type, transform. The steps that connect its ends to other elements
// are in FramingEnds/FramingEndSteps.h.
#pragma once

#include "TovelDB/Regeneration/RegenStep.h"

class Element;
class EndInfo;
class FamilyInstance;
class XYZ;

// The level closest to a height, for a member without one; invalid if the project has no levels.
ElementId findRefLevel(const FamilyInstance& member, double height);

// Whether the end of another member of its kind is at a different point than this end. A member joined along its line
// also counts.
bool isSeparatedFromJoint(const FamilyInstance& member, int end, const Arr<EndInfo>& joined);

// Forwards changes of its parents, but never runs on its own account. Ambiguous steps give way to others.
Owner<RegenStep> makeOrderStep(const Atom& atom, const Arr<Atom>& parents, bool isAmbiguous = false);

// Assigns a reference level to framing that has lost its own.
class RefLevelStep : public RegenStep {
public:
    explicit RefLevelStep(ElementId member);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
};

// Keeps a line-based member on its sketch plane.
class StructSketchPlaneStep : public RegenStep {
public:
    explicit StructSketchPlaneStep(ElementId member);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
};

// Moves a beam without a sketch plane vertically with its reference level.
class RefLevelHeightStep : public RegenStep {
public:
    explicit RefLevelHeightStep(ElementId member);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
};

// Updates the offsets of the old justifications from the type.
class StructInsertionPointStep : public RegenStep {
public:
    explicit StructInsertionPointStep(ElementId member);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Keeps the free end of a brace at its height above the level that it was drawn at.
class UpdateStructEndPositionForFreeEnd : public RegenStep {
public:
    UpdateStructEndPositionForFreeEnd(ElementId member, int end);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;

private:
    int m_end;
};

// Moves an end of a member onto the element that drives it, which is a wall or another member. Without a driving
// element, it asks the user what to do with an end whose neighbours have separated.
class StructCurveEndPointStep : public RegenStep {
public:
    // A `drivingEnd` of 2 or 3 is a point along the other's curve. `isOwnMove`: this member was moved, not the
    // driving one.
    StructCurveEndPointStep(ElementId member, int end, ElementId driving, int drivingEnd, bool isOwnMove,
                            bool canBeRemoved);
    void addParent(const Atom& parent) { m_parents.append(parent); }

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }

private:
    bool hasDrivingMoved(const ADocument* doc) const;
    bool isAmbiguousJoin() const { return !m_drivingId.isValid() && m_drivingEnd == -1 && m_isOwnMove; }
    Err offerToUnjoin(ADocument* doc, const FamilyInstance& member);
    Err followWall(FamilyInstance* member, const Element& wall);
    Err followMember(ADocument* doc, FamilyInstance* member, const FamilyInstance& driving);
    bool findPoint(const FamilyInstance& member, const FamilyInstance& driving, const XYZ& normal, XYZ* point) const;
    Err moveEnd(ADocument* doc, FamilyInstance* member, const XYZ& point);
    Err report(ADocument* doc) const;

    int m_end;
    ElementId m_drivingId;
    int m_drivingEnd;
    bool m_isOwnMove;
    Arr<Atom> m_parents;
};
