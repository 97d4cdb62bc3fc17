// Which elements of a document have properties that follow a parameter. It is told of every element that changes, comes or
// goes, and looks at those when it is asked, so that undo, copies and reloading need nothing of their own.
#pragma once

#include "TovelDB/AppInfo.h"
#include "TovelDB/ChangedElements.h"

#include <unordered_map>

class BindingIndex : public AppInfo {
    A_CLASS(BindingIndex)
public:
    static const BindingIndex& get(const ADocument* doc);  // up to date; made on first request
    const kvo::Set<ElementId>& getBoundElements(ElementId paramId) const;

    // AppInfo
    int getInfoType() const override { return InfoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override { m_changed.add(id); }

private:
    static constexpr int InfoType = 1003;

    BindingIndex() = default;
    using AppInfo::AppInfo;
    void update();
    void lookAt(ElementId elementId);

    bool m_isComplete = false;  // not when it was read from a file
    ChangedElements m_changed;
    std::unordered_map<int, kvo::Set<ElementId>> m_paramsByElement;
    kvo::Map<ElementId, kvo::Set<ElementId>> m_elementsByParam;
};
