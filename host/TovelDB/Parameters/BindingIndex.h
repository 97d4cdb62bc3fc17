// Knows which elements of a document have properties that follow a parameter.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Parameters/ParamUsers.h"

class BindingIndex : public AppInfo {
    A_CLASS(BindingIndex)
public:
    static const BindingIndex& get(const ADocument* doc);  // up to date; made on first request
    const kvo::Set<ElementId>& getBoundElements(ElementId paramId) const { return m_users.find(paramId); }

    // AppInfo
    int getInfoType() const override { return kInfoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override { m_users.onElementChanged(id); }

private:
    static constexpr int kInfoType = 1003;

    friend class AppInfo;
    BindingIndex();
    explicit BindingIndex(ADocument* doc);

    ParamUsers m_users;
};
