// Columns and footings follow the grid lines they are on, and other components keep their distance from walls. This
// also applies when the grid line or wall is drawn after the component, or a grid line is moved to it.
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Datums/Ref.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Placement/AfterMoves.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/ChangedElements.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace {

// Lists the components that keep their distance, by type, because all components of a type follow either grid lines or
// walls. Collects changed elements and updates itself on the next query.
class DistanceKeepers : public AppInfo {
    A_CLASS(DistanceKeepers)
public:
    using IdsByType = kvo::Map<ElementId, kvo::Set<ElementId>>;
    using AppInfo::AppInfo;
    static const IdsByType& findAll(ADocument* doc) {
        auto* keepers = AppInfo::getOrCreate<DistanceKeepers>(doc, kInfoType);
        keepers->update();
        return keepers->m_ids;
    }

    int getInfoType() const override { return kInfoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override { m_changed.add(id); }

private:
    static constexpr int kInfoType = 1011;

    void update() {
        if (!m_isComplete) {
            m_ids.clear();
            m_types.clear();
            for (const ElementId id : getADocument()->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
                m_changed.add(id);
        }
        m_isComplete = false;  // until the end, which isn't reached if memory runs out
        for (const int number : m_changed.take()) {
            const ElementId id(number);
            if (const auto known = m_types.find(id); known != m_types.end()) {
                m_ids[known->second].erase(id);
                m_types.erase(known);
            }
            const auto* instance = getADocument()->getElementAs<FamilyInstance>(id);
            if (instance && instance->useOffsetPos())
                m_ids[m_types[id] = instance->getTypeId()].insert(id);
        }
        m_isComplete = true;
    }

    bool m_isComplete = false;  // false after reading from a file
    ChangedElements m_changed;
    IdsByType m_ids;
    kvo::Map<ElementId, ElementId> m_types;
};
A_CLASS_DEF(DistanceKeepers, AppInfo, A_CREATE)
A_FIELDS(DistanceKeepers, 1)

struct Neighbors {
    std::vector<Plane> grids;
    std::vector<GeomRef> walls;
};

bool liesOn(const Plane& plane, const Plane& other) {
    return vecIsNull(vecCross(plane.getNorm(), other.getNorm())) &&
           std::fabs(plane.signedDistance(other.getOrigin())) <= kVecTolerance;
}

Neighbors findNewOnes(const ADocument& doc) {
    Neighbors found;
    for (const auto& [id, former] : CommitRounds::getFormerElements(doc)) {
        const Element* now = doc.getElement(id);
        Plane plane, before;
        if (const auto* grid = asKindOf<Grid>(now); grid && !grid->getDatumPlane(&plane, nullptr, nullptr)) {
            const auto* formerGrid = asKindOf<Grid>(former);
            if (!formerGrid || formerGrid->getDatumPlane(&before, nullptr, nullptr) || !liesOn(before, plane))
                found.grids.push_back(plane);
        }
        if (!former && asKindOf<VWall>(now))
            found.walls.push_back(now->getWholeElementGeomRef());
    }
    return found;
}

// Whether the plane cuts the box.
bool crosses(const Plane& plane, const Outline& box) {
    double low = 1e30, high = -1e30;
    for (int i = 0; i < 8; ++i) {
        const double height = plane.signedDistance(box.getCorner(i));
        low = std::min(low, height);
        high = std::max(high, height);
    }
    return low <= kVecTolerance && high >= -kVecTolerance;
}

// Whether the instance is in front of the wall, not beyond its ends.
bool runsPast(const GeomRef& wall, const FamilyInstance& instance) {
    GLine line;
    XYZ foot;
    double param = 0.0;
    const Plane plane(instance.getTrf().getZ(), instance.getTrf().getOrigin());
    return GeomSegInPlaneRef(wall).getSeg(plane, instance.getDocument(), &line, ElementId()) == Err_Success &&
           line.projectPoint(instance.getComputedInstOrigin(), &foot, &param) == Err_Success &&
           param >= line.getEndParam(0) - kVecTolerance && param <= line.getEndParam(1) + kVecTolerance;
}

void meetGrids(ADocument* doc, const std::vector<Plane>& grids) {
    kvo::Set<ElementId> near;
    for (const Plane& grid : grids)
        DocumentJoinHandler::get(doc)->findAcross(grid, &near);
    for (const ElementId id : near) {
        auto* instance = doc->getElementAs<FamilyInstance>(id);
        Outline box;
        if (instance && instance->useOffsetPos() && instance->hasMoveWithGridParam() && instance->getBBox(&box) &&
            std::ranges::any_of(grids, [&](const Plane& grid) { return crosses(grid, box); }))
            instance->updateOffsetPos(doc, false, nullptr);
    }
}
void meetWalls(ADocument* doc, const std::vector<GeomRef>& walls) {
    for (const auto& [typeId, ids] : DistanceKeepers::findAll(doc)) {
        const auto* first = ids.empty() ? nullptr : doc->getElementAs<FamilyInstance>(*ids.begin());
        if (!first || first->hasMoveWithGridParam())
            continue;
        for (const ElementId id : ids)
            if (auto* instance = doc->getElementAs<FamilyInstance>(id);
                instance->getNumOffsetPos() < 2 &&
                std::ranges::any_of(walls, [&](const GeomRef& wall) { return runsPast(wall, *instance); }))
                instance->updateOffsetPos(doc, false, nullptr);
    }
}

// Distances that an instance already keeps aren't changed. Some grid lines follow others, so their final positions are
// only known after regeneration. The next call may move the new neighbours.
void meetNewNeighbors(ADocument* doc) {
    if (doc->getOwnerFamilyBase())
        return;
    const DocTransactions::LatestChanges latest(&doc->getTransactions());
    const Neighbors neighbors = findNewOnes(*doc);
    if (!neighbors.grids.empty())
        meetGrids(doc, neighbors.grids);
    if (!neighbors.walls.empty())
        meetWalls(doc, neighbors.walls);
}
const RegisterSettledCheck kMeetNewNeighbors(meetNewNeighbors, RegisterSettledCheck::Changes::AlsoMembers);

// Group members only follow their group. Once ungrouped, they keep their distance from neighbours again.
void measureNewMembers(ADocument* doc) {
    for (const auto& [id, former] : CommitRounds::getFormerElements(*doc)) {
        auto* instance = doc->getElementAs<FamilyInstance>(id);
        if (!instance || !instance->useOffsetPos())
            continue;
        const bool wasMember = former && former->getGroupId().isValid();
        if (instance->isElementGroupMember() ? instance->getNumOffsetPos() > 0 : wasMember)
            instance->updateOffsetPos(doc, false, nullptr);
    }
}
const RegisterSettledCheck kMeasureNewMembers(measureNewMembers, RegisterSettledCheck::Changes::AlsoMembers);

// A copy has other grid lines and walls around it than its original.
void measureCopiedNeighbors(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (const ElementId id : copies)
        if (auto* copy = doc->getElementAs<FamilyInstance>(id); copy && copy->getNumOffsetPos() > 0)
            measureAfterMoves(copy);
}
const RegisterCopyRepair kMeasureCopiedNeighbors(measureCopiedNeighbors);

}  // namespace
