#include "TovelDB/Project/PreviewTempElementsTracking.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(PreviewTempElementsTracking, AppInfo, A_CREATE)
A_FIELDS(PreviewTempElementsTracking, 0)

bool PreviewTempElementsTracking::isOn(const ADocument& doc) {
    const auto* tracking =
        asKindOf<const PreviewTempElementsTracking>(AppInfo::getAppInfo(&doc, AppInfoType::PreviewElements));
    return tracking && tracking->isTracking();
}
