/*
 * Splits a solid into its connected components and wraps each one in a record with its own copy of
 * the key and consecutive indexes; without a solid the result is empty.
 */
#include "Sectil/DPartData.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(DPartData, AObject, A_CREATE)
A_FIELDS(DPartData, 1, A_F(m_key), A_F(m_solid), A_F(m_body), A_F(m_partId), A_F(m_isLeftOut))

OwnerArr<DPartData> DPartData::createFromGeomComponents(const DPartKey& key, Owner<Geometry> solid, int first) {
    OwnerArr<Geometry> bodies;
    if (solid)
        solid->getComponents(&bodies);
    OwnerArr<DPartData> parts;
    for (int i = 0; i < bodies.size(); ++i)
        parts.append(new DPartData(key.clone(), bodies.release(i), first + i));
    return parts;
}
