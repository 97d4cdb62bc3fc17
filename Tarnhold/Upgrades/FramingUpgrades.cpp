// Upgrades beams, braces, columns and footings for the modules that use them.
#include "Family/Family.h"
#include "Instances/CreateFamInstUserData.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Loadwise/AnalyticalModel.h"
#include "Loadwise/DLLAccess_Loadwise.h"
#include "Structure/AnalyticalStep.h"
#include "Structure/InPlaceAnalyticalModel.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Volumo/DLLAccess_Volumo.h"

namespace {

// ---- Module data of an instance ------------------------------------------------------------------------------------

const Upgrade kCategories("UpgradeStructFixCategory", 1629, [](FamilyInstance& instance) {
    // Only data that exists and doesn't fit the category is replaced. An instance without data is
    // left without it.
    if (!instance.getFamInstUserData() || hasDataOfItsCategory(instance))
        return;
    ADocument* doc = instance.getDocument();
    // Volumo is told about a mass before its data is replaced below.
    if (instance.getCategoryId() == OST_Mass)
        DLLAccess_Volumo::getInstance().updateForMassCategoryChange(doc, &instance);
    // The order matters: the instance is touched before it changes, and its regeneration steps are
    // added once the new data is in place.
    instance.preTouch();
    createFamInstUserData(&instance, instance.getCategoryId());
    addDetermStepsToRegen(&instance, doc, nullptr);
});

// ---- Analytical models ---------------------------------------------------------------------------------------------

const Upgrade kColumnLinks("UpgradeRigidLinks", 1166, [](FamilyInstance& instance) {
    if (instance.getStructType() == StructuralType::Column)
        instance.addParamInt(STRUCTURAL_ANALYTICAL_COLUMN_RIGID_LINK, 0);
});

// The counterpart of kColumnLinks for beams. It also marks the new parameter as touched, which the
// upgrade of columns doesn't do.
const Upgrade kBeamLinks("StructAnalyticalModelRigidLinkUpgrade", 2386, [](FamilyInstance& instance) {
    if (instance.getStructType() != StructuralType::Beam)
        return;
    instance.addParamInt(STRUCTURAL_ANALYTICAL_BEAM_RIGID_LINK, 0);
    instance.markAtomTouched(AtomType::Param, STRUCTURAL_ANALYTICAL_BEAM_RIGID_LINK);
});

// The step used to belong to the member itself.
AnalyticalIsolatedFoundationGStep* findOwnStepForWrite(FamilyInstance& instance) {
    // The search gives a read-only step. Write access to the step list is requested only if there
    // is one, and then the same step is fetched again by its id. Callers must expect null.
    const auto* step = AnalyticalIsolatedFoundationGStep::find(&instance);
    return step ? static_cast<AnalyticalIsolatedFoundationGStep*>(
                      instance.getGeomStepsForWrite().findGStepForWrite(step->getId()))
                : nullptr;
}

const Upgrade kColumnShapes("UpgradeStructAnalyticalGStep", 1168, [](FamilyInstance& instance) {
    if (instance.getStructType() == StructuralType::Column)
        if (AnalyticalIsolatedFoundationGStep* step = findOwnStepForWrite(instance))
            step->setAnalyticalShapeTag(step->updateForCurve(nullptr, CurveHist(CurveHistoryKind::AnalyticalShape, 1)));
});

const Upgrade kNoLinesInPlace("UpgradeNoAnalyticalModelForInplaceFamilies", 1318, [](FamilyInstance& instance) {
    // The step is looked up read-only first, so an instance that has none, or that isn't in-place,
    // is neither opened for writing nor touched. The id is taken from the step before the step is
    // removed.
    if (const auto* step = AnalyticalIsolatedFoundationGStep::find(&instance); step && isInPlace(&instance)) {
        instance.getGeomStepsForWrite().removeGStep(step->getId());
        instance.markAtomTouched(AtomType::Finish);
    }
});

const Upgrade kStepVersions("StructAnalyticalModelVersionUpgrade", 1593, [](FamilyInstance& instance) {
    // Instances without the step are skipped. The step gets the instance because it holds no more
    // than its own data here.
    if (AnalyticalIsolatedFoundationGStep* step = findOwnStepForWrite(instance))
        step->upgradeVersion(&instance);
});

// Removes analytical lines from solids that aren't analysed.
void dropLinesOfBody(AnalyticalModelFamilyInstanceNonStructural& model) {
    const FamilyInstance* instance = model.getFamilyInstance();
    const auto* step = model.getAnalyticalModelFamilyInstanceNonStructuralGStep();
    // Four things must hold: the model has its instance and step, the instance is in-place, the
    // step has curves, and Loadwise doesn't analyse the instance. The curves aren't erased here;
    // the model is only marked, which leaves the rest to regeneration. An empty curve list
    // therefore causes no extra work.
    if (instance && step && isInPlace(instance) && !step->getAnalyticalCurves().empty() &&
        !DLLAccess_Loadwise::getInstance().isAnalyticalElement(instance))
        model.markAtomTouched(AtomType::Finish);
}
const Upgrade kBodies("regenerateInPlaceThatContainAnalyticalModelFamilyInstanceNonStructuralGStep",
                      ReleaseVersion::Release5, "E0C7350A-3433-45F5-BAD4-C5F5D0B1364B", dropLinesOfBody);

// Members used to lack analytical lines, and few had a model. Those without a model get one from the following
// regeneration.
void addAnalyticalLines(FamilyInstance& instance) {
    // Instances within a family are left out, as are those with no structural role.
    if (instance.getStructType() == StructuralType::NonStructural || instance.isInAFamily())
        return;
    // There are three cases. Without a model, the instance is marked. A model without a main step
    // gets the step here. A model that already has one stays untouched, so its lines are kept.
    AnalyticalModel* model = instance.getAnalyticalModelForWrite();
    if (!model) {
        instance.markAtomTouched(AtomType::Finish);
    } else if (!model->getMainGeomStep()) {
        // The model is touched before it changes. The step's id can be marked only after the step
        // has been added, since it doesn't exist earlier.
        model->preTouch();
        model->addMainGeomStep();
        model->markAtomTouched(AtomType::GeomStep, model->getMainGeomStepId_());
    }
}
const Upgrade kAnalyticalLines("AddAnalyticalLines", ReleaseVersion::Release11, "5f0b6a52-0c1d-4d2e-9a57-3b8f6b1e7c94",
                               addAnalyticalLines);

// Footings used as parts of other components were never analysed.
void analyseFooting(FamilyInstance& instance) {
    // Footings that already have data are skipped, so their data is never replaced by this
    // upgrade.
    if (instance.getStructType() != StructuralType::Footing || instance.isInAFamily() || instance.getFamInstUserData())
        return;
    instance.preTouch();
    createFamInstUserData(&instance, instance.getCategoryId());
    // The new data alone changes nothing visible to regeneration, so the instance is marked as
    // well.
    instance.markAtomTouched(AtomType::Finish);
}
const Upgrade kPartFootings("AnalyseFootingsWithinOthers", ReleaseVersion::Release11,
                            "d59d2c9f-60b0-4892-9737-2621909f1340", analyseFooting);

// ---- Lengths -------------------------------------------------------------------------------------------------------

// Framing families used to lack the value for rounding.
void addRoundOff(Family& family) {
    // The value is added only where it is missing. A family that already stores 0.5, for instance,
    // keeps it instead of falling back to 0.
    if (family.getCategoryId() == OST_StructuralFraming && !family.getDoubleParams().getParam(FRAMING_LENGTH_ROUNDOFF))
        family.addParamDouble(FRAMING_LENGTH_ROUNDOFF, 0.0);
}
const Upgrade kRoundOff("AddLengthRoundoff", ReleaseVersion::Release11, "1e6d43ee-6a78-4d94-b0ed-f993b9486504",
                        addRoundOff);

}  // namespace
