// Calculates bounding boxes of graphics.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Outline.h"

class DBView;
class GCurve;
class GNode;
class GRep;
class Trf;

class GOutliner {
public:
    // For a rotated type, uses the bounding box of its transformed box. With `isExact`, all its solids and curves are
    // examined instead, which takes longer.
    explicit GOutliner(bool isExact = false) : m_isExact(isExact) {}

    // Adds a node and everything below it, including the graphics of instances. Nodes for which the test returns true
    // are excluded.
    void addGNode(const GNode* node, const kvo::Closure1<const GNode*, bool>* isExcluded = nullptr);
    void addGCurve(const GCurve* curve);
    const Outline& getOutline() const { return m_box; }

    bool hasMetInstances() const { return m_hasMetInstances; }

    // The exact box. Fails if nothing has an extent.
    static Err computeOutline(const GNode* node, Outline* box,
                              const kvo::Closure1<const GNode*, bool>* isExcluded = nullptr);
    // Stores the box in the graphics, so that it isn't calculated again.
    static void computeAndSetBBox(GRep* grep, const DBView* view = nullptr,
                                  const kvo::Closure1<const GNode*, bool>* isExcluded = nullptr);

private:
    void addPlaced(const GNode& node, const Trf& trf, const kvo::Closure1<const GNode*, bool>* isExcluded);
    bool m_isExact;
    bool m_hasMetInstances = false;
    Outline m_box;
};
