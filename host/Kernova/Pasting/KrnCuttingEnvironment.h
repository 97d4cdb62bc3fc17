// The base of all cutting environments. It finds replacements for the planes and sketches on which the copied elements
// were drawn; derived classes handle all other parents.
#pragma once

#include "TovelDB/Pasting/CuttingEnvironment.h"
#include "TovelDB/Pasting/ElementCutting.h"

class SketchPlane;

class KrnCuttingEnvironment : public CuttingEnvironment {
    A_CLASS(KrnCuttingEnvironment)
public:
    KrnCuttingEnvironment(ADocument* doc, const DBView* view, ElementCutting* cutting);

    ElementCutting* getCutting() const { return m_cutting.get(); }
    ADocument* getDocument() const { return m_cutting ? m_cutting->getDocument() : nullptr; }  // the source document

    // ---- Planes and sketches of the copied elements -------------------------------------------------------------
    // A fixed plane is reused when pasting into the same document; otherwise the plane of the target view is used.
    // Elements drawn in several planes keep them, or get free planes in the same positions.
    void setOldSketchPlane(const SketchPlane* plane, const Arr<ElementId>* samePlanes, bool isFixed);
    // Collects them from the parents of the copied elements. The map, which may be null, receives the planes of each
    // element that is in one.
    void processSketchPlaneAndSketchParents(ADocument* doc, const ElementCutting* cutting,
                                            kvo::Map<ElementId, kvo::Set<ElementId>>* planesOfElements, bool isFixed);
    bool isOldSketchPlaneId(ElementId id) const { return m_oldPlanes.count(id) || m_furtherPlanes.count(id); }
    bool isOldSketchId(ElementId id) const { return m_oldSketches.count(id) != 0; }
    // Parents that exist in every document, such as types, phases and units.
    bool isOldGenericParent(ElementId id) const { return m_genericParents.count(id) != 0; }

    // ---- Elements created by the last paste ---------------------------------------------------------------------
    const Arr<ElementId>& getIdArr() const { return m_ids; }
    const Arr<ElementId>& getRequestedIdArr() const { return m_requestedIds; }  // copies of requested elements
    void addRequestedId(ElementId id) { m_requestedIds.push_back(id); }
    void clearArrays();

    // CuttingEnvironment
    void dump(ADumpContext& out) const override;
    ElementId getSketchPlaneIdForPaste(ADocument* doc, const DBView* view) const override;
    Err doInitialPasteWithTrf(ADocument* doc, WeakPointer<DBView> view, double* point, ClipboardType::Enum clipboard,
                              bool mayCreateLevels, const kvo::Map<ElementId, ElementId>* initialIds,
                              const PreservationFlags& flags, const Trf& trf, const Trf& viewTrf,
                              ElementId sketchPlaneId, const CopyPasteOptions& options, Arr<ElementId>* pastedIds,
                              kvo::Map<ElementId, ElementId>* newToOld) override;
    Err finishPaste(ADocument* doc, const DBView* view) override;
    Err suggestedOrigin(Trf*) const override { return Err_NotApplicable; }
    Err mapParents(ADocument* doc, const DBView* view, bool mayCreateLevels, ElementId sketchPlaneId,
                   const kvo::Set<ElementId>& parents, ParentMappingForPaste* mapping) override;
    Err moveToNewPlane(ADocument* doc, const DBView* view, const Trf& trf) override;
    Err doTranslationIfAny(ADocument*, const DBView*, bool) override { return Err_Success; }
    void setLevelId(ElementId) override {}

protected:
    // Moves the new elements to the planes found for the old ones.
    Err updateGenericParents(ADocument* doc, const DBView* view);
    // The transform from the plane of the source view to that of another one. Copies look there as their originals did.
    Trf getTransformToView(const DBView* view) const;
    Err getViewTypeAndPlane(ViewType::Enum*, double*, double*, double*, double*) const override { return Err_Failure; }

private:
    ElementId keepPlane(ADocument* doc, ElementId planeId) const;

    WeakPointer<ElementCutting> m_cutting;
    kvo::Set<ElementId> m_oldPlanes;      // all in the same plane
    kvo::Set<ElementId> m_furtherPlanes;  // in other planes
    ElementId m_oldPlaneId;
    bool m_isPlaneFixed = true;
    bool m_isInSeveralPlanes = false;
    kvo::Set<ElementId> m_oldSketches;
    kvo::Set<ElementId> m_genericParents;
    Arr<ElementId> m_ids;
    Arr<ElementId> m_requestedIds;
    ElementId m_newPlaneId;
};

// Would handle curves copied without their sketch. Not supported, so there is no environment.
struct CurveCutEnv {
    static Owner<CuttingEnvironment> createCurveCutEnv(ADocument*, const DBView*, ElementCutting*) { return nullptr; }
};
