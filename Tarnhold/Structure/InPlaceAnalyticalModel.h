// The analytical model of an in-place component. It consists of the lines that were drawn with the component in
// analytical line styles; all settings are stored with the instance.
#pragma once

#include "Loadwise/AnalyticalModel.h"
#include "TovelDB/Regeneration/GeomStep.h"

class FamilyInstance;

// Copies the lines of the type to the position of the instance.
class AnalyticalModelFamilyInstanceNonStructuralGStep : public GeomStep {
    A_CLASS(AnalyticalModelFamilyInstanceNonStructuralGStep)
public:
    explicit AnalyticalModelFamilyInstanceNonStructuralGStep(Element* model) : GeomStep(model) {}

    const OwnerArr<GCurve>& getAnalyticalCurves() const { return m_analyticalCurves; }
    // Both pre-touch the model, and return false if there were no curves before and there are none now. The array
    // passed in is emptied.
    bool setAnalyticalCurves(OwnerArr<GCurve>& curves);
    bool clearAnalyticalCurves();

    // GeomStep
    int getGStepType() const override;
    void getParents(Arr<Atom>* parents) const override;
    Err regen(Element* model) override;
    void getNonBRepGeomPtrs(Arr<const GNode*>* nodes) const override;
    void dump(ADumpContext& out) const override;

private:
    AnalyticalModelFamilyInstanceNonStructuralGStep() = default;
    OwnerArr<GCurve> copyLinesOf(const FamilyInstance& instance, ElementId style);

    OwnerArr<GCurve> m_analyticalCurves;
};

class AnalyticalModelFamilyInstanceNonStructural : public AnalyticalModel {
    A_CLASS(AnalyticalModelFamilyInstanceNonStructural)
public:
    // The caller adds it to the document.
    static AnalyticalModelFamilyInstanceNonStructural* create(const FamilyInstance* instance);

    const FamilyInstance* getFamilyInstance() const;
    const AnalyticalModelFamilyInstanceNonStructuralGStep* getAnalyticalModelFamilyInstanceNonStructuralGStep() const;

    // Element
    void getAllAtoms(Arr<Atom>* atoms) const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;

    // AnalyticalQuestions
    int getAnalyzeAs_() const override { return AsDrawn; }
    bool isSingleCurve_() const override;
    bool isValidDirectionForProjection_(Direction direction) const override;
    bool isValidProjectionType_(Selector selector, Direction direction, Projection type) const override;
    bool isValidProjectionDatumPlane_(Direction, ElementId) const override { return true; }
    Projection getProjectionType_(Direction direction) const override;
    void setProjectionType_(Direction direction, Projection type) override;
    ElementId getProjectionDatumPlane_(Direction direction) const override;
    void setProjectionDatumPlane_(Direction direction, ElementId plane) override;
    ElementId translateAndMigrateAnalyticalProjection_(Direction, ElementId plane) override { return plane; }
    int getAlignmentMethod_(Direction direction) const override;
    bool canHaveRigidLinks_() const override;
    bool isValidRigidLinksOption_(RigidLinks option) const override;
    RigidLinks getRigidLinksOption_() const override;
    void setRigidLinksOption_(RigidLinks option) override;

protected:
    OwnerArr<GCurve> getCurvesImpl_(const AnalyticalModelOptions& options) const override;

private:
    AnalyticalModelFamilyInstanceNonStructural() = default;
    AnalyticalModelFamilyInstanceNonStructural(ADocument* doc, ElementId instance);
};
