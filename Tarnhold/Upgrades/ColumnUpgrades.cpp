// Upgrades columns.
#define A_SOURCE "Elem\\ColumnAttachment"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/FamRef.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Structure/ColumnAttachment.h"
#include "Structure/ColumnJoinGStep.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Types/FamilySymbol.h"

namespace {

bool isColumn(const FamilyInstance& instance) {
    return isOneOf(instance.getCategoryId(), {OST_StructuralColumns, OST_Columns});
}

// Geometry steps used to hold the ends of columns. Converts them to attachments, the last one first.
const Upgrade kAttachments("UpgradeColumnAttachmentCell", 2172, [](FamilyInstance& column) {
    if (!isColumn(column) || !column.hasGeomSteps())
        return;
    const OwnerArr<GeomStep>& steps = column.getGeomSteps().getGList(GStepType::NonSolid);
    // Steps are removed during the loop. Going down keeps the remaining indices valid: removing
    // step 2 of 0, 1 and 2 leaves 0 and 1 where they are.
    for (int i = steps.size() - 1; i >= 0; --i) {
        const auto* step = asKindOf<ColumnJoinGStep>(steps[i]);
        if (!step)
            continue;
        if (ColumnAttachment::getColumnAttachment(&column, step->getData().baseOrTop))
            A_WARN("Duplicate column attachments");
        column.preTouch();
        // The attachment takes its data from the step, so it has to be made before the step is
        // deleted on the next line.
        column.addCell(new ColumnAttachment(&column, *step));
        column.getGeomStepsForWrite().nukeGStep(step->getId());
    }
});

// Removes the attachments of columns that ColumnAttachment doesn't accept as valid.
const Upgrade kNoColumns("removeInvalidAttachments", 2457, [](FamilyInstance& column) {
    if (!isColumn(column) || ColumnAttachment::isValidColumn(&column))
        return;
    // Asks again after each removal until the end has no attachment left, because kAttachments can
    // give one end several.
    for (const int end : {FamInstBaseOrTop::Base, FamInstBaseOrTop::Top})
        while (const ColumnAttachment* attachment = ColumnAttachment::getColumnAttachment(&column, end)) {
            column.preTouch();
            column.removeCell(attachment);
        }
});

// Slanted columns used to store the offsets of their ends from the levels as parameters.
const Upgrade kLevelOffsets("UpgradeSlantedColumnRefLevelOffsets", 2223, [](FamilyInstance& column) {
    if (!column.isSlantedColumn())
        return;
    for (const int end : {0, 1}) {
        const ElementId param = end == 0 ? SLANTED_COLUMN_LEVEL_OFFSET_BASE : SLANTED_COLUMN_LEVEL_OFFSET_TOP;
        const double* offset = column.getDoubleParams().getParam(param);
        // The offset is used before its parameter is removed, as the pointer leads into the
        // parameter set. A base offset of 1.5 and a top offset of 0.0 store only the base, but
        // both parameters go.
        if (offset && !almostEqual(*offset, 0.0))
            column.getStructColumnCurveDriverForWrite()->setStoredRefLevelOffset(&column, end, *offset);
        if (offset)
            column.removeParamDouble(param);
    }
});

// Columns of families without a host don't refer to levels.
void dropLevelRefs(FamilyInstance& column) {
    // Any other structural type leaves the type null, which ends the upgrade at the next check.
    const FamilySymbol* type =
        column.getStructType() == StructuralType::Column ? column.getMasterFamilySymbol() : nullptr;
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family || family->getHostType(0) != FamHost::None || column.getNumRefs() == 0)
        return;
    // All references are checked before any is cleared. A single one that is not to a level keeps
    // them all.
    for (int i = 0; i < column.getNumRefs(); ++i)
        if (!asKindOf<FamilyLevelRef>(column.getFamilyRef(i)))
            return;
    column.clearFamilyRefs();
}
const Upgrade kLevelRefs("RemoveLevelRefsForColumnNonHostedByLevelUpgrader", ReleaseVersion::Release8,
                         "0353E5C9-7470-445D-ABE2-3DFA7603A723", dropLevelRefs);

}  // namespace
