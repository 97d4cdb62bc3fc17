#include "Placement/HeightsOnLevels.h"

#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"

double getHeightInModel(const FamilyInstance& instance) {
    const Level* level = instance.getAssocLevel();
    return instance.getElevation() + (level ? level->getElevation() : 0.0);
}

namespace {

constexpr FailureDefinitionId kInvalidColumnOffsets{"B8DE8B68-C6E4-4F16-8F1C-48F1463B65D6"};
const RegisterFailureDefinition kInvalidColumnOffsetsRegistered =
    defineFailure(kInvalidColumnOffsets, FailureSeverity::Error, {"String_Family_InvalidColumnOffsets"});
constexpr FailureDefinitionId kCrossedColumnLevels{"464F9CA5-CB55-41D0-BB6F-37643BA8B875"};
const RegisterFailureDefinition kCrossedColumnLevelsRegistered =
    defineFailure(kCrossedColumnLevels, FailureSeverity::Warning, {"String_Family_InvalidColumnOffsets"});

// The heights of base and top, optionally with a different offset at one end. False if the instance isn't between
// levels.
bool findHeights(const FamilyInstance& instance, double (&heights)[2], int end = -1, double offset = 0.0) {
    for (int i = 0; i < 2; ++i) {
        const auto* level = instance.getDocument()->getElementAs<Level>(instance.getRefId(i));
        if (!level)
            return false;
        heights[i] = level->getElevation() + (i == end ? offset : instance.getRefLevelOffset(i));
    }
    return true;
}
bool isUpsideDown(const double (&heights)[2]) { return heights[0] > heights[1] + kVecTolerance; }

Owner<FailureMessage> makeMessage(const FailureDefinitionId& id, const FamilyInstance& instance) {
    Owner<FailureMessage> message(new FailureMessage(id));
    message->setRefsToShow(instance.getId());
    return message;
}

}  // namespace

// Columns in older projects may be upside down, and are left alone. If both ends are attached, they are updated one
// after the other, so the height in between doesn't count; the attachments have checked it already.
bool levelOffsetChangeIsValid(const FamilyInstance* instance, int end, double offset) {
    double before[2], heights[2];
    if ((instance->getDocument()->getRegenStepRepository()->isRegenerating() &&
         instance->topIsAttachedAndActive(false) && instance->bottomIsAttachedAndActive(false)) ||
        instance->isCurveDrivenColumn() || !findHeights(*instance, before) ||
        !findHeights(*instance, heights, end, offset) || heights[1] > heights[0] + kVecTolerance ||
        (isUpsideDown(heights) && isUpsideDown(before)))
        return true;
    instance->getDocument()->postError(makeMessage(kInvalidColumnOffsets, *instance));
    return false;
}

void warnIfUpsideDown(const FamilyInstance* instance) {
    double heights[2];
    if (!instance->isCurveDrivenColumn() && hasLevelRefs(instance, true) && findHeights(*instance, heights) &&
        isUpsideDown(heights))
        instance->getDocument()->postFailure(makeMessage(kCrossedColumnLevels, *instance));
}
