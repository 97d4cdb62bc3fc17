// Warnings posted by framing, the resolutions of its failures, and callbacks that run after its steps.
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

// Detaches the member from its sketch plane, and moves an end if one is given.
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

// Runs after a horizontal beam has followed another one vertically at one end. Warns if its other end hasn't followed
// as well.
class WarnIfTilted : public AfterExecutionCallback {
public:
    // Call this before the end is moved to the point. Ignores everything except horizontal beams.
    static void postIfNeeded(const Element& member, int end, const XYZ& point);
    explicit WarnIfTilted(ElementId beam) : m_beamId(beam) {}
    Err operator()(ADocument* doc) const override;
    bool replaces(const AfterExecutionCallback& earlier) const override;

private:
    ElementId m_beamId;
};

// The member rests on a non-bearing wall.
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

// Finds the wall-join warnings of one member.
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

// Removes the chosen end face, so that the end is cut at the outside of its neighbour again.
class RemoveEndReference : public FailureResolution {
    A_CLASS(RemoveEndReference)
public:
    RemoveEndReference(ElementId member, int end);
    Err execute(const ControlledDocAccess& doc) override;

private:
    ElementId m_instId;
    int m_end;
};
