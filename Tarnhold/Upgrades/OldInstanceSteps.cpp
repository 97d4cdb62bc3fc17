// Recomputes solids, ends and assembly positions of components.
#define A_SOURCE "Elem\\FamInstUtils"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FamInstStructuralAttachment.h"
#include "Instances/FamInstAssemblyComponentDescriptor.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kitwise/DLLAccess_Kitwise.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Files/Upgrade.h"
#include "Wallix/WallCutoutGStep.h"

// Refreshes results that instances derive from other elements: copied solids, beam ends and
// positions in assemblies. Each callback handles one instance and shares no state with the others.
// Two of them only mark an atom as touched, while the other two change the copy step or the stored
// end setting directly.
static void remakeCopyStep(FamilyInstance& instance) {
    if (const CopyGeomToInstGStep* step = CopyGeomToInstGStep::getCopyStep(&instance))
        instance.markAtomTouched(AtomType::GeomStep, step->getId());
}
static const Upgrade kCopySteps("CopyGeomToInstGStepRegenUpgrader", ReleaseVersion::Release5,
                                "311A2D2F-08C4-4F48-AE61-4B7690AA1EBC", remakeCopyStep);

// Cut components are cut at all detail levels.
static void copyAllDetailLevels(FamilyInstance& instance) {
    // Instances without a cutout step leave here, so the warning below concerns only cut instances
    // that have no copy step.
    if (!WallCutoutGStep::hasWallCutoutGStep(&instance))
        return;
    if (CopyGeomToInstGStep::getCopyStep(&instance))
        addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(&instance, true);
    else
        A_WARN("Where is the CopyStep?");
}
static const Upgrade kAllDetailLevels("FamInstShouldCopyGeomWitAllDetailLevelsUpgrader", ReleaseVersion::Release5,
                                      "6567B6E1-358D-425B-8337-D02C46E5D9A5", copyAllDetailLevels);

// Beams that end at a column implicitly kept their height. Stores this setting.
static const Upgrade kBeamEnds("BeamAttachmentDataUpgrader", 2480, [](FamilyInstance& beam) {
    using Type = FamInstStructuralAttachment::AttachmentType;
    // Null for anything but a beam, so the single test below rejects other structural types as
    // well as beams without a curve driver.
    const FamInstCurveDriver* driver =
        beam.getStructType() == StructuralType::Beam ? beam.getFamInstCurveDriver() : nullptr;
    if (!driver || driver->isCurvedBeam(&beam))
        return;
    // The ends are judged separately. Example: a straight beam that meets a column at end 0 and is
    // free at end 1 gets EndElevation at end 0 only. An end that already has a type keeps it, as
    // does the end of a primary beam in a column join. Write access is requested only for an end
    // that changes.
    for (int end = 0; end < 2; ++end)
        if (driver->attachmentDataPtr()->getAttachmentType(end) == Type::None &&
            driver->isAttachedToColumn(&beam, end, nullptr) && !driver->isPrimaryBeamInColumnJoin(&beam, end))
            beam.getFamInstCurveDriverForWrite()->attachmentDataPtrFW()->setMeasuredType(&beam, end,
                                                                                         Type::EndElevation);
});

static void matchAssembly(FamilyInstance& instance) {
    // The assembly id is tested first, so a descriptor is built only for members of an assembly.
    if (DLLAccess_Kitwise::getInstance().getAssemblyInstanceId(&instance).isValid() &&
        FamInstAssemblyComponentDescriptor(instance).getMatchInstTrfs())
        instance.markAtomTouched(AtomType::AssemblyMatch);
}
static const Upgrade kAssemblies("FamInstMatchInstTrfsUpgrader", ReleaseVersion::Release5,
                                 "15368F3B-7FD8-4D83-9696-6A8BFA8B0EAF", matchAssembly);
