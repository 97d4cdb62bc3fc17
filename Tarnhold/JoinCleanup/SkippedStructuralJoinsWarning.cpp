// Keeps a posted warning about two elements that weren't joined, and turns it into a message on
// demand. The ids of the two are named in the message, reported as deletion parents and looked up
// again to decide whether the warning still holds. The argument count selects how many of the two
// texts are shown. For older documents, a stored number is converted to a failure id.
#define A_SOURCE "Elem\\SkippedStructuralJoinsWarning"
#include "JoinCleanup/SkippedStructuralJoinsWarning.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>

namespace {
struct OldMessage {
    int m_nMsgId = 0;
};
}  // namespace

A_CLASS_DEF(SkippedStructuralJoinsWarning, PostedWarning, A_CREATE)
A_FIELDS(SkippedStructuralJoinsWarning, 3, A_F(m_fromId), A_F(m_toId), A_F(m_nArgCount), A_F(m_failureId),
         A_F(m_strArg1), A_F(m_strArg2), A_F(m_pADoc),
         A_RETIRED(OldMessage, m_nMsgId, SkippedStructuralJoinsWarning::takeMessageId))

// Older documents identify failures by the numbers of their texts.
void SkippedStructuralJoinsWarning::takeMessageId(SkippedStructuralJoinsWarning& warning, int id,
                                                  const ClassUpgradeContext&) {
    if (id == 32792) {
        warning.m_failureId = EditingFailures::ElementNotEditable;
    } else if (id == 32812) {
        warning.m_failureId = AutoJoinFailures::UnexpectedJoinFailure;
    } else if (id > 0) {
        // Other positive numbers still get a usable id: 500, for example, becomes Unknown. Zero,
        // the default of OldMessage, leaves the failure id as it was.
        A_WARN(AString::format("Deprecated error message id %d, converted to AutoJoinFailures::Unknown", id));
        warning.m_failureId = AutoJoinFailures::Unknown;
    }
}

SkippedStructuralJoinsWarning::SkippedStructuralJoinsWarning(const ADocument* doc, ElementId fromId, ElementId toId,
                                                             int argCount, const FailureDefinitionId& failureId,
                                                             AString arg1, AString arg2)
    : m_fromId(fromId),
      m_toId(toId),
      m_nArgCount(argCount),
      m_failureId(failureId),
      m_strArg1(std::move(arg1)),
      m_strArg2(std::move(arg2)),
      m_pADoc(doc) {}

void SkippedStructuralJoinsWarning::addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>* parents) const {
    if (parents)
        parents->insert({m_fromId, m_toId});
}

int SkippedStructuralJoinsWarning::internalCompare(const PostedWarning* other) const {
    const auto* warning = asKindOf<SkippedStructuralJoinsWarning>(other);
    if (!A_ASSERT(warning))
        return -1;
    // Each pair is sorted first, so 7 and 3 become (3, 7) and equal a warning for 3 and 7. Failure
    // ids and texts aren't compared; warnings that differ just in those count as equal.
    const auto own = std::minmax({m_fromId.getInt(), m_toId.getInt()}),
               others = std::minmax({warning->m_fromId.getInt(), warning->m_toId.getInt()});
    return own < others ? -1 : others < own ? 1 : 0;
}

FailureMessage* SkippedStructuralJoinsWarning::createBasicFailureMessage(const ControlledConstDocAccess&, bool) const {
    // A count of -1, as the default constructor leaves it, is rejected here, and no message is
    // created.
    if (m_nArgCount < 0 || m_nArgCount > 2)
        return A_WARNED(nullptr, "Bad error post in SkippedStructuralJoinsWarning::postWarning()");
    auto* message = new FailureMessage(m_failureId, kvo::Set<ElementId>{m_fromId, m_toId});
    if (m_nArgCount == 1)
        message->setMessageString(m_strArg1);
    else if (m_nArgCount == 2)
        message->setMessageStrings(m_strArg1, m_strArg2);
    return message;
}

PostedWarning* SkippedStructuralJoinsWarning::internalCopy() const {
    return new SkippedStructuralJoinsWarning(m_pADoc, m_fromId, m_toId, m_nArgCount, m_failureId, m_strArg1, m_strArg2);
}

bool SkippedStructuralJoinsWarning::isStillValid(const ControlledConstDocAccess& doc) const {
    if (!m_pADoc || m_pADoc != doc.getDocument() || !doc->getElement(m_toId))
        return false;
    const auto* member = doc->getElementAs<FamilyInstance>(m_fromId);
    // Err_NotFound is the one answer that keeps the warning. If the join is found, or the search
    // fails in another way, the warning lapses.
    return member && member->structRefContains(m_toId, nullptr) == Err_NotFound && PostedWarning::isStillValid(doc);
}
