// What becomes one part: its key and its solid.
#pragma once

#include "Formex/Geometry.h"
#include "Ostrel/Owner.h"
#include "Sectil/DPartKey.h"

class DPartData {
public:
    DPartData(Owner<DPartKey> key, Owner<Geometry> solid) : m_key(std::move(key)), m_solid(std::move(solid)) {}
    const DPartKey& getKey() const { return *m_key; }
    const Geometry* getSolid() const { return m_solid.get(); }

    // One for each body of the solid that hangs together. Not built yet: none.
    static OwnerArr<DPartData> createFromGeomComponents(const DPartKey& key, Owner<Geometry> solid,
                                                        const void* = nullptr);

private:
    Owner<DPartKey> m_key;
    Owner<Geometry> m_solid;
};
