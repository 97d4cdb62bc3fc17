// The data of one part: its key, the index among the solids with this key, and its solid.
#pragma once

#include "Formex/Geometry.h"
#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "Sectil/DPartKey.h"

class DPartData : public AObject {
    A_CLASS(DPartData)
public:
    DPartData(Owner<DPartKey> key, Owner<Geometry> solid, int body = 0)
        : m_key(std::move(key)), m_solid(std::move(solid)), m_body(body) {}
    const DPartKey& getKey() const { return *m_key; }
    const Geometry* getSolid() const { return m_solid.get(); }
    bool isSamePart(const DPartData& other) const { return m_body == other.m_body && !m_key->compare(*other.m_key); }

    // Creates one object per connected component of the solid, starting with index `first`.
    static OwnerArr<DPartData> createFromGeomComponents(const DPartKey& key, Owner<Geometry> solid, int first = 0);

private:
    friend class PartMaker;
    DPartData() = default;

    Owner<DPartKey> m_key;
    Owner<Geometry> m_solid;
    int m_body = 0;
    ElementId m_partId;        // the element that displays it
    bool m_isLeftOut = false;  // that element was deleted by the user
};
