// Whether the document is recording elements created for a preview. They are deleted again, so they don't cause
// refusals or warnings.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"

class PreviewTempElementsTracking : public AppInfo {
    A_CLASS(PreviewTempElementsTracking)
public:
    explicit PreviewTempElementsTracking(ADocument* doc) : AppInfo(doc) {}
    static bool isOn(const ADocument& doc);
    int getInfoType() const override { return AppInfoType::PreviewElements; }
    bool isTracking() const { return m_isTracking; }
    void setTracking(bool isTracking) { m_isTracking = isTracking; }

protected:
    PreviewTempElementsTracking() = default;

private:
    bool m_isTracking = false;
};
