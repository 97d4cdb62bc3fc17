// The current sketch plane of each view.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"

class DBView;

class SketchPlaneInfo : public AppInfo {
    A_CLASS(SketchPlaneInfo)
public:
    using AppInfo::AppInfo;
    int getInfoType() const override { return AppInfoType::SketchPlaneInfo; }
    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;

    // -1 if the view has none. All design options use the same plane.
    ElementId getCurSPId(const DBView* view, ElementId = ElementId(), ElementId = ElementId(), bool = true) const;
    void setCurSPId(const DBView* view, ElementId sketchPlaneId);
    bool isSketchPlaneAssocWithView(ElementId sketchPlaneId) const;
    // Does nothing, because grids are only drawn by views and aren't elements.
    void appendAllSketchGrids(kvo::Set<ElementId>*) const {}

private:
    kvo::Map<ElementId, ElementId> m_planeByView;
};

const SketchPlaneInfo* getSketchPlaneInfo(const ADocument* doc);  // null if the document has none
SketchPlaneInfo* getOrCreateSketchPlaneInfo(ADocument* doc);
