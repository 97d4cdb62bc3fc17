// A group that is only visible in views that meet all its conditions.
#pragma once

#include "Pictal/GCondition.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GGroup.h"

// Adds owned conditions to a group to decide which views show its nodes. isGoodView() requires all
// of them, so a filter without conditions accepts any view. Copies get their own clones, so
// transforming one filter doesn't affect the conditions of another.
class GFilter : public GGroup {
    A_CLASS(GFilter)
public:
    GFilter() = default;
    GFilter(const GFilter& other);

    int getNumConditions() const { return m_conditions.size(); }
    const GCondition* getCondition(int index) const { return m_conditions[index]; }
    GCondition* getCondition(int index) { return m_conditions[index]; }
    // Doesn't look for duplicates; a repeated condition changes neither isGoodView() nor
    // hasEqualConditions().
    void addCondition(Owner<GCondition> condition) { m_conditions.append(std::move(condition)); }
    void addCondition(int subject, int comparison, int value);
    void assignGConditions(const GFilter& other);
    void transformConditions(const Trf& trf);
    bool hasEqualConditions(const GFilter& other) const;  // in any order
    bool isGoodView(const GFilterTestData& data) const;   // whether all conditions hold

    // GNode
    int getNodeType() const override { return GNodeType::GFilter; }
    Err transform(const Trf& trf) override;

protected:
    GNode* deepCopy_() const override { return new GFilter(*this); }

private:
    OwnerArr<GCondition> m_conditions;
};
