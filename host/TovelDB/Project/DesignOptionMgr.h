// The design options of a document. There is one main model and no alternative to it.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"

class DesignOptionMgr : public AppInfo {
    A_CLASS(DesignOptionMgr)
public:
    using AppInfo::AppInfo;
    int getInfoType() const override { return AppInfoType::DesignOptions; }
    // -2 stands for the main model.
    ElementId getActiveOption() const { return ElementId(-2); }
};
