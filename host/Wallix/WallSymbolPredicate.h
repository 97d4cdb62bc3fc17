// Accepts the types of walls.
#pragma once

#include "TovelDB/Search/SymbolPredicate.h"

class WallSymbolPredicate : public SymbolPredicate {
    A_CLASS(WallSymbolPredicate)
public:
    // Curtain walls and stacked walls can be left out; there are only basic ones here.
    explicit WallSymbolPredicate(bool = true, bool = true, bool = true, bool = true) {}

    bool operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const override;
    Owner<SymbolPredicate> copy() const override;
};
