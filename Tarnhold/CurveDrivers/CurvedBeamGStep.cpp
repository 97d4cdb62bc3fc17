/*
 * Keeps the spline of a beam on the ends of its driving curve, and gives beams the regeneration
 * step that does this. The step depends on the curve and its ends; its regen compares the ends of
 * the spline with those of the driving curve and moves the ones that differ. A missing step isn't
 * added at once: requestCurvedBeamStep has only a const instance, so it posts a callback that adds
 * the step later. getCurvedBeamGStep is the common test for whether the step exists.
 */
#include "CurveDrivers/CurvedBeamGStep.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/SplineData.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

A_CLASS_DEF(CurvedBeamGStep, GeomStep, A_CREATE)
A_FIELDS(CurvedBeamGStep, 0)

int CurvedBeamGStep::getGStepType() const { return GStepType::NonSolid; }

// The five atoms belong to the step's own element: the whole curve, and an end and an end point
// for both 0 and 1.
void CurvedBeamGStep::getParents(Arr<Atom>* parents) const {
    const ElementId id = getElement()->getId();
    parents->push_back(Atom(AtomType::Curve, id));
    for (const auto type : {AtomType::CurveEnd, AtomType::CurveEndPoint})
        for (int end = 0; end < 2; ++end)
            parents->push_back(Atom(type, id, end));
}

// The driving curve comes first, then the geometry of the spline, if there is one. Without a curve
// driver, the list is left empty.
void CurvedBeamGStep::getNonBRepGeomPtrs(Arr<const GNode*>* nodes) const {
    nodes->clear();
    const auto* member = asKindOf<const FamilyInstance>(getElement());
    const CurveDriver* driver = member ? member->getCurveDriver() : nullptr;
    if (!driver)
        return;
    nodes->push_back(driver->getCurve());
    if (const auto* spline = asKindOf<const SplineData>(driver->getControlData()); spline && spline->getGeomCurve())
        nodes->push_back(spline->getGeomCurve());
}

Err CurvedBeamGStep::regen(Element* element) {
    auto* member = asKindOf<FamilyInstance>(element);
    FamInstCurveDriver* driver = member ? member->getFamInstCurveDriverForWrite() : nullptr;
    if (!driver || !asKindOf<const SplineData>(driver->getControlData())) {
        setStepDidNothing(true);
        return Err_Success;
    }
    const GCurve& driving = *driver->getCurve();
    // Takes two end numbers because an end of the spline is also compared with the opposite end of
    // the driving curve.
    const auto isOnEnd = [&](int end, int ofDriving) {
        const GCurve* spline = TempSplineUtil::getGeomCurveForWrite(driver);
        return vecAlmostEqual(spline->getEnd(end), driving.getEnd(ofDriving));
    };
    const auto moveEnd = [&](int end) {
        member->preTouch();
        return driver->transformCurveForNewEnd(member, TempSplineUtil::getGeomCurveForWrite(driver), end,
                                               driving.getEnd(end), nullptr) == Err_Success;
    };
    // A spline without geometry skips the moves and goes straight to the failure below.
    bool isRight = TempSplineUtil::getGeomCurveForWrite(driver) != nullptr;
    if (isRight) {
        const bool isStartThere = isOnEnd(0, 0), isEndThere = isOnEnd(1, 1);
        if (isStartThere && isEndThere) {
            setStepDidNothing(true);
            return Err_Success;
        }
        // The start can't be moved to the old position of the end.
        const bool isEndInTheWay = isOnEnd(1, 0);
        // Each move rotates and scales the spline about its other end, so the two ends must not
        // coincide on the way. For a spline from 0 to 10 and a driving curve from 10 to 20, the
        // end goes to 20 first, then the start to 10. Without such a conflict, the start goes
        // first. A failed move stops the rest.
        isRight = (isStartThere || isEndInTheWay || moveEnd(0)) && (isEndThere || moveEnd(1)) &&
                  (isStartThere || !isEndInTheWay || moveEnd(0));
    }
    if (!isRight) {
        Owner<FailureMessage> failure(new FailureMessage(SplineFailures::CannotCreateSpline));
        failure->setRefsToShow(member->getId());
        getDocument()->postFailure(std::move(failure));
    }
    // A spline that couldn't be fitted is reported by the posted failure, not by the result.
    return Err_Success;
}

// ---- Adding the step to curved beams -------------------------------------------------------------------------------

void FamilyInstance::addCurvedBeamGeomStep() { getGeomStepsForWrite().addGStep(new CurvedBeamGStep(this)); }

// Searches only the NonSolid list, so getGStepType must keep returning that type for the step to
// be found.
const CurvedBeamGStep* FamilyInstance::getCurvedBeamGStep() const {
    if (hasGeomSteps())
        for (const GeomStep* step : getGeomSteps().getGList(GStepType::NonSolid))
            if (const auto* found = asKindOf<const CurvedBeamGStep>(step))
                return found;
    return nullptr;
}

void addCurvedBeamStepAtom(const FamilyInstance& instance, Arr<Atom>* atoms) {
    if (const CurvedBeamGStep* step = instance.getCurvedBeamGStep())
        atoms->push_back(step->getAtom());
}

// Checks again because several requests can be posted before the first callback runs.
static void addStepOnce(FamilyInstance* beam) {
    if (!beam->getCurvedBeamGStep())
        beam->addCurvedBeamGeomStep();
}
using AddCurvedBeamGStep = ElementCallback<addStepOnce>;

void requestCurvedBeamStep(const FamilyInstance& instance) {
    const GCurve* curve = instance.getCurveDriver() ? instance.getCurveDriver()->getGeomCurve() : nullptr;
    if (!curve || curve->curveType() == CurveType::Line || instance.getCurvedBeamGStep() ||
        FamilyInstance::getStructTypeFromSymbol_(instance.getMasterFamilySymbol(), &instance) != StructuralType::Beam)
        return;
    Owner<FailureMessage> failure(new FailureMessage(GeneralFailures::GenericError));
    failure->setMessageString(AString());
    failure->setFailingElement(instance.getId());
    instance.getDocument()->postAfterExecutionCallback(
        Owner<AfterExecutionCallback>(new AddCurvedBeamGStep(instance.getId())), std::move(failure));
}
