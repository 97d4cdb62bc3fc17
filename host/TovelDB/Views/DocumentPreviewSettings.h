// Determines which view of a document is used for its preview image.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"

class DBView;

class DocumentPreviewSettings : public AppInfo {
    A_CLASS(DocumentPreviewSettings)
public:
    explicit DocumentPreviewSettings(ADocument* doc) : AppInfo(doc) {}
    int getInfoType() const override { return AppInfoType::PreviewSettings; }

    ElementId getPreviewDBViewID() const { return m_viewId; }  // -1 if none was selected
    void setPreviewDBViewID(ElementId viewId);
    // Recreates the image on the next save, even if the view hasn't changed.
    void setForceUpdatePreview(bool force);

    // Accepts 3D views, plans, elevations, sections and drafting views.
    static bool isViewIdValidForPreview(const ADocument* doc, ElementId viewId);
    // Whether the view is a better preview than the candidate. The type selected last is preferred, then 3D views,
    // plans and elevations. isFinal: no other view can be better.
    bool isBetterMatch4FSP(const DBView* view, ElementId candidateId, bool* isFinal) const;
    // The preferences store the type of the selected view, for documents that don't contain that view.
    bool needsUpdate4FSP_(ElementId viewId) const;
    void updatePrefs4FSP_(ElementId viewId);

    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;

protected:
    DocumentPreviewSettings() = default;

private:
    int getRank(const DBView* view) const;
    ViewType::Enum getKind(ElementId viewId) const;

    ElementId m_viewId;
    bool m_isUpdateForced = false;
    ViewType::Enum m_preferredKind = ViewType::None;
};
