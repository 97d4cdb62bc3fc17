// The regeneration steps that connect the ends of framing to their supports and neighbours. The steps that place
// members are in CurveDrivers/FramingSteps.h.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "TovelDB/Regeneration/RegenStep.h"

// Computes how far the solid is set back from an end of its curve. The member's type depends on it.
class StructSetBackStep : public RegenStep {
public:
    StructSetBackStep(ElementId member, int end);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }

private:
    int getEnd() const;
};

// Moves an end with the element that it is attached to.
class KeepStructEndsAttachedStep : public RegenStep {
public:
    KeepStructEndsAttachedStep(ElementId member, int end, bool canBeRemoved);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    Owner<FailureMessage> getFailureMessageForCircularChain(const ControlledConstDocAccess& doc,
                                                            const kvo::Set<ElementId>& ids, bool error) const override;
    bool isFaultyStepForPostError() const override { return true; }
    bool stealGrepImmediately() const override { return true; }
};

// Moves the end of the leading beam at a column with the columns that have moved.
class KeepPrimaryBeamEndsAttachedStep : public RegenStep {
public:
    KeepPrimaryBeamEndsAttachedStep(ElementId member, int end, const Arr<ElementId>& columns);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    bool stealGrepImmediately() const override { return true; }

private:
    Arr<ElementId> m_columns;
};

// Checks that the neighbour still has the face that cuts off an end, after its type was changed.
class CheckStructBeamEndReferenceStep : public RegenStep {
public:
    CheckStructBeamEndReferenceStep(ElementId member, int end);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// Updates the record of how an end is attached.
class UpdateStructEndAttachmentType : public RegenStep {
public:
    UpdateStructEndAttachmentType(ElementId member, int end);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;

private:
    int m_end;
};

class CheckStructEndsAttachedStep : public RegenStep {
public:
    explicit CheckStructEndsAttachedStep(ElementId member);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    bool isFaultyStepForPostError() const override { return true; }
};

// Framing rests only on bearing walls. If a wall stops being one, the user is asked; without an answer the end is
// unjoined.
class CheckStructWallJoinStep : public RegenStep {
public:
    explicit CheckStructWallJoinStep(ElementId member);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
