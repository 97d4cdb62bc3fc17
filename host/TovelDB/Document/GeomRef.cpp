/*
 * Stores the next reference as an owned copy and orders references field by field.
 */
#include "TovelDB/Document/GeomRef.h"

#include "Ostrel/ADDTable.h"

#include <tuple>

A_RECORD_DEF(GeomRef)
A_FIELDS(GeomRef, 1, A_F(m_elementId), A_F(m_geomTag), A_F(m_subTag), A_F(m_inSymbol), A_F(m_intermediateTags),
         A_F(m_next), A_F(m_foreignId))

void GeomRef::setNextGRef(const GeomRef* next) {
    // The copy is made before the old content goes, because `next` may point into the chain that
    // m_next owns, as with getNextRef()->getNextRef().
    Arr<GeomRef> copy;
    if (next)
        copy.append(*next);
    m_next.swap(copy);
}

int GeomRef::compare(const GeomRef& other) const {
    auto key = [](const GeomRef& r) {
        return std::tie(r.m_elementId, r.m_geomTag, r.m_subTag, r.m_inSymbol, r.m_intermediateTags, r.m_next,
                        r.m_foreignId);
    };
    return key(*this) < key(other) ? -1 : key(other) < key(*this) ? 1 : 0;
}
