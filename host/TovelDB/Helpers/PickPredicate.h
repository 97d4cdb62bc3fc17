// Tests whether a pick, or a whole element, is selected.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Pictal/Pick.h"

class PickPredicate : public kvo::Closure1<const Pick&, bool> {
public:
    virtual bool operator()(ElementId element) const = 0;
    using kvo::Closure1<const Pick&, bool>::operator();
};

// Accepts elements that are picked as a whole.
class IsPicked : public PickPredicate {
public:
    explicit IsPicked(const kvo::Set<ElementId>& ids) : m_ids(ids) {}
    bool operator()(ElementId id) const override { return m_ids.count(id) != 0; }
    bool operator()(const Pick& pick) const override { return pick.isElement() && m_ids.count(pick.getElemId()); }

private:
    const kvo::Set<ElementId>& m_ids;
};
