// A list of elements and their values. Schedules are not built here: no document has any.
#pragma once

#include "TovelDB/Views/DBView.h"

class DBViewSchedule : public DBView {
    A_CLASS(DBViewSchedule)
public:
    ElementId getTitleblockInstId_() const { return ElementId(); }  // the title block whose revisions it lists
    static void updateAllNoteblocksOnFamilyReloaded_(ADocument*, ElementId /*oldFamily*/, ElementId /*newFamily*/) {}

protected:
    using DBView::DBView;
};
