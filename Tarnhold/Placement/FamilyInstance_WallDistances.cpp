// The distances that an instance keeps from nearby elements, one along each of its axes. Columns and foundations follow
// the grid lines that pass through them; other components keep their distance from walls and floor edges.
#define A_SOURCE "Elem\\FamInstPos"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Formex/Edge.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Dimensions/TempDimData.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Placement/FamilyInstanceCurveElemOffsetHelper.h"
#include "Placement/OffsetPosCache.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Project/DesignOptionRules.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <cmath>
#include <optional>

namespace {

// Keeps the records that tie references of a family instance to grid lines, walls or host edges.
// FamilyInstance::updateOffsetPos sorts out the instances that take no part and hands the rest to
// the finder's update. That drops stale records, notes in m_taken which axes are still served, and
// fills the free ones from OffsetPosCache or from a search. The cache lets instances with the same
// symbol, host and orientation share neighbour results. Slanted columns take a separate path that
// ties their ends to grids, and a repair registered for loading removes non-grid records from
// instances that follow grids.
class OffsetPositionFinder {
public:
    // `cache` may be null.
    OffsetPositionFinder(ADocument* doc, FamilyInstance* instance, OffsetPosCache* cache)
        : m_doc(doc),
          m_instance(instance),
          m_cache(cache),
          m_plane(instance->getTrf().getZ(), instance->getTrf().getOrigin()) {}

    // Returns true if anything changed.
    bool update(bool onlyWhenInvalidated) {
        // A level is required on every path, even where its id isn't used; without one, the
        // existing records stay as they are.
        const Level* level = findLevel();
        if (!level)
            return false;
        // Slanted columns are rebuilt from scratch on each call, whatever onlyWhenInvalidated
        // says, and don't reach the search by axes below.
        if (m_instance->isSlantedColumn()) {
            putEndsOnGrids();
            return m_changed;
        }
        const bool keepsToGrids = m_instance->hasMoveWithGridParam();
        // Counts only records whose parent still exists but no longer fits. If the parent was
        // deleted, its record goes, but that alone doesn't start a new search when
        // onlyWhenInvalidated is set.
        bool isInvalidated = false;
        // Runs backwards so that removing a record doesn't shift the indices still to be visited.
        for (int i = m_instance->getNumOffsetPos() - 1; i >= 0; --i) {
            const OffsetPosInfo& record = *m_instance->getOffsetPos(i);
            const Element* parent = m_doc->getElement(record.getParentRef()->getElementId());
            // For an instance that follows grids, a record to any other kind of element is stale
            // even if it could still be measured.
            if (parent && (!keepsToGrids || asKindOf<const Grid>(parent)) && stillMeasures(record, *parent)) {
                markTaken(record);
                continue;
            }
            isInvalidated = isInvalidated || parent;
            m_instance->removeOffsetPos(i);
            m_changed = true;
        }
        // With onlyWhenInvalidated, an instance that had no records, or whose records all
        // survived, gets no new ones.
        if (onlyWhenInvalidated && !isInvalidated)
            return m_changed;
        if (keepsToGrids) {
            findNew(findGrids(), Kind::Grid);
            return m_changed;
        }
        // The cache is asked first because a hit spares the search through walls and edges. With a
        // null cache the loop ends at once.
        for (int axis = 0; m_cache && axis < 2; ++axis)
            if (!m_taken[axis])
                reuse(axis);
        // One free axis is enough to need the candidates; findNew skips an axis that is already
        // taken.
        if (!m_taken[0] || !m_taken[1])
            findNew(findNeighbors(level->getId()), Kind::Neighbor);
        return m_changed;
    }

private:
    enum class Kind { Grid, Neighbor };

    // Prefers the associated level, then the first level among the instance's references. Null
    // makes update do nothing.
    const Level* findLevel() const {
        if (const Level* level = m_instance->getAssocLevel())
            return level;
        for (int i = 0; i < m_instance->getNumRefs(); ++i)
            if (const auto* level = m_doc->getElementAs<Level>(m_instance->getRefId(i)))
                return level;
        return nullptr;
    }

