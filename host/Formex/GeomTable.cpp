/*
 * Uses ids as indices into two parallel arrays, one for generators and one for face types, and
 * finds the node that carries an id. New ids are appended at the end. The lookup of nodes is a
 * snapshot: findNodes walks the given trees and notes nodes by their tags, and getNode answers
 * from it until forgetNodes declares it out of date.
 */
#include "Formex/GeomTable.h"

#include "Formex/Geometry.h"
#include "Ostrel/ADDTable.h"

A_RECORD_DEF(GeomTable)
A_FIELDS(GeomTable, 1, A_F(m_generators), A_F(m_faceTypes))

namespace {
constexpr int kReserved = -2;
constexpr int kIdLimit = 0x10000000;
constexpr int kLargestGap = 100000;

// Faces that have been removed from their solid are added last, and only if no other node has their id.
class NodeCollector {
public:
    explicit NodeCollector(std::vector<const GNode*>* byId) : m_byId(byId) {}
    void addConsumedFaces() {
        for (const GFace* face : m_consumed)
            add(face);
    }
    void collect(const GNode* node) {
        if (!node)
            return;
        // Added before its descendants, so a parent wins if one of them has the same tag.
        add(node);
        for (int i = 0; i < node->numSubNodes(); ++i)
            collect(node->getSubNode(i));
        if (const auto* geometry = asKindOf<Geometry>(node)) {
            for (int i = 0; i < geometry->getNumFaces(); ++i)
                collect(geometry->getFace(i));
            for (int i = 0; i < geometry->getNumEdges(); ++i)
                add(geometry->getEdge(i));
            for (int i = 0; i < geometry->getNumConsumedFaces(); ++i)
                m_consumed.push_back(geometry->getConsumedFace(i));
        } else if (const auto* face = asKindOf<GFace>(node)) {
            for (int i = 0; i < face->getNumRegions(); ++i)
                collect(face->getRegion(i));
        }
    }

private:
    void add(const GNode* node) {
        // The first node found keeps the id; later ones with the same tag are passed over.
        if (const int id = node->getTag(); id >= 0 && id < int(m_byId->size()) && !(*m_byId)[id])
            (*m_byId)[id] = node;
    }
    std::vector<const GNode*>* m_byId;
    std::vector<const GFace*> m_consumed;
};
}  // namespace

bool GeomTable::canHold(int id) { return id >= 0 && id < kIdLimit; }

// ---- Ids ----------------------------------------------------------------------------------------------------------

int GeomTable::getGeomGeneratorId(int id) const {
    // A reserved id looks the same as an unknown one until takeId assigns it to a generator.
    return id >= 0 && id < m_generators.size() && m_generators[id] != kReserved ? m_generators[id] : -1;
}

int GeomTable::reserveId(int count, bool) {
    // The ids are consecutive: with 5 entries and a count of 3, ids 5 to 7 are reserved and 5 is
    // returned.
    int first = m_generators.size();
    for (int i = 0; i < count; ++i)
        addId(kReserved);
    return first;
}

int GeomTable::addId(int generatorId, int faceType) {
    m_generators.push_back(generatorId);
    m_faceTypes.resize(m_generators.size(), -1);
    m_faceTypes.back() = faceType;
    return m_generators.size() - 1;
}

// The table has an entry for each id up to the highest. An id far above the others must come from a damaged file and
// would exhaust the memory.
void GeomTable::takeId(int id, int generatorId, int faceType) {
    // With 50 entries, id 100050 is still accepted but 100051 is not.
    if (!canHold(id) || id > m_generators.size() + kLargestGap)
        return;
    if (id >= m_generators.size())
        m_generators.resize(id + 1, -1);
    m_faceTypes.resize(m_generators.size(), -1);
    m_generators[id] = generatorId;
    m_faceTypes[id] = faceType;
    forgetNodes();
}

// ---- Nodes --------------------------------------------------------------------------------------------------------

void GeomTable::findNodes(const std::vector<const GNode*>& roots, bool withConsumedFaces) const {
    // Sized for the ids known now; nodes with tags beyond that are left out.
    m_nodes.byId.assign(m_generators.size(), nullptr);
    NodeCollector collector(&m_nodes.byId);
    for (const GNode* root : roots)
        collector.collect(root);
    if (withConsumedFaces)
        collector.addConsumedFaces();
    m_nodes.isKnown = true;
}

void GeomTable::forgetNodes() { m_nodes.isKnown = false; }

const GNode* GeomTable::getNode(int id) const {
    return m_nodes.isKnown && id >= 0 && id < int(m_nodes.byId.size()) ? m_nodes.byId[id] : nullptr;
}

void GeomTable::clearGeomPointerForId(int id) {
    // Clears this one entry and leaves the rest of the snapshot usable, unlike forgetNodes.
    if (id >= 0 && id < int(m_nodes.byId.size()))
        m_nodes.byId[id] = nullptr;
}
