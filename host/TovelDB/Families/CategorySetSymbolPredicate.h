// Accepts the types of given categories.
#pragma once

#include "TovelDB/Search/SymbolPredicate.h"

class CategorySetSymbolPredicate : public SymbolPredicate {
    A_CLASS(CategorySetSymbolPredicate)
public:
    explicit CategorySetSymbolPredicate(kvo::Set<ElementId> categories) : m_categories(std::move(categories)) {}

    bool operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const override;
    Owner<SymbolPredicate> copy() const override;

protected:
    bool mergeImpl(const SymbolPredicate& other) override;  // accepts only what both accepted

private:
    kvo::Set<ElementId> m_categories;
};
