// Base of the helpers that compute the analytical lines of members and footings. It writes the results into the step
// and reports what changed in a regeneration.
//
// The geometry of the ends (projecting them to planes, and fitting a curve between two points) is in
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

    // The curve moved, rotated and scaled to run from the first point to the second; a straight line if that isn't
    // possible.
    static Owner<GCurve> fitAnalyticalModelCurveToPoints(const GCurve* curve, const XYZ (&points)[2]);
    // The line of a beam or column before its ends are extended to other members; empty for other kinds.
    static void getNoAutoAdjustCurve(const FamilyInstance* instance, Owner<GCurve>* curve);

    // AnalyticalHelper
    bool isAnalytical() const override;
    Owner<AnalyticalRegenHelper> getAnalyticalRegenHelper(GeomStep* step) const override;
    int getGStepCurrentVersion() const override { return 3; }
    int getGStepUpgradeVersion(const GeomStep* step) const override;
    void getGStepParents(Arr<Atom>* parents) const override;
    void getGStepOrderOnlyParents(Arr<Atom>* parents) const override;
    // Takes over data that older documents store with the component itself.
    void getAnalyticalModelGStepAndCells(AnalyticalModel* model, Owner<GeomStep>& step,
                                         OwnerArr<Cell>& cells) const override;

protected:
    using AnalyticalHelper::AnalyticalHelper;
    FamilyInstance* getFamInst() const;

    // ---- Writing into the step; steps of another kind are reported and left alone --------------------------------
    void setAnalyticalCurve(GeomStep* step, Owner<GCurve>* curve) const;
    void setRigidLinkEnd(GeomStep* step, RigidLinksOptions::Enum end, Owner<GCurve>* curve) const;
    const GCurve* getRigidLinkEnd(const GeomStep* step, RigidLinksOptions::Enum end) const;
    void setHasAnalyticalCurve(GeomStep* step) const;
    void makeNonAnalytical(GeomStep* step) const;
    void computeOutlineOfCurve(const GCurve* curve, Outline& outline) const;
    // Gives the curve the style of its category and an id of the step.
    static void styleCurve(const FamilyInstance& instance, ElementId category, GeomStep* step, GCurve* curve);

    // ---- The planes that an end is projected to, or null (AnalyticalProjection.cpp) --------------------------------
    // `plane` is a datum plane or a value of AnalyticalPlaneCode.
    static Owner<Plane> getAMPlane(const FamilyInstance* instance, int end, AnalyticalDirection::Enum direction,
                                   ElementId plane);
    static Owner<Plane> getAMEndPlane(const FamilyInstance* instance, int end);  // perpendicular to the member
    static Owner<Plane> getPlaneFromPlaneId(const FamilyInstance* instance, ElementId id);
    static XYZ getProjectedAMPoint(const XYZ& point, const FamilyInstance* instance, int end, ElementId planeY,
                                   ElementId planeZ);
    static Owner<GLine> createAnalyticalModelLine(const XYZ (&points)[2]);
    static Owner<GLine> createZeroLengthAnalyticalModelLine(const XYZ& point);  // just long enough to have a direction

private:
    // For members without justification.
    static Owner<Plane> getAMPlaneDeprecated(const FamilyInstance* instance, int end,
                                             AnalyticalDirection::Enum direction, ElementId plane);
    static Owner<Plane> getAMEndPlaneDeprecated(const FamilyInstance* instance, int end);
};
