/*
 * Tests views against the conditions of filters, and merges equal filters while graphics are
 * built. GFilterTestData carries the view's properties, which isGoodView() passes to each
 * condition. Nodes given to GFilterTable::acquireFilter() end up in one filter per distinct set of
 * conditions, until attachFiltersToGRep() moves the filters to a group.
 */
#include "Pictal/GFilter.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"
#include "Pictal/GFilterTable.h"

#include <algorithm>

A_CLASS_DEF(GFilter, GGroup, A_CREATE)
A_FIELDS(GFilter, 1, A_F_OPT(m_conditions, 1, 0, 0))

// ---- View data -----------------------------------------------------------------------------------------------------

void GFilterTestData::initWithData(int viewType, const XYZ* direction, const XYZ* point, bool flag, int detailLevel,
                                   const void*, const void*) {
    m_viewType = viewType;
    m_detailLevel = detailLevel;
    m_flag = flag;
    setViewDir(direction, point);
}

void GFilterTestData::setViewDir(const XYZ* direction, const XYZ* point) {
    XYZ newDirection = direction ? *direction : XYZ(), newPoint = point ? *point : XYZ();  // may be our own members
    m_hasDirection = direction;
    m_hasPoint = point;
    m_direction = newDirection;
    m_point = newPoint;
}

// The presence flags are copied too, so a missing direction or point still reads as null
// afterwards.
GFilterTestData GFilterTestData::transformed(const Trf& trf) const {
    GFilterTestData result = *this;
    result.m_direction = trf.mapVector(m_direction).unit();
    result.m_point = trf.mapPoint(m_point);
    return result;
}

// ---- Filters ------------------------------------------------------------------------------------------------------

GFilter::GFilter(const GFilter& other) : GGroup(other) { assignGConditions(other); }

void GFilter::addCondition(int subject, int comparison, int value) {
    addCondition(Owner<GCondition>(new GConditionInt(subject, comparison, value)));
}

// The clones are complete before the swap, so a filter can be assigned to itself, and an exception
// while cloning leaves the old conditions in place.
void GFilter::assignGConditions(const GFilter& other) {
    OwnerArr<GCondition> copies;
    for (const GCondition* condition : other.m_conditions)
        copies.append(condition->clone());
    m_conditions.swap(copies);
}

void GFilter::transformConditions(const Trf& trf) {
    for (GCondition* condition : m_conditions)
        condition->transform(trf);
}

// Tests inclusion both ways, because {A} is contained in {A, B} but not the reverse. Repeated
// conditions make no difference: {A, A} equals {A}.
bool GFilter::hasEqualConditions(const GFilter& other) const {
    auto allIn = [](const GFilter& a, const GFilter& b) {
        return std::all_of(a.m_conditions.begin(), a.m_conditions.end(), [&](const GCondition* condition) {
            return std::any_of(b.m_conditions.begin(), b.m_conditions.end(),
                               [&](const GCondition* same) { return same->isEqual(*condition); });
        });
    };
    return allIn(*this, other) && allIn(other, *this);
}

bool GFilter::isGoodView(const GFilterTestData& data) const {
    return std::all_of(m_conditions.begin(), m_conditions.end(),
                       [&](const GCondition* condition) { return condition->holds(data); });
}

Err GFilter::transform(const Trf& trf) {
    if (Err err = GGroup::transform(trf))
        return err;
    // Reached only if the nodes were transformed without an error, so otherwise the conditions
    // stay as they were.
    transformConditions(trf);
    return Err_Success;
}

// ---- Filters under construction -----------------------------------------------------------------------------------

GFilter* GFilterTable::acquireFilter(Owner<GFilter> filter) {
    if (!filter)
        return nullptr;
    for (GFilter* same : m_filters)
        if (same->hasEqualConditions(*filter)) {
            // Taking the first node each time keeps the order, and the nodes go after those
            // already there. Detaching also clears the owner mark, without which attachSubNode()
            // would throw.
            while (filter->numSubNodes())
                same->attachSubNode(filter->detachSubNode(0));
            return same;
        }
    m_filters.append(std::move(filter));
    return m_filters.back();
}

void GFilterTable::attachFiltersToGRep(GGroup* group) {
    // Releasing leaves the slots in place, so the indexes stay valid until the array is cleared.
    for (int i = 0; i < m_filters.size(); ++i)
        group->attachSubNode(m_filters.release(i));
    m_filters.clear();
}
