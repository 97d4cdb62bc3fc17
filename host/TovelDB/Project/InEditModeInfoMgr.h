// Remembers the instance whose in-place or ad hoc family is being edited.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"

class InEditModeInfoMgr : public AppInfo {
    A_CLASS(InEditModeInfoMgr)
public:
    using AppInfo::AppInfo;
    int getInfoType() const override { return AppInfoType::InEditMode; }
    ElementId getEditedInstanceId() const { return m_editedInstanceId; }
    void setEditedInstanceId(ElementId id);

private:
    ElementId m_editedInstanceId;
};
