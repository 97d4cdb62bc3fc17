// The steps that tie the ends of framing to what they meet. Those that place a member are in
// CurveDrivers/FramingSteps.h.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "TovelDB/Regeneration/RegenStep.h"

// How far the solid stays back from an end of its curve. The type of the member follows it.
class StructSetBackStep : public RegenStep {
public:
    StructSetBackStep(ElementId member, int end);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override { return false; }

private:
    int getEnd() const;
};

// An end goes where what it is attached to goes.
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

// The end of the leading beam at a column goes with the columns that moved.
class KeepPrimaryBeamEndsAttachedStep : public RegenStep {
public:
    KeepPrimaryBeamEndsAttachedStep(ElementId member, int end, const Arr<ElementId>& columns);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    bool stealGrepImmediately() const override { return true; }

private:
    Arr<ElementId> m_columns;
};

// When the neighbour at whose face an end is cut off gets another type, that must still have the face.
class CheckStructBeamEndReferenceStep : public RegenStep {
public:
    CheckStructBeamEndReferenceStep(ElementId member, int end);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};

// The record of how an end is attached follows what it is attached to.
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

// Framing rests on bearing walls only: the user is asked, and unanswered it lets go.
class CheckStructWallJoinStep : public RegenStep {
public:
    explicit CheckStructWallJoinStep(ElementId member);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
};
