// The geometry step that holds the line by which a structural member is analysed, with the rigid links at its ends and
// along it. It is the first step of the member's analytical model; what the line is, the member's AnalyticalHelper
// knows.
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

// The name is from the time when only footings had one.
class AnalyticalIsolatedFoundationGStep : public GeomStep {
    A_CLASS(AnalyticalIsolatedFoundationGStep)
public:
    // Of an analytical model, whose physical element must have a helper.
    explicit AnalyticalIsolatedFoundationGStep(Element* model);
    static const AnalyticalIsolatedFoundationGStep* find(const Element* element);  // null: it has none

    // ---- The line. Setters take over what they are given, pre-touch the element, and clear with null -------------
    const GCurve* getAnalyticalCurve() const { return m_analyticalCurve.get(); }
    const GLine* getAnalyticalLine() const;  // null when it is no straight one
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
    const GCurve* getRigidLinkMiddleCurve(int index) const;  // null for an index that is none

    // ---- Other shapes --------------------------------------------------------------------------------------------
    void setSegmentedCurves(GCurve* start, GCurve* mid, GCurve* end);
    const GCurve* getSegmentedCurveStart() const { return m_segmentedCurveStart.get(); }
    const GCurve* getSegmentedCurveMid() const { return m_segmentedCurveMid.get(); }
    const GCurve* getSegmentedCurveEnd() const { return m_segmentedCurveEnd.get(); }
    void setTessellatedLoop(CurveLoop* loop);
    const CurveLoop* getTessellatedLoop() const { return m_oTessLoop.get(); }
    // Copies with the ids of the originals. Err_InvalidInput: no array; Err_NotFound: no loop, or an empty one.
    Err extractTessellatedCurves(OwnerArr<GCurve>* curves) const;
    void getAnalyticalCurvesForAPI(OwnerArr<GCurve>* curves) const;  // added to those that are there
    int getAnalyticalShapeTag() const { return m_analyticalShapeTag; }
    void setAnalyticalShapeTag(int tag);

    // ---- What the last regeneration changed ----------------------------------------------------------------------
    const AnalyticalOutline* getAnalyticalOutline() const { return m_outline.get(); }
    void setAnalyticalOutline(Owner<AnalyticalOutline>& outline) { m_outline = std::move(outline); }
    // The element has become permanent: the next regeneration tells of all of it.
    bool getNoLongerTransient() const { return m_bNoLongerTransient; }
    void setNoLongerTransient(bool set);

    // ---- Older documents -----------------------------------------------------------------------------------------
    const Pick* getTargetPickForUpgrade(int end) const;
    void getOffsetForUpgrade(int end, XYZOut offset) const;
    void upgradeVersion(const FamilyInstance* instance);
    // The step belongs to the member itself; the model gets one like it.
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
    Owner<Pick> m_analyticalPick[2];  // these two: where the ends of old documents were led
    XYZ m_analyticalOffset[2];
    int m_analyticalShapeTag = -1;
    bool m_hasAnalyticalCurve = true;
    bool m_bNoLongerTransient = false;
    Owner<GCurve> m_segmentedCurveStart;
    Owner<GCurve> m_segmentedCurveMid;
    Owner<GCurve> m_segmentedCurveEnd;
    Owner<AnalyticalOutline> m_outline;  // not stored
};

// After the regeneration the instance gets an analytical model, if it should have one and has none.
void requestAnalyticalModel(const FamilyInstance& instance);
