// Reduces a footing to a tiny diagonal line around its computed origin, so that a point can be
// handled like other analytical curves. getGStepParents names what the line depends on; regen
// builds the line, styles it, reports its outline to the watcher and hands it to the step. A
// footing that isn't analytical has its step made non-analytical instead.
#define A_SOURCE "Elem\\StructAnalyticalModel"
#include "Structure/FootingAnalyticalHelper.h"

#include "Formex/TessEpsCntrl.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"

void FootingAnalyticalHelper::getGStepParents(Arr<Atom>* parents) const {
    const FamilyInstance* footing = getFamInst();
    if (footing && parents) {
        const ElementId id = footing->getId();
        parents->append(Atom(AtomType::InstanceTransform, id));
        parents->append(Atom(AtomType::CurveControl, id, 0));
        parents->append(Atom(AtomType::CurveControl, id, 1));
        parents->append(Atom(AtomType::InstancePlacement, id));
        parents->append(Atom(AtomType::OriginCoordinate, id));
        if (const AnalyticalModel* model = footing->getAnalyticalModel())
            parents->append(Atom(AtomType::Param, model->getId(), STRUCTURAL_ANALYZES_AS));
        if (const FamInstUserData* data = footing->getFamInstUserData())
            data->getComputeTrfParents(footing, parents);
    }
    // The base class is called even if there is no footing.
    FamInstAnalyticalHelper::getGStepParents(parents);
}

// A footing nested in another component is analysed as part of that component.
Err FootingAnalyticalHelper::regen(AnalyticalRegenHelper* watcher, GeomStep* step) {
    const FamilyInstance* footing = getFamInst();
    if (!A_ASSERT(watcher && step) || !footing)
        return Err_Failure;
    setHasAnalyticalCurve(step);
    if (!isAnalytical() || footing->getSuperInstance()) {
        makeNonAnalytical(step);
        return Err_Success;
    }
    if (!AnalyticalModel::getModelFromElem_(footing))
        return A_WARNED(Err_Success, "AnalyticalModel element is missing for analytical footing.");
    const XYZ at = footing->getComputedInstOrigin();
    // The line runs from -half to +half in both x and y, so its length is 2 * sqrt(2) * 10, about
    // 28 times the short-curve tolerance. That keeps it clear of being rejected as too short.
    const double half = 10 * TessEpsCntrl().getShortCurveEps();
    Owner<GCurve> mark(new GLine(at - XYZ(half, half, 0), at + XYZ(half, half, 0)));
    styleCurve(*footing, OST_IsolatedFoundationAnalytical, step, mark.get());
    Outline box;
    computeOutlineOfCurve(mark.get(), box);
    watcher->takeCurveOutline(box);
    // Comes last: the step gets the address of the owner and may take the curve out of it, so
    // style and outline have to be done before.
    setAnalyticalCurve(step, &mark);
    return Err_Success;
}

Owner<GCurve> FootingAnalyticalHelper::getProjectedAnalyticalModel() const {
    A_WARN("Unexpected call to FootingAnalyticalHelper::getProjectedAnalyticalModel");
    return nullptr;
}
