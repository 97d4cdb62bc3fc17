/*
 * Finds a sketch plane that matches a given one without comparing it with each plane of the
 * document. Planes are grouped by the element they refer to and sorted by a number computed from
 * their frame; a lookup scans a narrow range of numbers and then compares the frames and
 * references themselves. A second map keeps the number under which each plane was filed, so that
 * an entry can be removed after the plane has changed or gone. Both maps must change together.
 */
#include "Kernova/Datums/SketchPlaneIndex.h"

#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/FilteredElementCollector.h"

#include <algorithm>

A_CLASS_DEF(SketchPlaneIndex, AppInfo, A_CREATE)
A_FIELDS(SketchPlaneIndex, 1)

SketchPlaneIndex* SketchPlaneIndex::get(ADocument* doc) {
    auto* index = getOrCreate<SketchPlaneIndex>(doc, kInfoType);
    index->complete();
    return index;
}

SketchPlaneIndex* SketchPlaneIndex::find(const ADocument* doc) {
    return const_cast<SketchPlaneIndex*>(static_cast<const SketchPlaneIndex*>(AppInfo::getAppInfo(doc, kInfoType)));
}

ElementId SketchPlaneIndex::findSame(const SketchPlane& plane, ElementId groupId) const {
    const Key key = keyOf(plane);
    const auto group = m_planes.find(key.refElement);
    if (group == m_planes.end())
        return ElementId();
    // Rounding can shift the number slightly, so for 1.53 the scan runs from 1.5299999 to
    // 1.5300001. Different frames may share a number, which is why the frames are compared below.
    for (auto at = group->second.lower_bound(key.number - kSlack);
         at != group->second.end() && at->first <= key.number + kSlack; ++at) {
        const auto* other = getADocument()->getElementAs<SketchPlane>(at->second);
        const bool isForUser =
            other && !other->isPlaceholder() && (!other->getGroupId().isValid() || other->getGroupId() == groupId);
        if (isForUser && other->getFrame().isEqual(plane.getFrame(), kVecTolerance) && refOf(*other) == refOf(plane))
            return at->second;
    }
    return ElementId();
}

void SketchPlaneIndex::insert(const SketchPlane* plane) {
    // The check of m_keys keeps a plane from being filed twice, for instance when complete meets
    // one that a callback has already entered.
    if (plane->isTransient() || plane->getSketchId_().isValid() || m_keys.count(plane->getId()))
        return;
    const Key key = keyOf(*plane);
    m_planes[key.refElement].emplace(key.number, plane->getId());
    m_keys.emplace(plane->getId(), key);
}

void SketchPlaneIndex::erase(ElementId id) {
    const auto entry = m_keys.find(id);
    if (entry == m_keys.end())
        return;
    // The stored key is used because the plane may have changed since or no longer exist. Several
    // planes can share a number, so the id picks the right entry.
    auto& group = m_planes[entry->second.refElement];
    const auto range = group.equal_range(entry->second.number);
    group.erase(std::find_if(range.first, range.second, [&](const auto& plane) { return plane.second == id; }));
    m_keys.erase(entry);
}

void SketchPlaneIndex::refile(const SketchPlane* plane) {
    erase(plane->getId());
    insert(plane);
}

void SketchPlaneIndex::rebuildAppInfoAfterUndo(const kvo::Set<ElementId>* back, const kvo::Set<ElementId>* gone) {
    for (ElementId id : gone ? *gone : kvo::Set<ElementId>())
        erase(id);
    for (ElementId id : back ? *back : kvo::Set<ElementId>())
        onElementReplaced(id, getADocument());
}

Err SketchPlaneIndex::onElementReplaced(ElementId id, ADocument* doc) {
    erase(id);
    if (const auto* plane = doc->getElementAs<SketchPlane>(id))
        insert(plane);
    return Err_Success;
}

Err SketchPlaneIndex::onElementDeletion(const Arr<ElementId>& ids, ADocument*) {
    for (ElementId id : ids)
        erase(id);
    return Err_Success;
}

GeomRef SketchPlaneIndex::refOf(const SketchPlane& plane) {
    const GeomRef* ref = plane.getRestrictedPlaneRefAccess().getPlaneRef()->getDefiningGeomRef();
    return ref ? *ref : GeomRef();
}

SketchPlaneIndex::Key SketchPlaneIndex::keyOf(const SketchPlane& plane) {
    const PlaneRef* ref = plane.getRestrictedPlaneRefAccess().getPlaneRef();
    Trf frame = plane.getFrame(), refFrame;
    if (!ref->isFree() && ref->getFrame(plane.getDocument(), &refFrame) == Err_Success)
        frame = refFrame.invert() * frame;
    const XYZ x = frame.getX(), y = frame.getY(), o = frame.getOrigin();
    // An identity frame gives 0.917 + 0.613 = 1.53, and raising its origin by 2 adds 1.346. As the
    // axes are weighted differently, a turned or reversed frame normally gets another number.
    return {ref->getRefElemId(), 0.917 * x.x + 1.313 * x.y + 0.731 * x.z + 1.117 * y.x + 0.613 * y.y + 1.523 * y.z +
                                     0.877 * o.x + 1.217 * o.y + 0.673 * o.z};
}

void SketchPlaneIndex::complete() {
    if (m_isComplete)
        return;
    m_isComplete = true;
    FilteredElementCollector collector(getADocument());
    collector.ofClass(SketchPlane::s_GetARunTimeClass()).allowElementsForUpgrade();
    for (const Element* element : collector.getElements())
        insert(static_cast<const SketchPlane*>(element));
}
