// Knows the planes and levels of each family, and the dimensions that may tie them. Most dimensions hold an outline to
// a plane, which ties nothing: those are left out, as one regeneration goes through all others several times.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Parameters/ParamUsers.h"

class PlaneTies : public AppInfo {
    A_CLASS(PlaneTies)
public:
    static PlaneTies* get(ADocument* doc);  // made on first request
    const kvo::Set<ElementId>& find(ElementId familyId);

    // AppInfo
    int getInfoType() const override { return kInfoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void onElementChanged(ElementId id) override { m_members.onElementChanged(id); }

private:
    static constexpr int kInfoType = 1007;

    friend class AppInfo;
    PlaneTies();
    explicit PlaneTies(ADocument* doc);

    ParamUsers m_members;  // by family
};
