// A node that owns other nodes, in drawing order.
#pragma once

#include "Pictal/GNode.h"

class GGroup : public GNode {
    A_CLASS(GGroup)
public:
    GGroup() = default;
    GGroup(const GGroup& other);  // copies the whole subtree

    // -1 appends. Throws an exception, before anything is moved, if the node belongs to another group.
    void attachSubNode(Owner<GNode> node, int index = -1);
    void attachSubNode(GNode* node, int index = -1) { attachSubNode(Owner<GNode>(node), index); }
    Owner<GNode> detachSubNode(int index);  // null if there is none
    void clear();

    // GNode
    int getNodeType() const override { return GNodeType::GGroup; }
    int numSubNodes() const override { return m_nodes.size(); }
    const GNode* getSubNode(int index) const override;
    using GNode::getSubNode;
    Err transform(const Trf& trf) override;

    // AObject
    void fieldsReplaced_() override;

protected:
    GNode* deepCopy_() const override { return new GGroup(*this); }
    virtual void contentChanged_() {}

private:
    OwnerArr<GNode> m_nodes;
};
