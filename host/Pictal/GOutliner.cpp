#include "Pictal/GOutliner.h"

#include "Pictal/GCurve.h"
#include "Pictal/GInstance.h"
#include "Pictal/GInstanceWalk.h"

void GOutliner::addGNode(const GNode* node, const kvo::Closure1<const GNode*, bool>* isExcluded) {
    if (!node || (isExcluded && (*isExcluded)(node)))
        return;
    node->addToBBox(&m_box);
    for (int i = 0; i < node->numSubNodes(); ++i)
        addGNode(node->getSubNode(i), isExcluded);
    if (node->getNodeType() != GNodeType::GInstance)
        return;
    const auto* instance = static_cast<const GInstance*>(node);
    GInstanceWalk walk(*instance);
    Outline box;
    if (const GRep* grep = walk.getGRep(); grep && grep->getBBox(&box)) {
        box.transform(instance->getTrf());
        m_box.addOutline(box);
    }
}

void GOutliner::addGCurve(const GCurve* curve) {
    if (curve)
        curve->addToBBox(&m_box);
}

Err GOutliner::computeOutline(const GNode* node, Outline* box) {
    GOutliner outliner;
    outliner.addGNode(node);
    if (outliner.m_box.isEmpty())
        return Err_Failure;
    *box = outliner.m_box;
    return Err_Success;
}

void GOutliner::computeAndSetBBox(GRep* grep, const DBView*, const kvo::Closure1<const GNode*, bool>* isExcluded) {
    GOutliner outliner;
    for (int i = 0; i < grep->numSubNodes(); ++i)
        outliner.addGNode(grep->getSubNode(i), isExcluded);
    grep->setBBox(outliner.m_box);
}
