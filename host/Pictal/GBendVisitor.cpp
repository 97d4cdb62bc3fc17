#include "Pictal/GBendVisitor.h"

#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/GeometryBender.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCopyTrfVisitor.h"
#include "Pictal/GCurveDisplayOffset.h"
#include "Pictal/GGroup.h"

Owner<GNode> GBendVisitor::bend(const GNode* node, Err* err) const {
    Owner<GNode> copy = GCopyTrfVisitor(Trf(), true).copy(node);
    const Err result = copy ? bendInPlace(copy) : Err_InvalidInput;
    if (err)
        *err = result;
    return result ? nullptr : std::move(copy);
}

// Leaves null where nothing is to be drawn.
Err GBendVisitor::bendInPlace(Owner<GNode>& node) const {
    if (auto* group = asKindOf<GGroup>(node.get())) {
        for (int i = 0; i < group->numSubNodes(); ++i) {
            Owner<GNode> child = group->detachSubNode(i);
            if (Err err = bendInPlace(child))
                return err;
            if (child)
                group->attachSubNode(std::move(child), i);
            else
                --i;
        }
        return Err_Success;
    }
    if (node->getNodeType() == GNodeType::Kind8) {
        node.reset();
        return Err_Success;
    }
    if (auto* solid = asKindOf<Geometry>(node.get())) {
        const GNodeAttributeSurfacePatternBender patterns(m_patterns);
        return m_bender.bendGeometry(solid, nullptr, &patterns);
    }
    if (const auto* curve = asKindOf<GCurve>(node.get())) {
        Owner<GCurve> bent;
        if (Err err = m_bender.bendCurve(*curve, &bent))
            return err;
        node = std::move(bent);
        return Err_Success;
    }
    if (auto* face = asKindOf<Face>(node.get()))
        return m_bender.bendFace(face);
    if (auto* shown = asKindOf<GCurveDisplayOffset>(node.get()); shown && shown->getCurve()) {
        Owner<GCurve> bent;
        if (Err err = m_bender.bendCurve(*shown->getCurve(), &bent))
            return err;
        shown->setCurve(std::move(bent));
        return Err_Success;
    }
    // Texts, points and the like have no length to bend: they go with the section they stand in.
    Outline box;
    node->addToBBox(&box);
    Trf trf;
    if (Err err = m_bender.getSectionTrfAtPnt(box.isEmpty() ? XYZ() : 0.5 * (box.getMin() + box.getMax()), &trf))
        return err;
    return node->transform(trf);
}
