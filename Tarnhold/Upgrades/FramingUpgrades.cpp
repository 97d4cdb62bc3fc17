// Beams, braces and columns of older documents.
#include "Instances/FamilyInstance.h"
#include "Loadwise/AnalyticalModel.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"

static const Upgrade s_rigidLinks("UpgradeRigidLinks", 1166, [](FamilyInstance& instance) {
    if (instance.getStructType() == StructuralType::Column)
        instance.addParamInt(STRUCTURAL_ANALYTICAL_COLUMN_RIGID_LINK, 0);
});

// Members had no lines for the analysis, and few had a model. Those without one get it from the regeneration that follows.
static const Upgrade s_analyticalLines("AddAnalyticalLines", ReleaseVersion::Release11,
                                       "5f0b6a52-0c1d-4d2e-9a57-3b8f6b1e7c94", [](FamilyInstance& instance) {
    if (instance.getStructType() == StructuralType::NonStructural || instance.isInAFamily())
        return;
    AnalyticalModel* model = instance.getAnalyticalModelForWrite();
    if (!model) {
        instance.markAtomTouched(AtomType::Finish);
    } else if (!model->getMainGeomStep()) {
        model->preTouch();
        model->addMainGeomStep();
        model->markAtomTouched(AtomType::GeomStep, model->getMainGeomStepId_());
    }
});
