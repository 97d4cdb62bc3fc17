// The boxes round graphics.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Outline.h"

class DBView;
class GCurve;
class GNode;
class GRep;

class GOutliner {
public:
    // Adds a node with all below it, also what its instances draw. Nodes for which the test answers true are left out.
    void addGNode(const GNode* node, const kvo::Closure1<const GNode*, bool>* isExcluded = nullptr);
    void addGCurve(const GCurve* curve);
    const Outline& getOutline() const { return m_box; }

    static Err computeOutline(const GNode* node, Outline* box);  // fails when nothing has an extent
    // Keeps the box in the representation, so that it is not computed again.
    static void computeAndSetBBox(GRep* grep, const DBView* view = nullptr,
                                  const kvo::Closure1<const GNode*, bool>* isExcluded = nullptr);

private:
    Outline m_box;
};
