/*
 * Implements a posted warning about one segment of a dimension, and builds the failure that is
 * shown for it. The warning only stores the dimension's id and the segment index. The failure is
 * made from the document on request, so it reflects the dimension's state at that time.
 * createOverconstraintFailure doesn't need a warning object and can be called directly.
 */
#include "Constraints/BadFamConstrWarning.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Dimensions/UnlockConstraints.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

#define A_SOURCE "Elem\\FamDimConstrImpl"

int BadFamConstrWarning::getWarningType() const { return PostedWarningType::BadFamilyConstraint; }

void BadFamConstrWarning::addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>* parents) const {
    parents->insert(m_dimId);
}

void BadFamConstrWarning::elemsPosted(kvo::Set<ElementId>* elements) const {
    if (m_dimId.isValid())
        elements->insert(m_dimId);
}

int BadFamConstrWarning::internalCompare(const PostedWarning* other) const {
    const auto* warning = asKindOf<BadFamConstrWarning>(other);
    if (!A_ASSERT(warning))
        return -1;
    if (m_dimId != warning->m_dimId)
        return m_dimId < warning->m_dimId ? -1 : 1;
    // Gives -1, 0 or 1: segment 2 against 5 is 0 - 1 = -1.
    return (m_segIdx > warning->m_segIdx) - (m_segIdx < warning->m_segIdx);
}

PostedWarning* BadFamConstrWarning::internalCopy() const { return new BadFamConstrWarning(m_dimId, m_segIdx); }

FailureMessage* BadFamConstrWarning::createBasicFailureMessage(const ControlledConstDocAccess& doc, bool) const {
    return createOverconstraintFailure(doc, m_dimId, m_segIdx);
}

FailureMessage* createOverconstraintFailure(const ControlledConstDocAccess& doc, ElementId dimensionId, int segment) {
    const auto* dimension = doc->getElementAs<Dimension>(dimensionId);
    if (!A_ASSERT(dimension))
        return nullptr;
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::FamilyOverconstraintCB));
    message->setRefsToShow(dimensionId);
    ElementEvaluator evaluator(dimension);
    const int numSegs = dimension->getNumSegs(evaluator);
    if (segment < numSegs) {  // the segment may have been deleted since
        // With three segments, index 1 sets the flags to false, true, false. A negative index
        // leaves them all false, and the equality is unlocked through the second argument instead.
        Arr<bool> flags(numSegs, false);
        if (segment >= 0)
            flags[segment] = true;
        message->addResolution(FailureResolutionType::UnlockConstraints,
                               new UnlockConstraints(dimensionId, segment < 0, flags, flags));
    }
    // The caller owns the message, which has no resolution if the segment is gone.
    return message.release();
}
