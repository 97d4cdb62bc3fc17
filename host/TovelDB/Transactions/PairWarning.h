// A warning about two elements that don't fit together. It exists as long as the problem does.
#pragma once

#include "Ostrel/ElementId.h"
#include "TovelDB/Transactions/PostedWarning.h"

class PairWarning : public PostedWarning {
    A_CLASS(PairWarning)
public:
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents) const override;
    int internalCompare(const PostedWarning* other) const override;
    // Posts or removes the warning, depending on the current state.
    void update(ADocument* doc) const;

protected:
    PairWarning() = default;
    PairWarning(ElementId first, ElementId second) : m_first(first), m_second(second) {}

    ElementId m_first;
    ElementId m_second;
};
