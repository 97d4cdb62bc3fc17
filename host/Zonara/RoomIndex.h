// Knows where the rooms of a document lie, so that a question about a point asks only those around it. It is told of
// every element that changes and looks at the rooms among them when it is asked.
#pragma once

#include "Kernova/Curves/PlanIndex.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/ChangedElements.h"

class RoomElem;

class RoomIndex : public AppInfo {
    A_CLASS(RoomIndex)
public:
    // Those whose floor may lie below or above the point, in ascending order.
    static Arr<const RoomElem*> findRoomsNear(const ADocument* doc, const XYZ& point);
    static Arr<const RoomElem*> findRoomsNear(const ADocument* doc, const Outline& place);

    // AppInfo
    int getInfoType() const override { return kInfoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override { m_changed.add(id); }

private:
    static constexpr int kInfoType = 1010;

    RoomIndex() = default;
    using AppInfo::AppInfo;
    friend class AppInfo;
    void update();

    bool m_isComplete = false;  // not when it was read from a file
    ChangedElements m_changed;
    kvo::Map<ElementId, Outline> m_places;
    PlanIndex<ElementId> m_index;
};
