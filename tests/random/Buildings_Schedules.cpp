// Schedules of walls and rooms.
#include "Annora/DBViewSchedule.h"
#include "Annora/ScheduleSchema.h"
#include "Buildings.h"
#include "Kernova/Drawing.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Zonara/RoomIds.h"

namespace {

// Adds one schedule of walls and one of rooms to a random building and later checks the rows they
// show. addSchedules puts a drawing step and an expectation into the story, both built from one
// table entry, whose name is also the key under which lookAtSchedules gets the schedule back.
// Expected and found figures meet under the same two labels, so these must be worded alike in both
// functions.
struct List {
    const char* name;
    const char* count;  // the figure with the number of its elements
    ElementId category;
    ElementId column;
    int unit;
};
const List kLists[] = {{"walls", "number of walls", OST_Walls, HOST_VOLUME_COMPUTED, UnitType::Volume},
                       {"rooms", "number of rooms", OST_Rooms, HOST_AREA_COMPUTED, UnitType::Area}};

}  // namespace

void addSchedules(BuildingStory* story) {
    for (const List& list : kLists)
        story->pieces.push_back({std::string("schedule of ") + list.name,
                                 [=](Site& site) {
                                     ScheduleSchema schema(list.name);
                                     schema.setCategoryId(list.category);
                                     schema.addField(site.doc.get(), list.column);
                                     site.note(list.name, Drawing(site.doc.get()).addSchedule(schema));
                                 },
                                 [=](const House&, Findings* expected) {  // after the other pieces
                                     // Reads the count that expectWall and expectRoom add up, so
                                     // it is right only once they have run. Using find keeps a
                                     // building without such elements from getting an extra zero
                                     // entry.
                                     const auto found = expected->figures.find(list.count);
                                     const double count = found == expected->figures.end() ? 0 : found->second;
                                     expected->figures[std::string("right rows of ") + list.name] = count;
                                     expected->figures[std::string("all rows of ") + list.name] = count;
                                 }});
}

void lookAtSchedules(const Site& site, Findings* found) {
    for (const List& list : kLists) {
        const auto* schedule = site.get<DBViewSchedule>(list.name);
        if (!schedule)
            continue;
        int numRight = 0;
        const Arr<ElementId>& ids = schedule->getListedIds();
        for (int i = 0; i < ids.size(); ++i) {
            const Owner<ParameterValue> value = site.doc->getElement(ids[i])->getParameterValue(list.column);
            // Row i belongs to listed id i, and cell 0 is the only column, as addSchedules adds
            // one field. The cell holds text, so the value is formatted before it is compared.
            numRight += schedule->getScheduleData().getRow(i)[0] ==
                        site.doc->getAUnits_()->format(list.unit, value->asDouble());
        }
        found->figures[std::string("right rows of ") + list.name] = numRight;
        found->figures[std::string("all rows of ") + list.name] = schedule->getScheduleData().getRows().size();
    }
}
