// Traverses graphics with a handler for each kind of node.
//
//     GVisitorActionMap s_actions([](GVisitorActionMap& map) { map.set(GNodeType::GCurve, &visitCurve); });
//
// A node without a handler is passed to the handler of its nearest base kind. If there is none, its sub-nodes are
// visited.
#pragma once

#include "Formex/GeometryEnumerations.h"

#include <array>

class DBView;
class GNode;
class GVisitor;

class GVisitorActionMap {
public:
    // Any result other than 0 stops the traversal and is returned.
    using Action = int (*)(GVisitor& visitor, const GNode* node);

    GVisitorActionMap() = default;
    explicit GVisitorActionMap(void (*fill)(GVisitorActionMap&)) { fill(*this); }
    void set(int nodeType, Action action) { m_actions[nodeType] = action; }
    Action find(int nodeType) const;  // never null
    int run(GVisitor& visitor, const GNode* node) const;

private:
    std::array<Action, 64> m_actions = {};
};

class GVisitor {
public:
    GVisitor() = default;
    GVisitor(const GVisitor& outer, const GNode* node) : m_node(node), m_depth(outer.m_depth + 1) {}

    virtual int visitNested(const GNode* node) = 0;  // with a copy of the visitor, one level deeper
    virtual int visitNode(const GNode* node) = 0;    // with the visitor itself
    virtual ~GVisitor() = default;
    virtual const DBView* getDBView() const { return nullptr; }
    virtual bool isExcluded(const GNode*) const { return false; }

    const GNode* getNode() const { return m_node; }
    int getDepth() const { return m_depth; }  // -1 before the first node

protected:
    GVisitor(const GVisitor&) = default;
    const GNode* m_node = nullptr;
    int m_depth = -1;
};
