#include "Pictal/GTagomizer.h"

#include "Formex/GeomEdit.h"

void GTagomizer::tagomize(GNode* node) {
    if (!node || !m_generator)
        return;
    if (auto* solid = asKindOf<Geometry>(node)) {
        const int oldTag = solid->getGeometryTag(), number = m_count++;
        copyInto(*solid);
        // The first solid of a member has the same name as that of an ordinary one.
        solid->setGeometryTag(m_generator,
                              CurveHist(CurveHistoryKind::CopiedGeometry, m_memberIdx, number ? number : -1));
        const ElementId* material =
            m_materials ? kvo::find(*m_materials, oldTag >= m_baseTag ? oldTag - m_baseTag : oldTag) : nullptr;
        if (material && m_newMaterials)
            (*m_newMaterials)[solid->getGeometryTag()] = *material;
    }
    for (int i = 0; i < node->numSubNodes(); ++i)
        tagomize(node->getSubNode(i));
}

// Several solids may have the same tags, for instance if a nested type contains one twice. Further copies are named
// after the previous copy, with a negative number, because it isn't a tag of the nested type.
void GTagomizer::copyInto(Geometry& solid) {
    kvo::Map<int, TagIdxPair> known;
    std::vector<int> faces, edges;
    for (int i = 0; i < solid.getNumFaces(); ++i)
        faces.push_back(solid.getFace(i)->getTag());
    for (int i = 0; i < solid.getNumEdges(); ++i)
        edges.push_back(solid.getEdge(i)->getTag());
    for (const std::vector<int>* tags : {&faces, &edges})
        for (const int tag : *tags)
            if (const int* copy = tag >= 0 ? kvo::find(m_copies, tag) : nullptr)
                known[tag] = {-2 - *copy, m_memberIdx};
            else if (const int* key = m_keys ? kvo::find(*m_keys, tag) : nullptr)
                known[tag] = {*key, m_memberIdx};
    GeomCopyData data(m_generator, m_memberIdx);
    data.m_tagPairs = &known;
    solid = *solid.copy(data);
    const auto sourceOf = [&](int tag) {
        const TagIdxPair* other = kvo::find(known, tag);
        return other ? other->tag : tag;
    };
    for (const int tag : faces)
        if (tag >= 0)
            m_copies[tag] = m_generator->getFaceId(FaceHist(FaceHistoryKind::CopiedFace, sourceOf(tag), m_memberIdx));
    for (const int tag : edges)
        if (tag >= 0)
            m_copies[tag] = m_generator->getEdgeId(EdgeHist(EdgeHistoryKind::CopiedEdge, sourceOf(tag), m_memberIdx));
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
