// Collects filters under construction and merges those with equal conditions.
#pragma once

#include "Pictal/GFilter.h"

class GFilterTable {
public:
    // Takes ownership. If there is an equal filter already, the nodes are moved to it. Returns the filter that contains
    // them.
    GFilter* acquireFilter(Owner<GFilter> filter);
    void attachFiltersToGRep(GGroup* group);  // moves all filters, in order, and leaves the table empty
    int size() const { return m_filters.size(); }
    GFilter* getFilter(int index) const { return m_filters[index]; }

private:
    OwnerArr<GFilter> m_filters;
};
