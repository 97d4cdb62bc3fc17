// Copies graphics while bending them from a line to a curve. If any solid or curve can't be bent, the whole copy fails.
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

    // Placed types are replaced by copies of their graphics; controls are omitted. Null on failure.
    Owner<GNode> bend(const GNode* node, Err* err = nullptr) const;

private:
    Err bendInPlace(Owner<GNode>& node) const;
    Err bendPolyLine(Owner<GNode>& node) const;
    Err bendPolyMesh(Owner<GNode>& node) const;
    Err getTrfOf(const GNode& node, Trf* trf) const;
    const GeometryBender& m_bender;
    const FillPatternTable* m_patterns;
};
