/*
 * Copies a node tree in its own coordinates and then transforms the finished copy once at the
 * root. The recursion runs through copyNode, which opens groups only for a helper or for
 * flattening; otherwise a plain deep copy is enough. A helper is called before a node's content is
 * copied and again afterwards, so the copies it sees don't have the final transform yet.
 */
#include "Pictal/GCopyTrfVisitor.h"

#include "Pictal/GElement.h"
#include "Pictal/GFilter.h"
#include "Pictal/GInstance.h"
#include "Pictal/GInstanceWalk.h"

Owner<GNode> GCopyTrfVisitor::copy(const GNode* node) {
    if (!node || !m_trf.isConformal())
        return nullptr;
    Owner<GNode> result = copyNode(*node);
    if (result && !m_trf.isIdentity(0))
        result->transform(m_trf);
    return result;
}

Err GCopyTrfVisitor::modify(GNode* node) const { return node ? node->transform(m_trf) : Err_InvalidInput; }

namespace {
// A copy of the group without its content.
Owner<GGroup> copyShell(const GGroup& group, bool keepsFilter) {
    Owner<GGroup> result;
    if (group.getNodeType() == GNodeType::Kind13 || group.getNodeType() == GNodeType::GRep) {
        const auto& grep = static_cast<const GRep&>(group);
        Owner<GRep> copy(group.getNodeType() == GNodeType::Kind13 ? new GElement : new GRep);
        copy->setObjectType(grep.getObjectType());
        copy->setSubInstanceFlags(grep.getSubInstanceFlags());
        result = std::move(copy);
    } else if (group.getNodeType() == GNodeType::GFilter && keepsFilter) {
        Owner<GFilter> copy(new GFilter);
        copy->assignGConditions(static_cast<const GFilter&>(group));
        result = std::move(copy);
    } else {
        // Filters that aren't kept also end here, so their content loses its conditions.
        result.reset(new GGroup);
    }
    result->assignGInfo(group);
    return result;
}
}  // namespace

Owner<GNode> GCopyTrfVisitor::copyNode(const GNode& node) {
    // exitGNode isn't called for a node that was refused; for an entered one it is called even if
    // the copy is null.
    if (m_helper && !m_helper->enterGNode(&node))
        return nullptr;
    Owner<GNode> result;
    const auto* group = asKindOf<GGroup>(&node);
    if (node.getNodeType() == GNodeType::GInstance) {
        result = copyInstance(static_cast<const GInstance&>(node));
    } else if (group && (m_helper || m_flattens)) {
        const bool isFilter = node.getNodeType() == GNodeType::GFilter;
        Owner<GGroup> copy =
            copyShell(*group, !m_helper || !isFilter || m_helper->preserveGFilter(static_cast<const GFilter*>(&node)));
        for (int i = 0; i < node.numSubNodes(); ++i)
            copy->attachSubNode(copyNode(*node.getSubNode(i)));
        result = std::move(copy);
    } else {
        result = node.deepCopy();
    }
    if (m_helper && result)
        m_helper->processAfterCopying(&node, result.get());
    if (m_helper)
        m_helper->exitGNode(&node);
    return result;
}

Owner<GNode> GCopyTrfVisitor::copyInstance(const GInstance& instance) {
    // Flattening takes precedence: the helper isn't asked then.
    if (!m_flattens && (!m_helper || m_helper->preserveGInstance(&instance)))
        return instance.deepCopy();
    GInstanceWalk walk(instance);
    if (!walk.getGRep())
        return nullptr;
    Owner<GGroup> group(new GGroup);
    group->assignGInfo(instance);
    for (int i = 0; i < walk.getGRep()->numSubNodes(); ++i)
        group->attachSubNode(copyNode(*walk.getGRep()->getSubNode(i)));
    // Nested instances have already been placed within this one, so transforms apply from the
    // inside out: shifts of 1 inside and 10 outside move a point at 0 to 11.
    group->transform(instance.getTrf());
    return group;
}

Owner<GRep> copyGNodeToGRep(const GNode* node, GCopyTrfVisitor& visitor) {
    Owner<GNode> copy = visitor.copy(node);
    // Ownership is released only once the type is certain; any other copy is deleted on return.
    return Owner<GRep>(asKindOf<GRep>(copy.get()) ? static_cast<GRep*>(copy.release()) : nullptr);
}
