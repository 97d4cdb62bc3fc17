/*
 * Chooses the handler for a node by climbing from its kind to more general ones, and supplies the
 * default that visits what the node contains. run() calls the handler from find(); the default
 * leads through traverseSubnodes() back to the visitor's visitNested(), and the first result other
 * than 0 ends the loops there.
 */
#include "Pictal/GVisitor.h"

#include "Pictal/GBRep.h"

namespace {
int baseOf(int nodeType) {
    switch (nodeType) {
        case GNodeType::Kind13:
            return GNodeType::GRep;
        case GNodeType::GRep:
        case GNodeType::GFilter:
            return GNodeType::GGroup;
        default:
            return GNodeType::Kind27;
    }
}
int traverseChildren(GVisitor& visitor, const GNode* node) { return node->traverseSubnodes(visitor); }
}  // namespace

GVisitorActionMap::Action GVisitorActionMap::find(int nodeType) const {
    // For example, Kind13 tries its own slot, then those of GRep, GGroup and Kind27. The climb
    // ends at Kind27, so a handler set for it serves as the last resort before the default.
    while (!m_actions[nodeType] && nodeType != GNodeType::Kind27)
        nodeType = baseOf(nodeType);
    return m_actions[nodeType] ? m_actions[nodeType] : &traverseChildren;
}

int GVisitorActionMap::run(GVisitor& visitor, const GNode* node) const {
    return find(node->getNodeType())(visitor, node);
}

// Also visits the faces of solids and the regions on faces, which aren't sub-nodes.
int GNode::traverseSubnodes(GVisitor& visitor) const {
    if (const auto* solid = asKindOf<GBRep>(this))
        for (int i = 0; i < solid->getNumGFaces(); ++i)
            if (int result = visitor.visitNested(solid->getGFace(i)))
                return result;
    if (const auto* face = asKindOf<GFace>(this))
        for (int i = 0; i < face->getNumRegions(); ++i)
            if (int result = visitor.visitNested(face->getRegion(i)))
                return result;
    for (int i = 0; i < numSubNodes(); ++i)
        if (int result = visitor.visitNested(getSubNode(i)))
            return result;
    return 0;
}
