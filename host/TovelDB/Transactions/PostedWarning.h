// A condition of the document that its user should know about as long as it lasts: it is saved, undone with the rest
// and reviewed later, unlike a FailureMessage, which is shown once. Two warnings are the same when their type and
// their class's internalCompare say so.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class ControlledConstDocAccess;
class DBView;
class DeletionParentsArgs;
class FailureMessage;
class GRep;
struct Atom;

struct PostedWarningType {
    enum Enum : int {
        InstanceConnectors = 9,    // In-place family: bad openings were removed; cleared when editing ends
        StructWallJoin = 12,       // Framing rests on a wall that is not bearing (StructWallJoinWarning)
        ElemsOverlap = 20,         // Elements lie on top of each other (ElemsOverlapWarning)
        BadFamilyConstraint = 28,  // A dimension is overconstrained (BadFamConstrWarning)
        SkippedStructuralJoins =
            33,                 // A join was skipped, as an element may not be edited (SkippedStructuralJoinsWarning)
        ColumnAttachment = 44,  // A column misses what it is attached to (BadColumnJoinWarning)
        DetachFromSketchPlane = 45,  // A framing end leaves its sketch plane (DetachFromSketchPlaneWarning)
        PipeFittingParameter = 57,   // A parameter of a pipe fitting reports a fault
        InappropriateType = 58,      // No type fits the instance (InappropriateFamSymWarning)
        ProfileLoops6 = 65,          // A profile of kind 6 has not exactly one loop
        ProfileLoops7 = 66,          // A profile of kind 7 has not exactly one loop
        FamilyValidation = 66,       // A check of the family found something; its class differs from that above
        ProfileLoops11 = 90,         // A profile of kind 11 or 12 has not exactly one loop
        SketchTooBig = 5000,         // A family has sketches too large for automatic dimensions
        InsertCutsNothing = 5001,    // An insert stands in a host and takes nothing out of it
        WallsOverlap = 5002,         // Two walls stand in each other
        InsertJutsOut = 5003,        // A window or a door reaches beyond its wall
        ConnectedAskew = 5004,       // Two ducts, pipes or fittings are connected, and do not meet straight
        EndsInOpening = 5005,        // A wall ends where another one has a door or a window
    };
};

class PostedWarning : public AObject {
    A_CLASS(PostedWarning)
public:
    ~PostedWarning() override;

    virtual int getWarningType() const = 0;
    // The warning goes with any of these.
    virtual void addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>*) const {}
    virtual void elemsPosted(kvo::Set<ElementId>* elements) const;
    virtual bool isSilent() const { return false; }
    // Below, at or above 0. The other warning is of the same class.
    virtual int internalCompare(const PostedWarning* other) const = 0;
    // The caller owns the message; null when there is nothing to say.
    virtual FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess& doc, bool forReview) const = 0;
    virtual PostedWarning* internalCopy() const = 0;
    virtual bool isWarningStillValid(const ADocument*) const { return true; }
    virtual GRep* generateGRep(const DBView*) const { return nullptr; }
    virtual void addAppearanceParents(Arr<Atom>*) const {}
    virtual int getRejectedViewRules() const { return 0; }
    // The base asks that all deletion parents exist.
    virtual bool isStillValid(const ControlledConstDocAccess& doc) const;

    // Posts a copy of this warning, or keeps the one that is there (true); withdraws it (false).
    Err updateWarning(const ControlledConstDocAccess& doc, bool post) const;

    // Type first, then class, then internalCompare.
    static int compare(const PostedWarning& a, const PostedWarning& b);
};

// A warning that its type and one element say all about.
class BasicWarning : public PostedWarning {
    A_CLASS(BasicWarning)
public:
    BasicWarning() = default;
    BasicWarning(int warningType, ElementId elementId) : m_warningType(warningType), m_elementId(elementId) {}

    int getWarningType() const override { return m_warningType; }
    void addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>* parents) const override;
    int internalCompare(const PostedWarning* other) const override;
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess& doc, bool forReview) const override;
    PostedWarning* internalCopy() const override;

    ElementId getElementId() const { return m_elementId; }

private:
    int m_warningType = 0;
    ElementId m_elementId;
};

class PostedWarningPredicate : public kvo::Closure1<const PostedWarning*, bool> {};

class IsWarningTypePredicate : public PostedWarningPredicate {
public:
    explicit IsWarningTypePredicate(int warningType) : m_warningType(warningType) {}
    bool operator()(const PostedWarning* warning) const override;

private:
    int m_warningType;
};
