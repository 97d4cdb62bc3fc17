// Information about the views of a document.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"

class DBViewInfo : public AppInfo {
    A_CLASS(DBViewInfo)
public:
    explicit DBViewInfo(ADocument* doc) : AppInfo(doc) {}
    int getInfoType() const override { return AppInfoType::ViewInfo; }

    // The view that lists the document's contents (DBViewProject).
    ElementId getProjectViewId() const { return m_projectViewId; }
    void setProjectViewId(ElementId viewId);

    Err onElementAddition(ElementId id, ADocument* doc) override;
    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;

protected:
    DBViewInfo() = default;

private:
    ElementId m_projectViewId;
};
