// Accepts the types of walls.
#pragma once

#include "TovelDB/Search/SymbolPredicate.h"

class HostObjAttr;

bool isCurtainWallType(const HostObjAttr& type);

class WallSymbolPredicate : public SymbolPredicate {
    A_CLASS(WallSymbolPredicate)
public:
    explicit WallSymbolPredicate(bool acceptsCurtainWalls) : m_acceptsCurtainWalls(acceptsCurtainWalls) {}

    bool operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const override;
    // The copy keeps the choice about curtain walls and belongs to the caller.
    Owner<SymbolPredicate> copy() const override;

private:
    // Only widens the selection: basic wall types are accepted either way.
    bool m_acceptsCurtainWalls;
};