    // ---- Existing records
    // Whether both references are still perpendicular to the direction. In older documents, distances were measured
    // from the sides of walls; these records are replaced.
    bool stillMeasures(const OffsetPosInfo& record, const Element& parent) const {
        const GeomRef* ref = record.getParentRef()->getDefiningGeomRef();
        if (asKindOf<VWall>(&parent) && ref && !ref->isWholeElement())
            return false;
        // Normalized so that the products below depend on the angle alone, not on the length of
        // the stored vector.
        const XYZ direction = record.getOffsetDir().unit();
        Plane own;
        GLine line;
        // A null cross product means that the instance's reference plane still faces along the
        // direction, in either sense. The distance itself isn't compared, so a parent that has
        // moved but is still parallel keeps its record.
        return ref &&
               m_instance->getUnderlyingRefPlane(*record.getChildRef(), direction.data(), &m_plane, &own, nullptr) ==
                   Err_Success &&
               vecIsNull(vecCross(own.getNorm(), direction)) && getLineAcross(*ref, direction, &line);
    }

    // A record serves an axis if it is parallel to it in either sense: on an unrotated instance,
    // (-1, 0, 0) takes axis 0. One at an angle to both axes leaves both free.
    void markTaken(const OffsetPosInfo& record) {
        for (int axis = 0; axis < 2; ++axis)
            if (vecIsNull(vecCross(record.getOffsetDir(), m_instance->getTrf().getVec(axis))))
                m_taken[axis] = true;
    }

    // ---- Slanted columns: each end follows the grid lines it is on, unless this is turned off
    void putEndsOnGrids() {
        // Read before the records are cleared. It reports a change whenever there were records,
        // even if equal ones are put back.
        m_changed = m_instance->getNumOffsetPos() > 0;
        m_instance->clearOffsetPos();
        // Comes before the loop, which builds its references from the driver's tags.
        m_instance->getStructColumnCurveDriverForWrite()->reserveTagsIfNecessary(m_instance);
        const StructColumnCurveDriver* driver = m_instance->getStructColumnCurveDriver();
        for (const int end : {0, 1})
            if (FamilyInstanceCurveElemOffsetHelper(m_instance).getMoveWithGrids(end == 1))
                putOnGrids(driver->getCurve()->getEnd(end), GeomRef(m_instance->getId(), driver->getDragCtrlTag(end)));
    }

    // Ties the end, at distance zero, to at most two grid lines that pass through it. Grids are
    // cut by the horizontal plane at the end's own height. If several would do, the order from
    // findGrids decides.
    void putOnGrids(const XYZ& at, const GeomRef& end) {
        const Plane level({0.0, 0.0, 1.0}, at);
        std::optional<XYZ> first;  // two perpendicular grid lines can hold the end without conflict
        for (const GeomRef& grid : findGrids()) {
            GLine line;
            if (GeomSegInPlaneRef(grid).getSeg(level, m_doc, &line, ElementId()) != Err_Success)
                continue;
            const XYZ across = vecCross(level.getNorm(), line.getDirection());
            // For an end at (3, 2) and a grid through (3, 0) along y, across is (-1, 0) and the
            // dot product with (0, 2) is 0, so the end is on the grid. A second grid along x has
            // across (0, 1), perpendicular to the first, and is accepted; one at 45 degrees gives
            // about 0.71 and is passed over.
            if (std::abs(vecDot(at - line.getOrigin(), across)) > kVecTolerance ||
                (first && std::abs(vecDot(*first, across)) > kVecTolerance))
                continue;
            Owner<OffsetPosInfo> record(
                new OffsetPosInfo(new GeomSegInPlaneRef(end), new GeomSegInPlaneRef(grid), across.data(), 0.0));
            record->setPlane(level);
            m_instance->addOffsetPos(record.release());
            m_changed = true;
            if (first)
                return;
            first = across;
        }
    }

