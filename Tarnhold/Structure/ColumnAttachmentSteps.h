// The steps that keep columns attached: one moves the end to its target, another checks whether the column's placement
// has changed since. Also the warning for an end that misses its target or leaves the column without height.
#pragma once

#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "TovelDB/Transactions/PostedWarning.h"

// `isAboutToDoNothing` is called before the column's new placement and type are known, so a change to the column itself
// may go unnoticed. ColumnAttachmentCheck then has the step run again.
class ColumnAttachmentSetOffset : public RegenStep {
public:
    ColumnAttachmentSetOffset(ElementId column, int baseOrTop);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override;
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>* regenerating,
                            Owner<IsAboutToDoNothingData>* data) const override;

private:
    int m_baseOrTop;
};

class ColumnAttachmentCheck : public RegenStep {
public:
    ColumnAttachmentCheck(ElementId column, int baseOrTop);
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override;

private:
    int m_baseOrTop;
};

// Measures an attachment again, or removes it.
class UpdateColumnAttachmentsCB : public AfterExecutionCallback {
public:
    UpdateColumnAttachmentsCB(ElementId column, bool remove, int baseOrTop)
        : m_columnId(column), m_remove(remove), m_baseOrTop(baseOrTop) {}
    Err operator()(ADocument* doc) const override;
    bool replaces(const AfterExecutionCallback& earlier) const override;

private:
    ElementId m_columnId;
    bool m_remove;
    int m_baseOrTop;
};

// The column misses the target that it is attached to.
class BadColumnJoinWarning : public PostedWarning {
    A_CLASS(BadColumnJoinWarning)
public:
    BadColumnJoinWarning(ElementId column, ElementId target) : m_targetId(target), m_columnId(column) {}

    int getWarningType() const override { return PostedWarningType::ColumnAttachment; }
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents) const override;
    int internalCompare(const PostedWarning* other) const override;
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess& doc, bool forReview) const override;
    PostedWarning* internalCopy() const override;
    bool isStillValid(const ControlledConstDocAccess& doc) const override;

private:
    BadColumnJoinWarning() = default;

    ElementId m_targetId;
    ElementId m_columnId;
    int m_warnType = 0;
};

class UnjoinColumnFromTarget : public FailureResolution {
    A_CLASS(UnjoinColumnFromTarget)
public:
    UnjoinColumnFromTarget(ElementId column, ElementId target);
    Err execute(const ControlledDocAccess& doc) override;

private:
    struct Pair {
        ElementId column, target;
    };
    Arr<Pair> m_pairs;
};

struct ColumnAttachmentFailures {
    static constexpr FailureDefinitionId BaseAboveTop{"6AC8B1A7-4C0A-4610-982E-0D316431641D"};
    static constexpr FailureDefinitionId TopBelowBase{"FF59AFA5-E42C-4A01-B025-E0E313DD0C09"};
    static constexpr FailureDefinitionId CannotCutRefPlane{"77DC2C4B-8E3C-4726-99B4-F9601D2ABE15"};
    static constexpr FailureDefinitionId JoinedInsteadOfCut{"3186B996-7685-4A55-AC87-834161DEF2CC"};
    static constexpr FailureDefinitionId MissesTarget{"271917A1-0C56-4656-86E9-001B47C3AE5E"};
};
