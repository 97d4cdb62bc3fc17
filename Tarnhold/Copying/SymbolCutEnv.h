// For types copied on their own, with everything that they need. Existing families of the target are kept.
#pragma once

#include "Copying/ViewMapping.h"
#include "Kernova/Pasting/KrnCuttingEnvironment.h"

class SymbolCutEnv : public KrnCuttingEnvironment {
    A_CLASS(SymbolCutEnv)
public:
    SymbolCutEnv(ADocument* doc, const DBView* view, ElementCutting* cutting)
        : KrnCuttingEnvironment(doc, view, cutting), m_pDocument(doc) {}
    // Null if the cut depends on something that is neither copied nor available in every document.
    static Owner<SymbolCutEnv> createSymbolCutEnv(ADocument* doc, const DBView* view, ElementCutting* cutting);
    // Whether the parent is a level, or the plane or a view of the cut, which are replaced in the target. `environment`
    // may be null.
    static bool isAllowedSpecialSymbolParent(const Element* parent, const ElementCutting* cutting,
                                             const SymbolCutEnv* environment);
    const kvo::Set<LevelCutDBViewInfo>& getDBViewInfos() const { return m_dbViewInfos; }  // found by the last paste

    Err doInitialPasteWithTrf(ADocument* doc, WeakPointer<DBView> view, double* point, ClipboardType::Enum clipboard,
                              bool mayCreateLevels, const kvo::Map<ElementId, ElementId>* initialIds,
                              const PreservationFlags& flags, const Trf& trf, const Trf& viewTrf,
                              ElementId sketchPlaneId, const CopyPasteOptions& options, Arr<ElementId>* pastedIds,
                              kvo::Map<ElementId, ElementId>* newToOld) override;
    Err mapParents(ADocument* doc, const DBView* view, bool mayCreateLevels, ElementId sketchPlaneId,
                   const kvo::Set<ElementId>& parents, ParentMappingForPaste* mapping) override;
    Err moveToNewPlane(ADocument* doc, const DBView* view, const Trf& trf) override;

private:
    bool canFollow(const Element& copy, const kvo::Set<ElementId>& nonModelViews, kvo::Set<ElementId>* accepted) const;
    bool canParentFollow(const Element& copy, ElementId parentId) const;
    bool acceptParents();
    Err findParents(ADocument* doc, const DBView* view, const CopyPasteOptions& options,
                    ParentMappingForPaste* mapping);
    Err touchPasted(ADocument* doc) const;

    ADocument* m_pDocument;
    kvo::Set<LevelCutDBViewInfo> m_dbViewInfos;
    kvo::Set<ElementId> m_newViewIds;
};
