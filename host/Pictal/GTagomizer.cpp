#include "Pictal/GTagomizer.h"

#include "Formex/GeomEdit.h"

void GTagomizer::tagomize(GNode* node) {
    if (!node || !m_generator)
        return;
    if (auto* solid = asKindOf<Geometry>(node)) {
        const int oldTag = solid->getGeometryTag(), number = m_count++;
        *solid = *solid->copy(GeomCopyData(m_generator, m_memberIdx));
        // The first solid of a member is named like that of a plain one.
        solid->setGeometryTag(m_generator, CurveHist(CurveHistoryKind::CopiedGeometry, m_memberIdx, number ? number : -1));
        const ElementId* material = m_materials ? kvo::find(*m_materials, oldTag >= m_baseTag ? oldTag - m_baseTag : oldTag) : nullptr;
        if (material && m_newMaterials)
            (*m_newMaterials)[solid->getGeometryTag()] = *material;
    }
    for (int i = 0; i < node->numSubNodes(); ++i)
        tagomize(node->getSubNode(i));
}

void GNodeMarker::mark(GNode* node) const {
    if (!node)
        return;
    node->setTag(-1);
    if (auto* solid = asKindOf<Geometry>(node)) {
        for (int i = 0; i < solid->getNumFaces(); ++i)
            solid->getFace(i)->setTag(-1);
        for (int i = 0; i < solid->getNumEdges(); ++i)
            solid->getEdge(i)->setTag(-1);
    }
    for (int i = 0; i < node->numSubNodes(); ++i)
        mark(node->getSubNode(i));
}
