/*
 * Turns visibility bits into graphics filters. Conditions are added only for what is restricted,
 * so a filter without conditions means no restriction. The detail level filter is the basis of the
 * projection and symbol filters; the cut filter instead takes over the conditions of a projection
 * filter passed to it and adds a direction with a range.
 */
#include "Pictal/FamElemVisibility.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/GFilter.h"

A_RECORD_DEF(FamElemVisibility)
A_FIELDS(FamElemVisibility, 1, A_F(m_bits))

namespace {
void addLevelConditions(const FamElemVisibility& visibility, GFilter* filter) {
    if (visibility.isUndefined())
        return;
    // One condition is enough for each case. Coarse and fine give count 2 and hidden 2, so "not
    // equal 2"; fine alone gives "equal 3"; no level leaves shown at 0. All three levels need no
    // condition.
    int shown = 0, count = 0, hidden = 0;
    for (int level = 1; level <= 3; ++level)
        if (visibility.showsAtDetailLevel(level)) {
            shown = level;
            ++count;
        } else {
            hidden = level;
        }
    if (count == 2)
        filter->addCondition(FilterConditionType::DetailLevel, FilterComparison::NotEqual, hidden);
    else if (count < 2)  // visible at no level: level 0 never occurs
        filter->addCondition(FilterConditionType::DetailLevel, FilterComparison::Equal, shown);
}
}  // namespace

// Leaves the Undefined bit clear, as otherwise the other bits would be ignored.
FamElemVisibility::FamElemVisibility(bool isModel) : m_bits(Bit::Plan | Bit::DetailLevels) {
    set(Bit::Model, isModel);
    set(Bit::CoarseCutFaces, isModel);
}

// ---- Levels of detail ---------------------------------------------------------------------------------------------

bool FamElemVisibility::showsAtDetailLevel(int level) const {
    // The three level bits are adjacent: level 1 tests bit 24, level 3 bit 26.
    return isUndefined() || (m_bits & Bit::Coarse << (level - 1)) != 0;
}
// Undefined must be cleared, or the new setting would have no effect. The other levels keep their
// bits: starting from the default, turning coarse off leaves medium and fine on.
void FamElemVisibility::setCoarse(bool on) {
    set(Bit::Undefined, false);
    set(Bit::Coarse, on);
}
void FamElemVisibility::setMedium(bool on) {
    set(Bit::Undefined, false);
    set(Bit::Medium, on);
}
void FamElemVisibility::setFine(bool on) {
    set(Bit::Undefined, false);
    set(Bit::Fine, on);
}
// Leaves Undefined as it is, so an undefined visibility still shows at every level.
void FamElemVisibility::unionWith(const FamElemVisibility& other) { m_bits |= other.m_bits & Bit::DetailLevels; }
void FamElemVisibility::assignDetailLevel(const FamElemVisibility& other) {
    set(Bit::Undefined, false);
    // Takes the level bits as stored, even if the other one is undefined. Model, plan and the
    // remaining bits are kept.
    m_bits = (m_bits & ~unsigned(Bit::DetailLevels)) | (other.m_bits & Bit::DetailLevels);
}

// ---- Filters ------------------------------------------------------------------------------------------------------

Owner<GFilter> FamElemVisibility::createDetailLevelOnlyGFilter() const {
    Owner<GFilter> filter(new GFilter);
    addLevelConditions(*this, filter.get());
    return filter;
}

Owner<GFilter> FamElemVisibility::createProjGFilterForGeom(bool is2d) const {
    Owner<GFilter> filter = createDetailLevelOnlyGFilter();
    // Plans are excluded by view type, one condition for each kind. 2D content gets only the
    // detail levels.
    if (!is2d && !isUndefined() && !has(Bit::Plan))
        for (int plan : {ViewType::FloorPlan, ViewType::CeilingPlan})
            filter->addCondition(FilterConditionType::ViewType, FilterComparison::NotEqual, plan);
    return filter;
}

Owner<GFilter> FamElemVisibility::createCutGFilterForGeom(bool positive, const GFilter* projection, double limit0,
                                                          double limit1) const {
    Owner<GFilter> filter(new GFilter);
    if (projection)
        filter->assignGConditions(*projection);
    // The two sides of a cut use the same z direction and differ only in the sense.
    int sense = positive ? FilterConditionType::SameSense : FilterConditionType::OppositeSense;
    filter->addCondition(GConditionDir(sense, {0, 0, 1}).cloneWithRange(limit0, limit1));
    return filter;
}

// A symbol represents its component wherever the component is visible, even if the view's cut plane is above it. So it
// has no range.
Owner<GFilter> FamElemVisibility::createViewDirSpecificGFilterInSym(const XYZ& direction, int kind, double,
                                                                    double) const {
    Owner<GFilter> filter = createDetailLevelOnlyGFilter();
    filter->addCondition(Owner<GCondition>(new GConditionDir(kind, direction)));
    return filter;
}

Owner<GFilter> ExtrusionElemVisibility::createFilter(bool) const {
    Owner<GFilter> filter = m_visibility.createProjGFilterForGeom(false);
    // There are no conditions if the visibility is undefined, or if it includes plans and all
    // three detail levels.
    return filter->getNumConditions() ? std::move(filter) : nullptr;
}
