// Removes schedule columns for parameters that components no longer have.
#include "Annora/DBViewSchedule.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"

#include <algorithm>
#include <initializer_list>

namespace {

// Edits a copy of the schema and stores it only if a column was removed, so other schedules stay
// unmodified.
void removeColumns(DBViewSchedule& schedule, std::initializer_list<ElementId> params) {
    ScheduleSchema schema = schedule.getSchema_();
    // Runs backwards because removing a field shifts those after it. If fields 1 and 2 of three
    // must go, removing 2 first leaves 1 in place.
    for (int i = schema.getFieldCount() - 1; i >= 0; --i)
        if (std::ranges::find(params, schema.getField(i).getParameterId()) != params.end())
            schema.removeField(i);
    // Comparing the counts is enough, as the copy can only have lost fields.
    if (schema.getFieldCount() != schedule.getSchema_().getFieldCount())
        schedule.setSchema(schema);
}

// The limit itself is included: a document with number 1849 is upgraded, one with 1848 is not.
constexpr int kFirstWithLosses = 1849;

// Schedules in documents that belong to a family are left alone.
const Upgrade kLosses("UpgradeLightFixtureParams4LumarinLights", {2032, 1}, [](DBViewSchedule& schedule) {
    const ADocument* doc = schedule.getDocument();
    if (!doc->getOwnerFamilyId().isValid() && getUpgradeNotes<StoredDocumentNumber>(doc).value >= kFirstWithLosses)
        removeColumns(schedule, {QRZ_LIGHT_BALLAST_LOSS_OOPS, QRZ_LIGHT_TOTAL_LIGHT_LOSS_OOPS});
});

// Footings keep the column for their height above the level.
void dropOffsetsOfFootings(DBViewSchedule& schedule) {
    static constexpr ElementId kFoundations[] = {OST_FoundationSlabAnalytical, OST_IsolatedFoundationAnalytical,
                                                 OST_StructuralFoundation};
    // The category list is short, so a linear search will do; schedules of other categories keep
    // their offset column.
    if (std::ranges::find(kFoundations, schedule.getSchema_().getCategoryId()) != std::end(kFoundations))
        removeColumns(schedule, {INSTANCE_FREE_HOST_OFFSET_PARAM});
}
const Upgrade kOffsets("ReplaceOffsetWithHighAboveTheLevelForFoundations", ReleaseVersion::Release9,
                       "7075F5CC-8491-43C1-BDAF-38BC9399E180", dropOffsetsOfFootings);

}  // namespace
