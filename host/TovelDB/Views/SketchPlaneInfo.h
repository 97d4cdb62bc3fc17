// The sketch plane in which each view draws at the moment.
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

    // -1 while the view has none. There is one for all design options.
    ElementId getCurSPId(const DBView* view, ElementId = ElementId(), ElementId = ElementId(), bool = true) const;
    void setCurSPId(const DBView* view, ElementId sketchPlaneId);
    bool isSketchPlaneAssocWithView(ElementId sketchPlaneId) const;
    // Grids are drawn by views only and are no elements.
    void appendAllSketchGrids(kvo::Set<ElementId>*) const {}

private:
    kvo::Map<ElementId, ElementId> m_planeByView;
};

const SketchPlaneInfo* getSketchPlaneInfo(const ADocument* doc);  // null when the document has none
SketchPlaneInfo* getOrCreateSketchPlaneInfo(ADocument* doc);
