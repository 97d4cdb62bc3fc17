// The geometry step with the analytical line of a structural member and the rigid links at its ends and along it. It is
// the first step of the member's analytical model; the member's AnalyticalHelper computes the line.
#pragma once

#include "Formex/CurveLoop.h"
#include "Loadwise/AnalyticalOutline.h"
#include "Ostrel/ADumpContext.h"
#include "Pictal/GCurve.h"
#include "Pictal/Pick.h"
#include "Structure/StructureEnumerations.h"
#include "TovelDB/Regeneration/GeomStep.h"

class AnalyticalHelper;
class AnalyticalModel;
class Cell;
class ClassUpgradeContext;
class FamilyInstance;
class GLine;

// The name dates from when only footings had an analytical model.
class AnalyticalIsolatedFoundationGStep : public GeomStep {
    A_CLASS(AnalyticalIsolatedFoundationGStep)
public:
    // `model` is an analytical model whose physical element has a helper.
    explicit AnalyticalIsolatedFoundationGStep(Element* model);
    static const AnalyticalIsolatedFoundationGStep* find(const Element* element);  // null if the element has none

    // ---- The line. Setters take ownership, pre-touch the element, and clear with null ----------------------------
    const GCurve* getAnalyticalCurve() const { return m_analyticalCurve.get(); }
    const GLine* getAnalyticalLine() const;  // null if it isn't straight
    bool isLinear() const { return getAnalyticalLine() != nullptr; }
    void setAnalyticalCurve(GCurve* curve);
    bool hasAnalyticalCurve() const { return m_hasAnalyticalCurve; }
    void setHasAnalyticalCurve(bool has);
    void makeNonAnalytical();  // drops all curves

    // ---- Rigid links ---------------------------------------------------------------------------------------------
    const GCurve* getRigidLinkEnd(RigidLinksOptions::Enum end) const;
    void setRigidLinkEnd(RigidLinksOptions::Enum end, Owner<GCurve>* curve);
    void addRigidLinkMiddleCurve(GCurve* curve);
    void clearRigidLinkMiddleCurves();
    int getRigidLinkMiddleNum() const { return m_rigidLinkMiddles.size(); }
    const GCurve* getRigidLinkMiddleCurve(int index) const;  // null if out of range

    // ---- Other shapes --------------------------------------------------------------------------------------------
    void setSegmentedCurves(GCurve* start, GCurve* mid, GCurve* end);
    const GCurve* getSegmentedCurveStart() const { return m_segmentedCurveStart.get(); }
    const GCurve* getSegmentedCurveMid() const { return m_segmentedCurveMid.get(); }
    const GCurve* getSegmentedCurveEnd() const { return m_segmentedCurveEnd.get(); }
    void setTessellatedLoop(CurveLoop* loop);
    const CurveLoop* getTessellatedLoop() const { return m_oTessLoop.get(); }
    // Copies with the ids of the originals. Err_InvalidInput: no array; Err_NotFound: no loop, or an empty one.
    Err extractTessellatedCurves(OwnerArr<GCurve>* curves) const;
    void getAnalyticalCurvesForAPI(OwnerArr<GCurve>* curves) const;  // appends to the array
    int getAnalyticalShapeTag() const { return m_analyticalShapeTag; }
    void setAnalyticalShapeTag(int tag);

    // ---- What the last regeneration changed ----------------------------------------------------------------------
    const AnalyticalOutline* getAnalyticalOutline() const { return m_outline.get(); }
    void setAnalyticalOutline(Owner<AnalyticalOutline>& outline) { m_outline = std::move(outline); }
    // The element has become permanent, so the next regeneration reports all of it as changed.
    bool getNoLongerTransient() const { return m_bNoLongerTransient; }
    void setNoLongerTransient(bool set);

    // ---- Older documents -----------------------------------------------------------------------------------------
    const Pick* getTargetPickForUpgrade(int end) const;
    void getOffsetForUpgrade(int end, XYZOut offset) const;
    void upgradeVersion(const FamilyInstance* instance);
    // For documents that stored the step with the member itself: creates an equivalent one for the model.
    void getAnalyticalModelGStepAndCells(AnalyticalModel* model, Owner<GeomStep>& step, OwnerArr<Cell>& cells) const;

    // GeomStep
    int getGStepType() const override;
    void getParents(Arr<Atom>* parents) const override;
    void getOrderOnlyParents(Arr<Atom>* parents) const override;
    Err regen(Element* model) override;
    void getNonBRepGeomPtrs(Arr<const GNode*>* nodes) const override;
    void dump(ADumpContext& out) const override;

private:
    AnalyticalIsolatedFoundationGStep();
    Owner<AnalyticalHelper> makeHelper() const;
    void preTouchElement() const;
    template <class T>
    void replace(Owner<T>& stored, T* value);
    static void dropLinks(AnalyticalIsolatedFoundationGStep& step, const ClassUpgradeContext& context);
    static void dropSegments(AnalyticalIsolatedFoundationGStep& step, const ClassUpgradeContext& context);

    Owner<CurveLoop> m_oTessLoop;
    Owner<GCurve> m_analyticalCurve;
    Owner<GCurve> m_rigidLinkHead;
    Owner<GCurve> m_rigidLinkTail;
    OwnerArr<GCurve> m_rigidLinkMiddles;
    Owner<Pick> m_analyticalPick[2];  // these two: where the ends were projected to in old documents
    XYZ m_analyticalOffset[2];
    int m_analyticalShapeTag = -1;
    bool m_hasAnalyticalCurve = true;
    bool m_bNoLongerTransient = false;
    Owner<GCurve> m_segmentedCurveStart;
    Owner<GCurve> m_segmentedCurveMid;
    Owner<GCurve> m_segmentedCurveEnd;
    Owner<AnalyticalOutline> m_outline;  // not stored
};

// Creates the instance's analytical model after the regeneration if it should have one and doesn't.
void requestAnalyticalModel(const FamilyInstance& instance);
