/*
 * Holds the messages, elements and optional failure definition of one finding and turns them into
 * a failure message on request. The display text is taken from that same failure message, so what
 * a caller reads and what the document shows share one source. Comparison works on the stored
 * messages and elements, and copying passes on all three values.
 */
#include "Checks/FamilyValidationWarning.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>
#include <vector>

A_CLASS_DEF(FamilyValidationWarning, PostedWarning, A_CREATE)
A_FIELDS(FamilyValidationWarning, 2, A_F(m_strMsgs2), A_F(m_setElemIds), A_F(m_FDid))

namespace {
constexpr FailureDefinitionId kFinding{"EF2318B4-ABED-4C6E-A654-2F2BFE716793"};
// Registers the general definition during static initialization, so that it exists before a
// warning refers to it.
const RegisterFailureDefinition kFound =
    defineFailure(kFinding, FailureSeverity::Warning, {"String_Family_ValidationWarnings", 6348})
        .addExtraString({"IDS_DESCRIPTION", 10873});

constexpr int kMostMessages = 5;
}  // namespace

// The failure message is built only if text is wanted, and is deleted on return. An empty document
// access is enough because createBasicFailureMessage doesn't use it. If no message results, `text`
// keeps its previous value.
void FamilyValidationWarning::getWarningInfo(AString* text, kvo::Set<ElementId>* ids) const {
    const Owner<FailureMessage> message(text ? createBasicFailureMessage(ControlledConstDocAccess(), false) : nullptr);
    if (message)
        *text = message->getDescriptionText();
    if (ids)
        ids->insert(m_setElemIds.begin(), m_setElemIds.end());
}

int FamilyValidationWarning::internalCompare(const PostedWarning* other) const {
    const auto* warning = asKindOf<const FamilyValidationWarning>(other);
    if (!warning)
        return 0;
    // Gives 1, 0 or -1: for 3 and 2 it is 1 - 0 = 1, for 2 and 3 it is 0 - 1 = -1.
    const auto compare = [](const auto& a, const auto& b) { return (b < a) - (a < b); };
    if (const int order = compare(m_strMsgs2.size(), warning->m_strMsgs2.size()))
        return order;
    // The counts are equal at this point, so one index serves both lists. Case is ignored, and the
    // result is reduced to 1 or -1.
    for (int i = 0; i < m_strMsgs2.size(); ++i)
        if (const int order = m_strMsgs2[i].compareNoCase(warning->m_strMsgs2[i]))
            return order < 0 ? -1 : 1;
    if (const int order = compare(m_setElemIds.size(), warning->m_setElemIds.size()))
        return order;
    // The same subtraction on whole sets: with elements 5, 9 here and 5, 7 in the other, only the
    // first call is true, giving 1. Equal sets make both false, giving 0.
    return std::lexicographical_compare(warning->m_setElemIds.begin(), warning->m_setElemIds.end(),
                                        m_setElemIds.begin(), m_setElemIds.end()) -
           std::lexicographical_compare(m_setElemIds.begin(), m_setElemIds.end(), warning->m_setElemIds.begin(),
                                        warning->m_setElemIds.end());
}

// Null if there are no messages. Otherwise the caller takes ownership of the result.
FailureMessage* FamilyValidationWarning::createBasicFailureMessage(const ControlledConstDocAccess&, bool) const {
    if (m_strMsgs2.empty())
        return nullptr;
    Owner<FailureMessage> message(new FailureMessage(m_FDid == FailureDefinitionId() ? kFinding : m_FDid));
    if (m_strMsgs2.size() <= kMostMessages)
        message->setMessageStringList(std::vector<AString>(m_strMsgs2.begin(), m_strMsgs2.end()));
    if (!m_setElemIds.empty())
        message->setRefsToShow(m_setElemIds);
    return message.release();
}

// Passes on the definition as stored, so a copy without one still falls back to the general
// definition. The caller owns the copy.
PostedWarning* FamilyValidationWarning::internalCopy() const {
    return new FamilyValidationWarning(m_strMsgs2, m_setElemIds, m_FDid);
}
