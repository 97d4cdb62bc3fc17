/*
 * Identifies a warning by two element ids, both of which are its deletion parents and its sort
 * key.
 */
#include "TovelDB/Transactions/PairWarning.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"

#include <utility>

A_CLASS_DEF(PairWarning, PostedWarning, A_ABSTRACT)
A_FIELDS(PairWarning, 1, A_F(m_first), A_F(m_second))

void PairWarning::addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>* parents) const {
    parents->insert({m_first, m_second});
}

int PairWarning::internalCompare(const PostedWarning* other) const {
    const auto* warning = static_cast<const PairWarning*>(other);
    // The order within a pair counts: (3, 7) and (7, 3) are different warnings, and (3, 7) comes
    // before (3, 9).
    const std::pair own(m_first, m_second), theirs(warning->m_first, warning->m_second);
    return own == theirs ? 0 : own < theirs ? -1 : 1;
}

void PairWarning::update(ADocument* doc) const { updateWarning(doc, isStillValid(doc)); }
