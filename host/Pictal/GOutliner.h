// The boxes round graphics.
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
    // The box round a type that is placed askew is the box round its own box, unless it is to be exact: that takes a
    // look at each solid and curve of the type.
    explicit GOutliner(bool isExact = false) : m_isExact(isExact) {}

    // Adds a node with all below it, also what its instances draw. Nodes for which the test returns true are left out.
    void addGNode(const GNode* node, const kvo::Closure1<const GNode*, bool>* isExcluded = nullptr);
    void addGCurve(const GCurve* curve);
    const Outline& getOutline() const { return m_box; }

    bool hasMetInstances() const { return m_hasMetInstances; }

    // The exact box. Fails when nothing has an extent.
    static Err computeOutline(const GNode* node, Outline* box,
                              const kvo::Closure1<const GNode*, bool>* isExcluded = nullptr);
    // Keeps the box in the representation, so that it is not computed again.
    static void computeAndSetBBox(GRep* grep, const DBView* view = nullptr,
                                  const kvo::Closure1<const GNode*, bool>* isExcluded = nullptr);

private:
    void addPlaced(const GNode& node, const Trf& trf, const kvo::Closure1<const GNode*, bool>* isExcluded);
    bool m_isExact;
    bool m_hasMetInstances = false;
    Outline m_box;
};