    // ---- Results for other instances
    void reuse(int axis) {
        // The cache supplies only the pair of references; the distance is measured anew, since the
        // instance it came from may stand elsewhere. If there is no entry or a reference can't be
        // resolved, the axis stays free and update searches for it.
        const XYZ along = m_instance->getTrf().getVec(axis);
        const SegInPlaneRef *knownChild = nullptr, *knownParent = nullptr;
        if (!m_cache->find(m_instance, along, &knownChild, &knownParent))
            return;
        // The cached reference names the instance it was found for, so the element id is replaced.
        // The rest carries over because entries are shared only between instances of one symbol.
        GeomRef child = *knownChild->getGeomRef(0);
        child.setElementId(m_instance->getId());
        const GeomRef parent = *knownParent->getGeomRef(0);
        Plane own;
        GLine line;
        if (m_instance->getUnderlyingRefPlane(GeomSegInPlaneRef(child), along.data(), &m_plane, &own, nullptr) ||
            !getLineAcross(parent, along, &line)) {
            A_WARN("Invalid reference in OffsetPosCache");
            return;
        }
        // The stored direction points from the parent to the instance, and the distance isn't
        // negative. With along = (1, 0, 0) and the instance's plane at x = 2, a line at x = 5
        // gives 3 and the direction (-1, 0, 0); a line at x = -1 gives -3, stored as 3 with (1, 0,
        // 0).
        const double distance = vecDot(line.getOrigin() - own.getOrigin(), along);
        add(child, parent, distance < -kVecTolerance ? along : -along, std::abs(distance), Kind::Neighbor);
        m_taken[axis] = true;
    }

    // Grid lines aren't cached, because each column has its own.
    void add(const GeomRef& child, const GeomRef& parent, const XYZ& direction, double distance, Kind kind) {
        Owner<OffsetPosInfo> record(
            new OffsetPosInfo(new GeomSegInPlaneRef(child), new GeomSegInPlaneRef(parent), direction.data(), distance));
        record->setPlane(m_plane);
        // Must come before release, which leaves `record` empty, and after setPlane, so that the
        // cached copy has its plane too.
        if (m_cache && kind == Kind::Neighbor)
            m_cache->add(m_instance, record.get());
        m_instance->addOffsetPos(record.release());
        m_changed = true;
    }

    // The line of the reference in the plane of the instance.
    bool getLineAcross(const GeomRef& ref, const XYZ& along, GLine* line) const {
        // Lines shorter than the tolerance are refused, as are those not perpendicular to `along`.
        // Because of the latter, the distance is the same at every point of the line, and callers
        // may measure from its origin.
        return GeomSegInPlaneRef(ref).getSeg(m_plane, m_doc, line, ElementId()) == Err_Success &&
               line->approxLength() >= kVecTolerance && std::abs(vecDot(line->getDirection(), along)) <= kVecTolerance;
    }

    // ---- Elements to keep a distance from
    Arr<GeomRef> findGrids() const {
        Arr<GeomRef> candidates;
        Arr<const Grid*> grids;
        getAllGrids(m_doc, 35, &grids);
        for (const Grid* grid : grids)
            candidates.push_back(grid->getWholeElementGeomRef());
        return candidates;
    }

    // Offers the walls for the level and, if the host is a SketchedHost with geometry, its edges
    // too.
    Arr<GeomRef> findNeighbors(ElementId levelId) const {
        Arr<GeomRef> candidates;
        getRefsToWalls(m_doc, ElementId(), levelId, &candidates);
        const HostObj* host = m_instance->getHost();
        const Geometry* solid = asKindOf<SketchedHost>(host) ? host->getGeometry() : nullptr;
        Arr<Edge*> edges;
        if (solid)
            solid->getEdges(&edges);
        // Only edges made by the host's first BRep step count, so those from other steps don't
        // become neighbours. Edges tagged -1 are skipped, as the reference is built from the tag.
        for (const Edge* edge : edges)
            if (edge->getTag() != -1 &&
                host->getGeomGeneratorIdFromId(edge->getTag()) == host->getGeomSteps().firstBRepGStep())
                for (const int end : {-1, 0, 1})
                    candidates.push_back(GeomRef(host->getId(), edge->getTag(), false, end));
        return candidates;
    }

