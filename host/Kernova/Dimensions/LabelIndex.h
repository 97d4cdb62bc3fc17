// Knows which dimensions and arrays of a document the parameters label.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Parameters/ParamUsers.h"

class LabelIndex : public AppInfo {
    A_CLASS(LabelIndex)
public:
    static LabelIndex* get(ADocument* doc);  // made on first request
    const kvo::Set<ElementId>& find(ElementId paramId);

    // AppInfo
    int getInfoType() const override { return kInfoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override { m_users.onElementChanged(id); }

private:
    static constexpr int kInfoType = 1004;

    friend class AppInfo;
    LabelIndex();
    explicit LabelIndex(ADocument* doc);

    ParamUsers m_users;
};
