/*
 * Orders warnings about overlapping elements by kind and then by element set, and adds their
 * elements to the deletion parents.
 */
#include "TovelDB/Transactions/ElemsOverlapWarning.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(ElemsOverlapWarning, PostedWarning, A_KIND_ONLY)

void ElemsOverlapWarning::addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>* parents) const {
    parents->insert(m_elements.begin(), m_elements.end());
}

int ElemsOverlapWarning::internalCompare(const PostedWarning* other) const {
    // The cast is unchecked, so the other warning must be of this class too.
    const auto* warning = static_cast<const ElemsOverlapWarning*>(other);
    if (m_kind != warning->m_kind)
        return m_kind < warning->m_kind ? -1 : 1;
    // Gives -1 if this set is the smaller one, 1 if it is the greater and 0 if they are equal.
    return (warning->m_elements < m_elements) - (m_elements < warning->m_elements);
}
