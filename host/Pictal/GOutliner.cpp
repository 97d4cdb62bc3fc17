/*
 * Collects the extents of a tree of nodes in m_box. Outside of instances, nodes add themselves
 * directly. For an instance, either the stored box of its type is transformed, which is fast, or
 * addPlaced visits the nodes of the type one by one with the accumulated transform.
 */
#include "Pictal/GOutliner.h"

#include "Pictal/GCurve.h"
#include "Pictal/GInstance.h"
#include "Pictal/GInstanceWalk.h"

namespace {
// Whether transformed boxes stay exact, because axes are mapped to axes.
bool isAlongAxes(const Trf& trf) {
    for (int axis = 0; axis < 3; ++axis)
        if (vecGetBaseIndex(trf.mapVector(vecGetBasis(axis)).unit()) < 0)
            return false;
    return true;
}
}  // namespace

void GOutliner::addGNode(const GNode* node, const kvo::Closure1<const GNode*, bool>* isExcluded) {
    if (!node || (isExcluded && (*isExcluded)(node)))
        return;
    node->addToBBox(&m_box);
    for (int i = 0; i < node->numSubNodes(); ++i)
        addGNode(node->getSubNode(i), isExcluded);
    if (node->getNodeType() != GNodeType::GInstance)
        return;
    m_hasMetInstances = true;
    const auto* instance = static_cast<const GInstance*>(node);
    GInstanceWalk walk(*instance);
    Outline box;
    if (!walk.getGRep())
        return;
    // The stored box covers the whole type, so it can't be used if nodes may be excluded. Without
    // either condition, a type whose getBBox returns false adds nothing.
    if (isExcluded || m_isExact) {
        addPlaced(*walk.getGRep(), instance->getTrf(), isExcluded);
    } else if (walk.getGRep()->getBBox(&box)) {
        box.transform(instance->getTrf());
        m_box.addOutline(box);
    }
}

void GOutliner::addPlaced(const GNode& node, const Trf& trf, const kvo::Closure1<const GNode*, bool>* isExcluded) {
    if (isExcluded && (*isExcluded)(&node))
        return;
    Outline box;
    node.addToBBox(&box);
    if (!box.isEmpty()) {
        // Turning a box enlarges it: a circle of diameter 1 turned by 45° in its plane still
        // measures 1, but its turned box 1.41. So a copy of the node is transformed and measured
        // instead.
        if (!isAlongAxes(trf)) {
            Owner<GNode> placed = node.deepCopy();
            box = Outline();
            if (!placed->transform(trf))
                placed->addToBBox(&box);
        } else {
            box.transform(trf);
        }
        m_box.addOutline(box);
    }
    // Subnodes are measured separately, because addToBBox covers only the node itself.
    for (int i = 0; i < node.numSubNodes(); ++i)
        addPlaced(*node.getSubNode(i), trf, isExcluded);
    if (node.getNodeType() != GNodeType::GInstance)
        return;
    const auto& instance = static_cast<const GInstance&>(node);
    GInstanceWalk walk(instance);
    if (walk.getGRep())
        addPlaced(*walk.getGRep(), trf * instance.getTrf(), isExcluded);
}

void GOutliner::addGCurve(const GCurve* curve) {
    if (curve)
        curve->addToBBox(&m_box);
}

Err GOutliner::computeOutline(const GNode* node, Outline* box, const kvo::Closure1<const GNode*, bool>* isExcluded) {
    // Exact, so stored boxes of types aren't used. If nothing has an extent, the caller's box
    // isn't changed.
    GOutliner outliner(true);
    outliner.addGNode(node, isExcluded);
    if (outliner.m_box.isEmpty())
        return Err_Failure;
    *box = outliner.m_box;
    return Err_Success;
}

void GOutliner::computeAndSetBBox(GRep* grep, const DBView*, const kvo::Closure1<const GNode*, bool>* isExcluded) {
    if (!grep)
        return;
    GOutliner outliner;
    // Starts below the GRep, so the test isn't called for the GRep itself.
    for (int i = 0; i < grep->numSubNodes(); ++i)
        outliner.addGNode(grep->getSubNode(i), isExcluded);
    grep->setBBox(outliner.m_box);
}