    // ---- New records: the grid line through a reference, otherwise the nearest neighbour in front of it
    struct Best {
        // Starts as the limit a candidate must beat: the tolerance for grids, so that only a line
        // through the reference qualifies, and 1e30 for neighbours, which is no limit in practice.
        double distance;
        // Points into the list of references in findNew and must not outlive it. Null means that
        // nothing was found.
        const SegInPlaneRef* child = nullptr;
        GeomRef parent{};
        XYZ direction{};
    };

    // A middle plane that the symbol doesn't define (face -1) is left out. If both are missing,
    // findNew has nothing to measure from and adds no grid records.
    void addMiddlePlanes(Arr<TempDimData>* refs) const {
        constexpr int positions[] = {FamilyPredefRef::CenterLeftRight, FamilyPredefRef::CenterFrontBack};
        for (int axis = 0; axis < 2; ++axis)
            if (const int face = m_instance->getComputedSymbol()->getRefFaceId(positions[axis]); face != -1)
                refs->push_back(
                    TempDimData(Owner<SegInPlaneRef>(new GeomSegInPlaneRef(GeomRef(m_instance->getId(), face, true))),
                                m_instance->getTrf().getVec(axis), false, 0.0, 0, 0));
    }

    // For each free axis, compares every suitable reference of the instance with every candidate
    // and records the closest pair. An axis without a match stays without a record.
    void findNew(const Arr<GeomRef>& candidates, Kind kind) {
        Arr<TempDimData> refs;
        const Pick whole(m_instance->getId());
        if (kind == Kind::Grid)
            addMiddlePlanes(&refs);
        else
            m_instance->getRefsToDimensionFrom(true, &whole, &refs);
        for (int axis = 0; axis < 2; ++axis) {
            if (m_taken[axis])
                continue;
            const XYZ along = m_instance->getTrf().getVec(axis);
            Best best{kind == Kind::Grid ? kVecTolerance : 1e30};
            for (const TempDimData& ref : refs) {
                Plane own;
                // The direction may be opposite to the axis. As consider measures along the
                // reference's own direction, references on opposite sides of the instance look for
                // neighbours in opposite directions. A nonzero result from getUnderlyingRefPlane
                // is a failure.
                if (ref.m_dimensionType != 0 || !vecIsNull(vecCross(ref.m_direction, along)) ||
                    m_instance->getUnderlyingRefPlane(*ref.m_ref, along.data(), &m_plane, &own, nullptr))
                    continue;
                for (const GeomRef& candidate : candidates)
                    consider(ref, own, along, candidate, kind, &best);
            }
            if (!best.child)
                continue;
            add(*best.child->getGeomRef(0), best.parent, best.direction, best.distance, kind);
            m_taken[axis] = true;
        }
    }

    // Replaces *best only if the candidate is closer and not behind the reference. Candidates that
    // no longer exist, or that the design option rules forbid, drop out before anything is
    // measured.
    void consider(const TempDimData& ref, const Plane& own, const XYZ& along, const GeomRef& candidate, Kind kind,
                  Best* best) const {
        const Element* parent = m_doc->getElement(candidate.getElementId());
        if (!parent ||
            !canReferenceOneWayGivenDesignOptionRules(m_doc, ElemRecAccess(m_instance), ElemRecAccess(parent)))
            return;
        GLine line;
        if (!getLineAcross(candidate, along, &line))
            return;
        // A neighbour must lie beside the instance: the origin projected onto the line has to fall
        // between its ends. With end parameters 0 and 10, a foot at 12 is refused. Grids skip this
        // test and are followed beyond their ends.
        if (kind == Kind::Neighbor) {
            XYZ foot;
            double param = 0.0;
            if (line.projectPoint(m_instance->getComputedInstOrigin(), &foot, &param) != Err_Success ||
                param < line.getEndParam(0) - kVecTolerance || param > line.getEndParam(1) + kVecTolerance)
                return;
        }
        // For a reference at x = 2 facing (1, 0, 0), lines at x = 5 and x = 9 give 3 and 7, so the
        // first wins; one at x = 0 gives -2, is behind and is ignored. Of equal distances, the
        // first one found stays.
        const double distance = vecDot(line.getOrigin() - own.getOrigin(), ref.m_direction);
        if (distance > -kVecTolerance && distance < best->distance)
            *best = {distance, ref.m_ref.get(), candidate, -ref.m_direction};
    }

