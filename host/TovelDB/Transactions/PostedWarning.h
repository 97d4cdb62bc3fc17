// A persistent warning about the state of a document. Unlike a FailureMessage, which is displayed once, it is saved,
// takes part in undo and can be reviewed later. Two warnings are the same if their type and their class's
// internalCompare match.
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
        InstanceConnectors = 9,       // bad openings were removed from an in-place family; deleted when editing ends
        StructWallJoin = 12,          // StructWallJoinWarning: framing is supported by a non-bearing wall
        ElemsOverlap = 20,            // ElemsOverlapWarning: elements overlap
        BadFamilyConstraint = 28,     // BadFamConstrWarning: a dimension is overconstrained
        SkippedStructuralJoins = 33,  // SkippedStructuralJoinsWarning
        ColumnAttachment = 44,        // BadColumnJoinWarning: a column misses its target
        DetachFromSketchPlane = 45,   // DetachFromSketchPlaneWarning: a framing end left its sketch plane
        PipeFittingParameter = 57,    // a parameter of a pipe fitting reports an error
        InappropriateType = 58,       // InappropriateFamSymWarning: no type fits the instance
        ProfileLoops6 = 65,           // a profile of kind 6 doesn't have exactly one loop
        ProfileLoops7 = 66,           // a profile of kind 7 doesn't have exactly one loop
        FamilyValidation = 66,        // a family check found a problem; differs from ProfileLoops7 by class
        ProfileLoops11 = 90,          // a profile of kind 11 or 12 doesn't have exactly one loop
        SketchTooBig = 5000,          // sketches of a family are too large for automatic dimensions
        InsertCutsNothing = 5001,     // an insert doesn't cut its host
        WallsOverlap = 5002,          // two walls overlap
        InsertJutsOut = 5003,         // a window or door extends beyond its wall
        ConnectedAskew = 5004,        // two connected ducts, pipes or fittings aren't aligned
        EndsInOpening = 5005,         // a wall ends at a door or window of another wall
    };
};

class PostedWarning : public AObject {
    A_CLASS(PostedWarning)
public:
    ~PostedWarning() override;

    virtual int getWarningType() const = 0;
    // The warning is deleted with any of these.
    virtual void addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>*) const {}
    virtual void elemsPosted(kvo::Set<ElementId>* elements) const;
    virtual bool isSilent() const { return false; }
    // Negative, 0 or positive. `other` has the same class.
    virtual int internalCompare(const PostedWarning* other) const = 0;
    // The caller owns the message; null if there is nothing to report.
    virtual FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess& doc, bool forReview) const = 0;
    virtual PostedWarning* internalCopy() const = 0;
    virtual bool isWarningStillValid(const ADocument*) const { return true; }
    virtual GRep* generateGRep(const DBView*) const { return nullptr; }
    virtual void addAppearanceParents(Arr<Atom>*) const {}
    virtual int getRejectedViewRules() const { return 0; }
    // By default, checks that all deletion parents exist.
    virtual bool isStillValid(const ControlledConstDocAccess& doc) const;

    // If `post` is true, posts a copy of this warning unless it already exists; otherwise, removes it.
    Err updateWarning(const ControlledConstDocAccess& doc, bool post) const;

    // Compares type, class and internalCompare, in this order.
    static int compare(const PostedWarning& a, const PostedWarning& b);
};

// A warning that is fully described by its type and an element.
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
