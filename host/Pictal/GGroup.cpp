/*
 * Maintains an ordered list of owned child nodes. Attaching sets a child's m_hasOwner and
 * detaching clears it, which is how a node that already has a group is recognised. Attaching,
 * detaching, clearing and transforming also call contentChanged_(), so derived classes can react.
 */
#include "Pictal/GGroup.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"

#define A_SOURCE "Graphics\\GGroup"

A_CLASS_DEF(GGroup, GNode, A_CREATE)
A_FIELDS(GGroup, 1, A_F_OPT(m_nodes, 1, 0, 0))

GGroup::GGroup(const GGroup& other) : GNode(other) {
    m_nodes.reserve(other.m_nodes.size());
    for (const GNode* node : other.m_nodes)
        attachSubNode(node->deepCopy());
}

void GGroup::attachSubNode(Owner<GNode> node, int index) {
    if (!node)
        return;
    if (node->m_hasOwner || node.get() == this) {
        // Gives up the pointer before throwing; otherwise unwinding would delete a node that its
        // group still owns, or this group itself.
        node.release();
        throwDualOwnership();
    }
    node->m_hasOwner = true;
    contentChanged_();
    if (index < 0 || index >= m_nodes.size())
        m_nodes.append(std::move(node));
    else
        m_nodes.insertAt(index, std::move(node));
}

const GNode* GGroup::getSubNode(int index) const {
    if (index >= 0 && index < m_nodes.size())
        return m_nodes[index];
    A_WARN("A group has no such node");
    return nullptr;
}

Owner<GNode> GGroup::detachSubNode(int index) {
    if (!getSubNode(index))
        return nullptr;
    Owner<GNode> node = m_nodes.release(index);
    m_nodes.removeAt(index);
    node->m_hasOwner = false;
    contentChanged_();
    return node;
}

void GGroup::clear() {
    m_nodes.clear();
    contentChanged_();
}

Err GGroup::transform(const Trf& trf) {
    if (!trf.isConformal())
        return Err_InvalidInput;
    // Called before the loop, because an error partway leaves earlier children transformed.
    contentChanged_();
    for (GNode* node : m_nodes)
        if (Err err = node->transform(trf))
            return err;
    return Err_Success;
}

// Replaced fields bypass attachSubNode(), so the owner marks are set here. Nulls go first because
// the loops dereference each node.
void GGroup::fieldsReplaced_() {
    m_nodes.removeNulls();
    for (GNode* node : m_nodes)
        node->m_hasOwner = true;
}
