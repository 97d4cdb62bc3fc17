/*
 * Looks up entries in the two paths of a selection and compares whole selections. An index beyond
 * the end gives a default id or -1 instead of an error.
 */
#include "Pictal/Pick.h"

#include "Ostrel/ADDTable.h"

A_RECORD_DEF(Pick)
A_FIELDS(Pick, 1, A_F(m_elementIds), A_F(m_tags), A_F(m_subTag), A_F(m_kind), A_F(m_isInstance), A_F(m_ownerViewId),
         A_F(m_foreign))

ElementId Pick::getElemId(int index) const {
    // For an empty path this gives -1 again, which the range check below rejects.
    if (index < 0)
        index = numElements() - 1;
    return index >= 0 && index < numElements() ? m_elementIds[index] : ElementId();
}

int Pick::getTag(int index) const {
    if (index < 0)
        index = numTags() - 1;
    return index >= 0 && index < numTags() ? m_tags[index] : -1;
}

bool Pick::equalTo(const Pick& other) const {
    return m_elementIds == other.m_elementIds && m_tags == other.m_tags && m_subTag == other.m_subTag &&
           m_kind == other.m_kind && m_isInstance == other.m_isInstance && m_ownerViewId == other.m_ownerViewId &&
           m_foreign == other.m_foreign;
}
