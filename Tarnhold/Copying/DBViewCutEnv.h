// For elements that belong to one view, such as the contents of a drafting view: they are pasted into the current view.
#pragma once

#include "Kernova/Pasting/KrnCuttingEnvironment.h"
#include "Ostrel/XYZ.h"

class DBViewCutEnv : public KrnCuttingEnvironment {
    A_CLASS(DBViewCutEnv)
public:
    DBViewCutEnv(ADocument* doc, const DBView* view, ElementCutting* cutting);
    // Null if the elements belong to several views, or to none.
    static Owner<DBViewCutEnv> createDBViewCutEnv(ADocument* doc, const DBView* view, ElementCutting* cutting);

    // These describe the view of the cut.
    const XYZ& getOrigin() const { return m_origin; }
    const XYZ& getHorizontal() const { return m_horizontal; }
    const XYZ& getVertical() const { return m_vertical; }
    const XYZ& getProject() const { return m_project; }
    ViewType::Enum getViewType() const { return m_viewType; }

    Err mapParents(ADocument* doc, const DBView* view, bool mayCreateLevels, ElementId sketchPlaneId,
                   const kvo::Set<ElementId>& parents, ParentMappingForPaste* mapping) override;
    Err moveToNewPlane(ADocument* doc, const DBView* view, const Trf& trf) override;
    void setLevelId(ElementId levelId) override { m_levelId = levelId; }
    // If only another level or project was chosen, the copies are placed in the corresponding view.
    Err doInitialPasteWithTrf(ADocument* doc, WeakPointer<DBView> view, double* point, ClipboardType::Enum clipboard,
                              bool mayCreateLevels, const kvo::Map<ElementId, ElementId>* initialIds,
                              const PreservationFlags& flags, const Trf& trf, const Trf& viewTrf,
                              ElementId sketchPlaneId, const CopyPasteOptions& options, Arr<ElementId>* pastedIds,
                              kvo::Map<ElementId, ElementId>* newToOld) override;

protected:
    Err getViewTypeAndPlane(ViewType::Enum* type, double* origin, double* horizontal, double* vertical,
                            double* project) const override;

private:
    const DBView* findViewOfCut(ADocument* doc, const DBView* view) const;
    bool canAllTakePart() const;
    DBView* findViewFor(ADocument* doc) const;
    bool isHandledByBase(ElementId parent) const {
        return isOldGenericParent(parent) || isOldSketchId(parent) || isOldSketchPlaneId(parent);
    }

    XYZ m_origin;
    XYZ m_horizontal;
    XYZ m_vertical;
    XYZ m_project;
    ViewType::Enum m_viewType = ViewType::None;
    ElementId m_levelOfViewId, m_levelId;
};
