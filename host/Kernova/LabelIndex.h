// Knows which dimensions and arrays of a document the parameters label. It is told of every element that changes and
// looks at those when it is asked.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/AppInfo.h"
#include "TovelDB/ChangedElements.h"

class LabelIndex : public AppInfo {
    A_CLASS(LabelIndex)
public:
    static LabelIndex* get(ADocument* doc);  // made on first request
    const kvo::Set<ElementId>& find(ElementId paramId);

    // AppInfo
    int getInfoType() const override { return InfoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override { m_changed.add(id); }

private:
    static constexpr int InfoType = 1004;

    LabelIndex() = default;
    using AppInfo::AppInfo;
    void update();
    void lookAt(ElementId id);

    bool m_isComplete = false;  // not when it was read from a file
    ChangedElements m_changed;
    kvo::Map<ElementId, Arr<ElementId>> m_labels;  // by element
    kvo::Map<ElementId, kvo::Set<ElementId>> m_labeled;
};
