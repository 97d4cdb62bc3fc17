// Whether the document records the elements that it is given for the sake of a preview. They go again, so nothing is
// refused or complained of on their account.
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
