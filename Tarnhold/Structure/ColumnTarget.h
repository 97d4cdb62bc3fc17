// The target of a column, as hit by rays from the column: a reference plane, or the solids of an element before joins,
// so that the hole made by the column itself doesn't count. A floor may be joined to beams that rest on the column,
// which means it is regenerated later; its current openings are used, and ColumnAttachmentCheck checks again
// afterwards.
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

    // Where the line through a point along `upwards`, a unit vector, meets the target: the first crossing from below
    // (for a top) or from above (for a base). The distance is measured along the line, positive upwards; the normal may
    // be null. False if they don't meet. Reference planes are always measured vertically.
    bool meet(const XYZ& point, const XYZ& upwards, bool isTop, double* distance, XYZ* normal = nullptr);
    bool isPlane() const { return m_plane.has_value(); }

private:
    struct Solid {
        const Geometry* geometry;
        Trf toModel, fromModel;
        Owner<Geometry> opened{};  // with the openings found so far
        kvo::Set<int> openings{};  // ids of their steps
    };
    bool meetSolid(Solid* solid, const XYZ& point, const XYZ& upwards, bool isTop, double* distance, XYZ* normal) const;
    bool openAt(const XYZ& point, Solid* solid) const;

    const HostObj* m_host = nullptr;  // null if it can't have openings
    std::optional<Plane> m_plane;
    OwnerArr<ElemGeometry> m_geometries;
    std::vector<Solid> m_solids;
};
