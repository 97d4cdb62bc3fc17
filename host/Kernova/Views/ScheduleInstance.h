// A schedule on a sheet, and what is kept of schedules elsewhere. There are no objects of these classes.
#pragma once

#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamSymRegenData.h"

class DBViewSchedule;

class ScheduleInstance : public Element {
    A_CLASS(ScheduleInstance)
public:
    const DBViewSchedule* getSchedule_() const { return nullptr; }

protected:
    using Element::Element;
};

class ScheduleSchema : public AObject {  // its columns
    A_CLASS(ScheduleSchema)
};

class ScheduleData : public AObject {  // its rows
    A_CLASS(ScheduleData)
};

// The schedules of a title block, for its types.
class AllScheduleInstanceRegenData : public FamSymRegenData {
    A_CLASS(AllScheduleInstanceRegenData)
};
