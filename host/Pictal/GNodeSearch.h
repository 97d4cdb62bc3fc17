// Finds nodes in graphics, also inside the types that instances draw.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Trf.h"

class GFilterTestData;
class GNode;
class Geometry;

// What a test answers for a node.
struct GNodeSearchAnswer {
    enum Enum : int {
        Skip = -1,        // neither the node nor what is below it
        Take = 0,         // the node, not what is below it
        Pass = 1,         // not the node; what is below it is tested
        TakeAndPass = 2,  // both
    };
};

// In the order of the tree. The transforms lead from each node's coordinates to those of the root.
void parseForGNodes(const GNode* root, const kvo::Closure1<const GNode*, int>& test, Arr<const GNode*>* found,
                    Arr<Trf>* trfs = nullptr);
// For changing them: stays out of the types' own graphics.
void parseForGNodes_(GNode* root, const kvo::Closure1<const GNode*, int>& test, Arr<GNode*>* found);

struct GShownNode {
    const GNode* m_node = nullptr;
    Trf m_trf;             // leads from its coordinates to those of the base
    ElementId m_gStyleId;  // its own, or that of what it is part of
};

// Only what the view shows, whether it is hidden or not. Filters are asked in the coordinates that they are in.
void parseForShownNodes(const GNode* root, const GFilterTestData& view, const kvo::Closure1<const GNode*, int>& test,
                        Arr<GShownNode>* found, const Trf& base = Trf());
// The solids among them.
void parseForGeometry(const GNode* root, const GFilterTestData& view, Arr<const Geometry*>* solids,
                      Arr<Trf>* trfs = nullptr, const Trf& base = Trf());
