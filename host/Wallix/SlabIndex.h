// Knows where the floors, ceilings and roofs of a document lie, so that a question about a point asks only those above
// and below it.
#pragma once

#include "Kernova/Curves/ElementPlaces.h"
#include "Ostrel/Arr.h"
#include "TovelDB/Document/AppInfo.h"

class SketchedHost;

class SlabIndex : public AppInfo {
    A_CLASS(SlabIndex)
public:
    // Those whose box has the point in plan, in ascending order.
    static Arr<const SketchedHost*> findAt(const ADocument* doc, const XYZ& point);

    // AppInfo
    int getInfoType() const override { return kInfoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override { m_places.elementChanged(id); }

private:
    static constexpr int kInfoType = 1012;

    SlabIndex() = default;
    using AppInfo::AppInfo;
    friend class AppInfo;
    static Outline getPlace(const Element& element);

    ElementPlaces m_places{getPlace};
};
