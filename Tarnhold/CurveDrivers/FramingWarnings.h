// What framing reports as long as it lasts, the ways out of its failures, and what it does after its steps.
#pragma once

#include "Ostrel/XYZ.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "TovelDB/Transactions/PostedWarning.h"

class Element;

// An end of the member had to leave its sketch plane.
class DetachFromSketchPlaneWarning : public PostedWarning {
    A_CLASS(DetachFromSketchPlaneWarning)
public:
    DetachFromSketchPlaneWarning(ElementId member, ElementId sketchPlane) : m_instId(member), m_spId(sketchPlane) {}

    int getWarningType() const override { return PostedWarningType::DetachFromSketchPlane; }
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents) const override;
    int internalCompare(const PostedWarning* other) const override;
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess& doc, bool forReview) const override;
    PostedWarning* internalCopy() const override;

private:
    DetachFromSketchPlaneWarning() = default;
    ElementId m_instId;
    ElementId m_spId;
};

// Takes the member off its sketch plane, and moves an end if it names one.
class DetachFromSketchPlaneCB : public AfterExecutionCallback {
public:
    DetachFromSketchPlaneCB(ElementId member, int end, const XYZ& point)
        : m_instId(member), m_end(end), m_point(point) {}
    Err operator()(ADocument* doc) const override;
    bool replaces(const AfterExecutionCallback& earlier) const override;

private:
    ElementId m_instId;
    int m_end;
    XYZ m_point;
};

// A level beam has followed another one up or down. Its other end may still do the same; if not, a warning says so.
class TellIfTilted : public AfterExecutionCallback {
public:
    // Before the end is moved to the point. Others than level beams are none of its business.
    static void postIfNeeded(const Element& member, int end, const XYZ& point);
    explicit TellIfTilted(ElementId beam) : m_beamId(beam) {}
    Err operator()(ADocument* doc) const override;
    bool replaces(const AfterExecutionCallback& earlier) const override;

private:
    ElementId m_beamId;
};

// The member rests on a wall that bears nothing.
class StructWallJoinWarning : public PostedWarning {
    A_CLASS(StructWallJoinWarning)
public:
    StructWallJoinWarning(ElementId member, ElementId wall, int usage)
        : m_instId(member), m_wallId(wall), m_wallStructuralUsage(usage) {}

    int getWarningType() const override { return PostedWarningType::StructWallJoin; }
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents) const override;
    int internalCompare(const PostedWarning* other) const override;
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess& doc, bool forReview) const override;
    PostedWarning* internalCopy() const override;

    ElementId getMemberId() const { return m_instId; }

private:
    StructWallJoinWarning() = default;
    ElementId m_instId;
    ElementId m_wallId;
    int m_wallStructuralUsage = 0;
};

// The wall-join warnings of one member.
class StructWallJoinWarningPredicate : public PostedWarningPredicate {
public:
    explicit StructWallJoinWarningPredicate(ElementId member) : m_instId(member) {}
    bool operator()(const PostedWarning* warning) const override;

private:
    ElementId m_instId;
};

class MakeWallBearing : public FailureResolution {
    A_CLASS(MakeWallBearing)
public:
    explicit MakeWallBearing(ElementId wall);
    Err execute(const ControlledDocAccess& doc) override;

private:
    kvo::Set<ElementId> m_wallIds;
};

// The end is cut off at the outside of its neighbour again, and no longer at a chosen face.
class RemoveEndReference : public FailureResolution {
    A_CLASS(RemoveEndReference)
public:
    RemoveEndReference(ElementId member, int end);
    Err execute(const ControlledDocAccess& doc) override;

private:
    ElementId m_instId;
    int m_end;
};
