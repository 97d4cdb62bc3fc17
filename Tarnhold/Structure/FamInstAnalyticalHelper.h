// What components know about the lines by which they are analysed: the base of the helpers for members and footings. It
// writes the results into the step and tells what a regeneration has changed.
//
// The geometry of the ends (the planes into which a line is moved, and fitting a curve between two points) is in
// AnalyticalProjection.cpp.
#pragma once

#include "Loadwise/AnalyticalHelper.h"
#include "Ostrel/VecOps.h"
#include "Structure/StructureEnumerations.h"

class FamilyInstance;
class GLine;

class FamInstAnalyticalHelper : public AnalyticalHelper {
public:
    const GCurve* getFirstCurve() const;

    // The curve moved, turned and scaled so that it runs from the first point to the second; a line when that is
    // impossible.
    static Owner<GCurve> fitAnalyticalModelCurveToPoints(const GCurve* curve, const XYZ (&points)[2]);
    // Of a beam or column, before it is led to others; empty for what is neither.
    static void getNoAutoAdjustCurve(const FamilyInstance* instance, Owner<GCurve>* curve);

    // AnalyticalHelper
    bool isAnalytical() const override;
    Owner<AnalyticalRegenHelper> getAnalyticalRegenHelper(GeomStep* step) const override;
    int getGStepCurrentVersion() const override { return 3; }
    int getGStepUpgradeVersion(const GeomStep* step) const override;
    void getGStepParents(Arr<Atom>* parents) const override;
    void getGStepOrderOnlyParents(Arr<Atom>* parents) const override;
    // What an older document keeps at the component itself is taken over.
    void getAnalyticalModelGStepAndCells(AnalyticalModel* model, Owner<GeomStep>& step,
                                         OwnerArr<Cell>& cells) const override;

protected:
    using AnalyticalHelper::AnalyticalHelper;
    FamilyInstance* getFamInst() const;

    // ---- Writing into the step; another kind of step is reported, and stays as it is -----------------------------
    void setAnalyticalCurve(GeomStep* step, Owner<GCurve>* curve) const;
    void setRigidLinkEnd(GeomStep* step, RigidLinksOptions::Enum end, Owner<GCurve>* curve) const;
    const GCurve* getRigidLinkEnd(const GeomStep* step, RigidLinksOptions::Enum end) const;
    void setHasAnalyticalCurve(GeomStep* step) const;
    void makeNonAnalytical(GeomStep* step) const;
    void computeOutlineOfCurve(const GCurve* curve, Outline& outline) const;
    // The curve as the model shows it: with an id of the step, and the style of its category.
    static void styleCurve(const FamilyInstance& instance, ElementId category, GeomStep* step, GCurve* curve);

    // ---- The planes into which an end is moved; null when there is none (AnalyticalProjection.cpp) -----------------
    // The plane is a datum plane, or a value of AnalyticalPlaneCode.
    static Owner<Plane> getAMPlane(const FamilyInstance* instance, int end, AnalyticalDirection::Enum direction,
                                   ElementId plane);
    static Owner<Plane> getAMEndPlane(const FamilyInstance* instance, int end);  // square to the member
    static Owner<Plane> getPlaneFromPlaneId(const FamilyInstance* instance, ElementId id);
    static XYZ getProjectedAMPoint(const XYZ& point, const FamilyInstance* instance, int end, ElementId planeY,
                                   ElementId planeZ);
    static Owner<GLine> createAnalyticalModelLine(const XYZ (&points)[2]);
    static Owner<GLine> createZeroLengthAnalyticalModelLine(const XYZ& point);  // as short as still has a direction

private:
    // Of members without justification.
    static Owner<Plane> getAMPlaneDeprecated(const FamilyInstance* instance, int end,
                                             AnalyticalDirection::Enum direction, ElementId plane);
    static Owner<Plane> getAMEndPlaneDeprecated(const FamilyInstance* instance, int end);
};
