/*
 * Runs the registered checks of one turn. callMemberChecks is the narrower variant, limited to
 * functions that may be called repeatedly.
 */
#include "TovelDB/Transactions/RegisterSettledCheck.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <optional>

void RegisterSettledCheck::callAll(ADocument* doc, Turn turn) {
    for (const RegisterSettledCheck* one : getAll())
        if (one->m_turn == turn)
            one->call(doc);
}

void RegisterSettledCheck::callMemberChecks(ADocument* doc, Turn turn) {
    for (const RegisterSettledCheck* one : getAll())
        if (one->m_turn == turn && one->m_changes == Changes::AlsoMembers)
            one->call(doc);
}

// Changes that were already handled are not passed again.
void RegisterSettledCheck::call(ADocument* doc) const {
    // The optional keeps the restriction to the latest changes in force until the check returns.
    // Functions registered with Nothing run without it.
    std::optional<DocTransactions::LatestChanges> latest;
    if (m_changes == Changes::AlsoMembers)
        latest.emplace(&doc->getTransactions());
    m_check(doc);
}
