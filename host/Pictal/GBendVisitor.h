// Copies graphics bent from a line onto a curve: every solid and every curve. When one of them cannot be bent, there is
// no copy at all.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class FillPatternTable;
class GNode;
class GeometryBender;
class Trf;

class GBendVisitor {
public:
    explicit GBendVisitor(const GeometryBender& bender, const FillPatternTable* patterns = nullptr)
        : m_bender(bender), m_patterns(patterns) {}

    // Placed types come as copies of what they draw; controls are left out. Null on failure.
    Owner<GNode> bend(const GNode* node, Err* err = nullptr) const;

private:
    Err bendInPlace(Owner<GNode>& node) const;
    Err bendPolyLine(Owner<GNode>& node) const;
    Err bendPolyMesh(Owner<GNode>& node) const;
    Err getTrfOf(const GNode& node, Trf* trf) const;
    const GeometryBender& m_bender;
    const FillPatternTable* m_patterns;
};