    ADocument* m_doc;
    FamilyInstance* m_instance;
    OffsetPosCache* m_cache;
    // Taken once from the instance's transform, so a finder is only valid while the instance stays
    // where it is.
    const Plane m_plane;
    // One flag for each axis of the instance, set once a kept, cached or new record serves it.
    bool m_taken[2] = {};
    bool m_changed = false;
};

}  // namespace

bool FamilyInstance::updateOffsetPos(ADocument* doc, bool onlyWhenInvalidated, OffsetPosCache* cache) {
    // When the option is off, leftover records are cleared, and the result tells whether there
    // were any.
    if (!m_useOffsetPos) {
        const bool hadAny = getNumOffsetPos() > 0;
        clearOffsetPos();
        return hadAny;
    }
    const FamilySymbol* type = getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    // These instances are left alone: records they may already have are not removed here.
    if (!family || !type->isStandAlone() || m_workPlaneBased)
        return false;
    if (isElementGroupMember()) {
        for (int i = getNumOffsetPos() - 1; i >= 0; --i)
            removeOffsetPos(i);
        return false;
    }
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    if (family->is2d() || structure.placesItself(this))
        return false;
    return OffsetPositionFinder(doc, this, cache).update(onlyWhenInvalidated);
}

// In older documents, columns and foundations also kept their distance from walls.
static bool forgetWalls(ADocument* doc) {
    // The grid parameter is tested in the inner loop's condition, so instances that don't follow
    // grids keep all their records.
    for (const ElementId id : doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        auto* instance = doc->getElementAs<FamilyInstance>(id);
        for (int i = instance->getNumOffsetPos() - 1; i >= 0 && instance->hasMoveWithGridParam(); --i)
            if (const SegInPlaneRef* parent = instance->getOffsetPos(i)->getParentRef();
                parent && !doc->getElementAs<Grid>(parent->getElementId()))
                instance->removeOffsetPos(i);
    }
    return false;
}
// Registers the repair during static initialization; the object isn't used by name.
static const RegisterLoadRepair kForgetWalls(forgetWalls);

// ---- The cache -------------------------------------------------------------------------------------------------

OffsetPosCache::Key OffsetPosCache::getKey(const FamilyInstance& instance) {
    // The symbol is part of the key because the child reference is carried over to other
    // instances, and the host because its edges are among the candidates.
    return {instance.getComputedSymbolId(), instance.getHostId()};
}

// All three axes must match, so a rotated or mirrored instance doesn't pick up an entry of another
// orientation. The origins aren't compared, which lets instances in different places share one.
const OffsetPosInfo* OffsetPosCache::findInfo(const FamilyInstance& instance, const XYZ& direction) const {
    const std::vector<Entry>* entries = kvo::find(m_entries, getKey(instance));
    if (!entries)
        return nullptr;
    const Trf& trf = instance.getTrf();
    for (const Entry& entry : *entries)
        if (vecsAreParallelExact(direction, entry.m_info->getOffsetDir()) &&
            vecAlmostEqual(trf.getX(), entry.m_trf.getX()) && vecAlmostEqual(trf.getY(), entry.m_trf.getY()) &&
            vecAlmostEqual(trf.getZ(), entry.m_trf.getZ()))
            return entry.m_info.get();
    return nullptr;
}

// The first record for a direction stays; later ones are ignored. A copy is stored, so the entry
// doesn't depend on the instance keeping its record.
void OffsetPosCache::add(const FamilyInstance* instance, const OffsetPosInfo* info) {
    if (!findInfo(*instance, info->getOffsetDir()))
        m_entries[getKey(*instance)].push_back({instance->getTrf(), copyObject(info)});
}

// On success the pointers lead into a record held by the cache, so callers must not delete them.
// On failure they are left unchanged.
bool OffsetPosCache::find(const FamilyInstance* instance, const XYZ& direction, const SegInPlaneRef** child,
                          const SegInPlaneRef** parent) const {
    const OffsetPosInfo* info = findInfo(*instance, direction);
    if (!info)
        return false;
    *child = info->getChildRef();
    *parent = info->getParentRef();
    return true;
}
