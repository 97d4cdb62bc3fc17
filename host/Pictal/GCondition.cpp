/*
 * Decides whether a view meets a condition by comparing either one of its numbers or its direction
 * and, optionally, the position of its point along that direction. A missing view direction makes
 * a directional condition fail, while a missing point merely skips the range. A transform changes
 * direction and range together, so the condition still fits content that was moved likewise.
 */
#include "Pictal/GCondition.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"
#include "Pictal/GFilterTestData.h"

#include <algorithm>

A_CLASS_DEF(GCondition, AObject, A_ABSTRACT)
A_FIELDS(GCondition, 1)
A_CLASS_DEF(GConditionInt, GCondition, A_CREATE)
A_FIELDS(GConditionInt, 1, A_F(m_subject), A_F(m_comparison), A_F(m_value))
A_CLASS_DEF(GConditionDir, GCondition, A_CREATE)
A_FIELDS(GConditionDir, 1, A_F(m_viewKind), A_F(m_comparison), A_F(m_direction), A_F(m_hasRange), A_F(m_range))

// ---- Numbers ------------------------------------------------------------------------------------------------------

bool GConditionInt::holds(const GFilterTestData& data) const {
    int value = m_subject == FilterConditionType::DetailLevel ? data.getDetailLevel() : data.getViewType();
    // Any comparison other than Equal means unequal: with m_value 3 and a view value of 3 it gives
    // true == false, so the condition fails.
    return (value == m_value) == (m_comparison == FilterComparison::Equal);
}

Owner<GCondition> GConditionInt::clone() const { return Owner<GCondition>(new GConditionInt(*this)); }

bool GConditionInt::isEqual(const GCondition& other) const {
    const auto* same = asKindOf<GConditionInt>(&other);
    return same && same->m_subject == m_subject && same->m_comparison == m_comparison && same->m_value == m_value;
}

// ---- Directions ---------------------------------------------------------------------------------------------------

void GConditionDir::setRange(double min, double max) {
    m_hasRange = true;
    m_range[0] = min;
    m_range[1] = max;
}

// Leaves the outputs untouched if there is no range.
bool GConditionDir::getRange(double* min, double* max) const {
    if (m_hasRange) {
        *min = m_range[0];
        *max = m_range[1];
    }
    return m_hasRange;
}

// The direction is written even when false is returned for a missing range.
bool GConditionDir::getDirAndRange(XYZ* direction, double* min, double* max) const {
    *direction = m_direction;
    return getRange(min, max);
}

Owner<GConditionDir> GConditionDir::cloneWithRange(double min, double max) const {
    Owner<GConditionDir> result(new GConditionDir(*this));
    result->setRange(min, max);
    return result;
}

bool GConditionDir::holds(const GFilterTestData& data) const {
    if ((m_viewKind == FilterConditionType::SectionDirection && data.getViewType() != ViewType::Section) ||
        (m_viewKind == FilterConditionType::ThreeDDirection && data.getViewType() != ViewType::ThreeD) ||
        !data.getDirection())
        return false;
    int sense = vecsAreParallel(m_direction, *data.getDirection());
    if (!sense || (m_comparison == FilterConditionType::SameSense && sense < 0) ||
        (m_comparison == FilterConditionType::OppositeSense && sense > 0))
        return false;
    if (!m_hasRange || !data.getPoint())
        return true;
    // The unit vector makes the result a length: for direction (0, 0, 2) and point (5, 0, 3) it is
    // 3, which a range from 0 to 4 accepts.
    double along = vecDot(m_direction.unit(), *data.getPoint());
    return along >= m_range[0] - kVecTolerance && along <= m_range[1] + kVecTolerance;
}

Owner<GCondition> GConditionDir::clone() const { return Owner<GCondition>(new GConditionDir(*this)); }

bool GConditionDir::isEqual(const GCondition& other) const {
    const auto* same = asKindOf<GConditionDir>(&other);
    return same && same->m_viewKind == m_viewKind && same->m_comparison == m_comparison &&
           vecAlmostEqual(same->m_direction, m_direction) && same->m_hasRange == m_hasRange &&
           (!m_hasRange || (almostEqual(same->m_range[0], m_range[0]) && almostEqual(same->m_range[1], m_range[1])));
}

void GConditionDir::transform(const Trf& trf) {
    double scale = 1;
    if (!trf.isConformal(&scale))
        return;
    // Dividing by the scale keeps the vector's length. The direction must be updated first, since
    // the limits are shifted by the origin's component along the new one: without rotation,
    // direction z, scale 2 and origin (0, 0, 5) turn the range 0 to 3 into 5 to 11.
    m_direction = trf.mapVector(m_direction) / scale;
    for (double& limit : m_range)
        limit = limit * scale + vecDot(trf.getOrigin(), m_direction.unit());
}
