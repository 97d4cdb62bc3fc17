// Which view of a document supplies its preview image.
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

    ElementId getPreviewDBViewID() const { return m_viewId; }  // -1 until one is chosen
    void setPreviewDBViewID(ElementId viewId);
    // The image is made again with the next save, though nothing in the view changed.
    void setForceUpdatePreview(bool force);

    // A placed view of the model: three-dimensional, a plan, an elevation or a section, or a drafting view.
    static bool isViewIdValidForPreview(const ADocument* doc, ElementId viewId);
    // Whether the view suits a preview better than the candidate. The kind that was chosen last comes first, then
    // three-dimensional views, plans and elevations. isFinal: none can suit better.
    bool isBetterMatch4FSP(const DBView* view, ElementId candidateId, bool* isFinal) const;
    // The preferences keep the kind of the chosen view, for documents in which that view does not exist.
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
