// Knows where the rooms of a document lie, so that a question about a point asks only those around it.
#pragma once

#include "Kernova/Curves/ElementPlaces.h"
#include "Ostrel/Arr.h"
#include "TovelDB/Document/AppInfo.h"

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
    void onElementChanged(ElementId id) override { m_places.elementChanged(id); }

private:
    static constexpr int kInfoType = 1010;

    RoomIndex() = default;
    using AppInfo::AppInfo;
    friend class AppInfo;
    static Outline getPlace(const Element& element);

    ElementPlaces m_places{getPlace};
};
