// Finds nodes in graphics, including those of types drawn by instances.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Trf.h"

class GFilterTestData;
class GNode;
class Geometry;

// The possible results of a test for a node.
struct GNodeSearchAnswer {
    enum Enum : int {
        Skip = -1,        // ignore the node and everything below it
        Take = 0,         // take the node, but not what is below it
        Pass = 1,         // ignore the node, but test what is below it
        TakeAndPass = 2,  // take the node and test what is below it
    };
};

// Returns nodes in tree order. The transforms map each node's coordinates to those of the root.
void parseForGNodes(const GNode* root, const kvo::Closure1<const GNode*, int>& test, Arr<const GNode*>* found,
                    Arr<Trf>* trfs = nullptr);
// For modifying nodes. Doesn't descend into the graphics of types.
void parseForGNodes_(GNode* root, const kvo::Closure1<const GNode*, int>& test, Arr<GNode*>* found);

struct GShownNode {
    const GNode* m_node = nullptr;
    Trf m_trf;             // maps its coordinates to those of the base
    ElementId m_gStyleId;  // its own, or that of its parent
};

// Returns only nodes that the view shows, even if they are hidden. Filters are evaluated in their own coordinates.
void parseForShownNodes(const GNode* root, const GFilterTestData& view, const kvo::Closure1<const GNode*, int>& test,
                        Arr<GShownNode>* found, const Trf& base = Trf());
// The solids visible in the view.
void parseForGeometry(const GNode* root, const GFilterTestData& view, Arr<const Geometry*>* solids,
                      Arr<Trf>* trfs = nullptr, const Trf& base = Trf());
