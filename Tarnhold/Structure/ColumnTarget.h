// What a column is attached to, as rays from the column meet it: a reference plane, or the solids of an element before
// joins, so that nobody looks through the hole that the column itself makes. A floor may be joined to beams that rest
// on the column, and waits for them; its openings count as they are now, and ColumnAttachmentCheck looks again.
#pragma once

#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Regeneration/ElemGeometry.h"

#include <optional>
#include <vector>

class HostObj;

class ColumnTarget {
public:
    explicit ColumnTarget(const Element& target);
    static bool mayHaveOpenings(const Element& target);

    // Where the line through a point meets the target: at the first crossing from below (a top) or from above (a base).
    // The distance is that along the line, upwards; the normal there may be null. False: nowhere. The direction is a
    // unit vector that points upwards; reference planes are always met vertically.
    bool meet(const XYZ& point, const XYZ& upwards, bool isTop, double* distance, XYZ* normal = nullptr);
    bool isPlane() const { return m_plane.has_value(); }

private:
    struct Solid {
        const Geometry* geometry;
        Trf toModel, fromModel;
        Owner<Geometry> opened{};  // with the openings that were met
        kvo::Set<int> openings{};  // their steps
    };
    bool meetSolid(Solid* solid, const XYZ& point, const XYZ& upwards, bool isTop, double* distance, XYZ* normal) const;
    bool openAt(const XYZ& point, Solid* solid) const;

    const HostObj* m_host = nullptr;  // null for what has no openings
    std::optional<Plane> m_plane;
    OwnerArr<ElemGeometry> m_geometries;
    std::vector<Solid> m_solids;
};
