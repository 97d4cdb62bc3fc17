/*
 * Finds the bounding box and the first solid of a tree of graphics, and keeps the box together
 * with data derived from it. Both caches depend on one flag: derived data is only accepted while a
 * box is known, and keepBBox() stores none if the outliner met instances. So keepBBox() or
 * setBBox() has to come before keepDerived(), which otherwise drops its argument silently.
 */
#include "Pictal/GRep.h"

#include "Formex/Geometry.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GElement.h"
#include "Pictal/GOutliner.h"

A_CLASS_DEF(GRep, GGroup, A_CREATE)
A_FIELDS(GRep, 1, A_F(m_objectType), A_F(m_subInstanceFlags), A_F(m_bbox), A_F(m_bboxKnown))
A_CLASS_DEF(GElement, GRep, A_CREATE)
A_FIELDS(GElement, 1)

Owner<GRep> GRep::copy() const {
    // The cached box stays unknown, because it would describe sub-nodes that the copy doesn't
    // have.
    Owner<GRep> result(new GRep);
    result->assignGInfo(*this);
    result->m_objectType = m_objectType;
    result->m_subInstanceFlags = m_subInstanceFlags;
    return result;
}

bool GRep::getBBox(Outline* box) const {
    // An unknown box is computed again on each call and isn't stored here.
    if (!m_bboxKnown) {
        GOutliner outliner;
        for (int i = 0; i < numSubNodes(); ++i)
            outliner.addGNode(getSubNode(i));
        *box = outliner.getOutline();
    } else {
        *box = m_bbox;
    }
    return !box->isEmpty();
}

void GRep::keepBBox() const {
    if (m_bboxKnown)
        return;
    GOutliner outliner;
    for (int i = 0; i < numSubNodes(); ++i)
        outliner.addGNode(getSubNode(i));
    if (!outliner.hasMetInstances())
        const_cast<GRep*>(this)->setBBox(outliner.getOutline());
}

void GRep::setBBox(const Outline& box) {
    m_bbox = box;
    m_bboxKnown = true;
}

void GRep::keepDerived(std::shared_ptr<const Derived> derived) const {
    GOutliner outliner;
    for (int i = 0; i < numSubNodes() && m_bboxKnown; ++i)
        outliner.addGNode(getSubNode(i));
    // Instances are checked even though a box is known, because setBBox() accepts one for graphics
    // that contain them.
    if (m_bboxKnown && !outliner.hasMetInstances())
        std::atomic_store(&m_derived.object, std::move(derived));
}

namespace {
const Geometry* findGeometry(const GNode* node) {
    if (const auto* geometry = asKindOf<Geometry>(node))
        return geometry;
    // The search is depth first, so a solid nested in an earlier sub-node wins over a later direct
    // one.
    for (int i = 0; i < node->numSubNodes(); ++i)
        if (const Geometry* found = findGeometry(node->getSubNode(i)))
            return found;
    return nullptr;
}
}  // namespace

const Geometry* GRep::getGeometry() const { return findGeometry(this); }
