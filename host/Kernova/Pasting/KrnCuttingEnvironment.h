// The base of all cutting environments. It knows the plane, the sketches and the like on which the cut was drawn, and
// finds others for them; every other parent it leaves to the classes below it.
#pragma once

#include "TovelDB/Pasting/CuttingEnvironment.h"
#include "TovelDB/Pasting/ElementCutting.h"

class SketchPlane;

class KrnCuttingEnvironment : public CuttingEnvironment {
    A_CLASS(KrnCuttingEnvironment)
public:
    KrnCuttingEnvironment(ADocument* doc, const DBView* view, ElementCutting* cutting);

    ElementCutting* getCutting() const { return m_cutting.get(); }
    ADocument* getDocument() const { return m_cutting ? m_cutting->getDocument() : nullptr; }  // of the cut

    // ---- On what the cut was drawn ------------------------------------------------------------------------------
    // A plane that is fixed is the same in the target when that is the same document; others are those of the view.
    // What was drawn in several planes keeps them, or gets free ones that lie like them.
    void setOldSketchPlane(const SketchPlane* plane, const Arr<ElementId>* samePlanes, bool isFixed);
    // Takes them from the parents of the cut. The map gets the planes of each element that lies in one (may be null).
    void processSketchPlaneAndSketchParents(ADocument* doc, const ElementCutting* cutting,
                                            kvo::Map<ElementId, kvo::Set<ElementId>>* planesOfElements, bool isFixed);
    bool isOldSketchPlaneId(ElementId id) const { return m_oldPlanes.count(id) || m_furtherPlanes.count(id); }
    bool isOldSketchId(ElementId id) const { return m_oldSketches.count(id) != 0; }
    // Of which every document has its own, such as types, phases and units.
    bool isOldGenericParent(ElementId id) const { return m_genericParents.count(id) != 0; }

    // ---- The new elements of the last paste ---------------------------------------------------------------------
    const Arr<ElementId>& getIdArr() const { return m_ids; }
    const Arr<ElementId>& getRequestedIdArr() const { return m_requestedIds; }  // whose originals were asked for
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
    // The new elements lie in the planes that were found for the old ones.
    Err updateGenericParents(ADocument* doc, const DBView* view);
    // From the plane of the view of the cut to that of another one, in which the copies look as their originals did.
    Trf getWayToView(const DBView* view) const;
    Err getViewTypeAndPlane(ViewType::Enum*, double*, double*, double*, double*) const override { return Err_Failure; }

private:
    ElementId keepPlane(ADocument* doc, ElementId planeId) const;

    WeakPointer<ElementCutting> m_cutting;
    kvo::Set<ElementId> m_oldPlanes;      // all in one plane
    kvo::Set<ElementId> m_furtherPlanes;  // in others
    ElementId m_oldPlaneId;
    bool m_isPlaneFixed = true;
    bool m_isInSeveralPlanes = false;
    kvo::Set<ElementId> m_oldSketches;
    kvo::Set<ElementId> m_genericParents;
    Arr<ElementId> m_ids;
    Arr<ElementId> m_requestedIds;
    ElementId m_newPlaneId;
};

// For curves that were copied without the sketch that they are in. There is no such environment: none.
struct CurveCutEnv {
    static Owner<CuttingEnvironment> createCurveCutEnv(ADocument*, const DBView*, ElementCutting*) { return nullptr; }
};
