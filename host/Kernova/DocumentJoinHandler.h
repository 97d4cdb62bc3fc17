// Knows where the driven curves of a document lie, so that joining asks only what is near. It is told of every element
// that changes and looks at those when it is asked.
#pragma once

#include "Kernova/PlanIndex.h"
#include "TovelDB/AppInfo.h"
#include "TovelDB/ChangedElements.h"

class DocumentJoinHandler : public AppInfo {
    A_CLASS(DocumentJoinHandler)
public:
    static DocumentJoinHandler* get(ADocument* doc);  // made on first request

    // The box of the driving curve with its width; empty without a curve.
    static Outline getPlace(const Element& element);

    void findAll(kvo::Set<ElementId>* ids);
    void findNear(const Outline& place, kvo::Set<ElementId>* ids);

    // AppInfo
    int getInfoType() const override { return InfoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override { m_changed.add(id); }

private:
    static constexpr int InfoType = 1002;

    DocumentJoinHandler() = default;
    using AppInfo::AppInfo;
    void update();

    bool m_isComplete = false;  // not when it was read from a file
    ChangedElements m_changed;
    kvo::Map<ElementId, Outline> m_places;
    PlanIndex<ElementId> m_index;
};
