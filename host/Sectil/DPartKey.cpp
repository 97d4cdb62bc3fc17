/*
 * Orders part keys, by class name if their classes differ and otherwise by the comparison of the
 * class itself, so that equal keys give 0.
 */
#include "Sectil/DPartKey.h"

#include "Ostrel/ADDTable.h"

#include <cstring>

A_CLASS_DEF(DPartKey, AObject, A_ABSTRACT)
A_FIELDS(DPartKey, 1)
A_CLASS_DEF(DPartKeyWithUniqueSource, DPartKey, A_CREATE)
A_FIELDS(DPartKeyWithUniqueSource, 1, A_F(m_sourceId))

int DPartKey::compare(const DPartKey& other, bool unused) const {
    return getRuntimeClass() == other.getRuntimeClass() ? specializedCompare_(other, unused)
                                                        : std::strcmp(getClassName(), other.getClassName());
}

int DPartKeyWithUniqueSource::specializedCompare_(const DPartKey& other, bool) const {
    // The cast is valid because compare() has checked before that both keys have the same class.
    const HostOrLinkElementId& source = static_cast<const DPartKeyWithUniqueSource&>(other).m_sourceId;
    return m_sourceId == source ? 0 : m_sourceId < source ? -1 : 1;
}
