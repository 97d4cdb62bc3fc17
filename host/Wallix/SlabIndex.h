// Knows where the floors, ceilings and roofs of a document lie, so that a question about a point asks only those above
// and below it. It is told of every element that changes and looks at the slabs among them when it is asked.
#pragma once

#include "Kernova/Curves/PlanIndex.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/ChangedElements.h"

class SketchedHost;

class SlabIndex : public AppInfo {
    A_CLASS(SlabIndex)
public:
    // Those whose box has the point in plan, in ascending order.
    static Arr<const SketchedHost*> findAt(const ADocument* doc, const XYZ& point);

    // AppInfo
    int getInfoType() const override { return kInfoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override { m_changed.add(id); }

private:
    static constexpr int kInfoType = 1012;

    SlabIndex() = default;
    using AppInfo::AppInfo;
    friend class AppInfo;
    void update();

    bool m_isComplete = false;  // not when it was read from a file
    ChangedElements m_changed;
    kvo::Map<ElementId, Outline> m_places;
    PlanIndex<ElementId> m_index;
};
