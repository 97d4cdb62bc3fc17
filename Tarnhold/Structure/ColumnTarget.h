// What a column is attached to, as rays from the column meet it: a reference plane, or the solids of an element. One
// that the column itself cuts is taken before joins and cuts, so that nobody looks through that hole.
#pragma once

#include "Formex/Plane.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Regeneration/ElemGeometry.h"

#include <optional>
#include <vector>

class ColumnTarget {
public:
    ColumnTarget(const Element& target, const Element* column);
    static GStepType::Enum getLookedAtList(const Element& target, const Element* column);

    // Where the line through a point meets the target: at the first crossing from below (a top) or from above (a base).
    // The distance is that along the line, upwards; the normal there may be null. False: nowhere. The direction is a
    // unit vector that points upwards; reference planes are always met vertically.
    bool meet(const XYZ& point, const XYZ& upwards, bool isTop, double* distance, XYZ* normal = nullptr) const;
    bool isPlane() const { return m_plane.has_value(); }

private:
    struct Solid {
        const Geometry* geometry;
        Trf toModel, fromModel;
    };
    static bool meetSolid(const Solid& solid, const XYZ& point, const XYZ& upwards, bool isTop, double* distance,
                          XYZ* normal);

    std::optional<Plane> m_plane;
    OwnerArr<ElemGeometry> m_geometries;
    std::vector<Solid> m_solids;
};
