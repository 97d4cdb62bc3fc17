// A condition that a view must meet for a filter to show its content.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/AObject.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class GFilterTestData;
class Trf;

class GCondition : public AObject {
    A_CLASS(GCondition)
public:
    virtual int getTypeCode() const = 0;  // see FilterConditionType
    virtual bool holds(const GFilterTestData& data) const = 0;
    virtual Owner<GCondition> clone() const = 0;
    virtual bool isEqual(const GCondition& other) const = 0;
    virtual void transform(const Trf&) {}
    // False if the condition has no direction or no range.
    virtual bool getDirAndRange(XYZ* /*direction*/, double* /*min*/, double* /*max*/) const { return false; }
    virtual void setRange(double /*min*/, double /*max*/) {}
};
using GConditionBase = GCondition;

// Compares the view type or detail level with a number.
class GConditionInt : public GCondition {
    A_CLASS(GConditionInt)
public:
    GConditionInt() = default;
    GConditionInt(int subject, int comparison, int value)  // see FilterComparison
        : m_subject(subject), m_comparison(comparison), m_value(value) {}
    int getValue() const { return m_value; }

    // GCondition
    int getTypeCode() const override { return m_subject; }
    bool holds(const GFilterTestData& data) const override;
    Owner<GCondition> clone() const override;
    bool isEqual(const GCondition& other) const override;

private:
    int m_subject = 0, m_comparison = 0, m_value = 0;
};

// Compares a direction with the direction towards the viewer. It can be limited to a range along the direction, which
// is only tested if the view provides a point.
class GConditionDir : public GCondition {
    A_CLASS(GConditionDir)
public:
    GConditionDir() = default;
    // `comparison` is OppositeSense, SameSense or Parallel (FilterConditionType).
    GConditionDir(int comparison, const XYZ& direction, bool = false, bool = false)
        : m_comparison(comparison), m_direction(direction) {}
    // `viewKind` is SectionDirection or ThreeDDirection; the condition then only holds in such views.
    GConditionDir(int viewKind, int comparison, const XYZ& direction)
        : m_viewKind(viewKind), m_comparison(comparison), m_direction(direction) {}

    const XYZ& getDirection() const { return m_direction; }
    bool getRange(double* min, double* max) const;
    Owner<GConditionDir> cloneWithRange(double min, double max) const;

    // GCondition
    int getTypeCode() const override { return m_comparison; }
    bool holds(const GFilterTestData& data) const override;
    Owner<GCondition> clone() const override;
    bool isEqual(const GCondition& other) const override;
    void transform(const Trf& trf) override;
    bool getDirAndRange(XYZ* direction, double* min, double* max) const override;
    void setRange(double min, double max) override;

private:
    int m_viewKind = 0, m_comparison = 0;
    XYZ m_direction;
    bool m_hasRange = false;
    double m_range[2] = {0, 0};
};
