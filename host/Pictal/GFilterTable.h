// Filters in the making: those with equal conditions become one.
#pragma once

#include "Pictal/GFilter.h"

class GFilterTable {
public:
    // Takes the filter over; its nodes go to an equal one that is there already. Returns the filter that has them.
    GFilter* acquireFilter(Owner<GFilter> filter);
    void attachFiltersToGRep(GGroup* group);  // all of them, in order; the table is empty afterwards
    int size() const { return m_filters.size(); }
    GFilter* getFilter(int index) const { return m_filters[index]; }

private:
    OwnerArr<GFilter> m_filters;
};
