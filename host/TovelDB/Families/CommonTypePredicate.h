// Accepts the types that all given elements could be switched to.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Search/SymbolPredicate.h"

class CommonTypePredicate : public SymbolPredicate {
    A_CLASS(CommonTypePredicate)
public:
    explicit CommonTypePredicate(const Arr<ElementId>& elements) : m_elements(elements) {}

    bool operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const override;
    Owner<SymbolPredicate> copy() const override;

protected:
    bool mergeImpl(const SymbolPredicate& other) override;

private:
    Arr<ElementId> m_elements;
};
