// All geometry ids of an element: the step that created each, and its current node. Ids count up from 0 and are never
// reused, so references to a face remain valid when the element is rebuilt.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"

#include <vector>

class GNode;

class GeomTable {
    A_RECORD(GeomTable)
public:
    int getMaxId() const { return m_generators.size() - 1; }  // -1 if there are none
    int getGeomGeneratorId(int id) const;                     // -1 if there is none or the id is only reserved

    int reserveId(int count = 1, bool = false);  // reserves ids without geometry and returns the first
    int addId(int generatorId, int faceType = -1);
    void takeId(int id, int generatorId, int faceType = -1);  // adds an id assigned elsewhere; later ids follow it

    // Nodes are not stored. The element specifies the trees to search, and a single traversal finds all nodes. Code
    // that modifies an element's graphics must call forgetNodes.
    bool areNodesKnown() const { return m_nodes.isKnown; }
    // During regeneration, later steps may need faces that earlier ones have removed.
    void findNodes(const std::vector<const GNode*>& roots, bool withConsumedFaces = false) const;
    void forgetNodes();
    const GNode* getNode(int id) const;
    void clearGeomPointerForId(int id);

    static bool canHold(int id);  // false for negative ids and for temporary ids of a regeneration
    // After reading, the table may lack ids that occur in histories. The element adds them before using the table.
    bool isComplete() const { return m_isComplete; }
    void setComplete() { m_isComplete = true; }

private:
    // A copied table belongs to other nodes, so they must be found again.
    struct Nodes {
        Nodes() = default;
        Nodes(const Nodes&) {}
        Nodes& operator=(const Nodes&) {
            byId.clear();
            isKnown = false;
            return *this;
        }
        std::vector<const GNode*> byId;
        bool isKnown = false;
    };
    Arr<int> m_generators;  // by id
    Arr<int> m_faceTypes;   // by id
    mutable Nodes m_nodes;
    bool m_isComplete = false;
};

// Iterates over all ids in ascending order.
class GeomTableIterator {
public:
    explicit GeomTableIterator(const GeomTable& table) : m_table(table) {}
    bool isDone() const { return m_id > m_table.getMaxId(); }
    void increment() { ++m_id; }
    int getId() const { return m_id; }
    const GNode* getNode() const { return m_table.getNode(m_id); }
    int getGeneratorId() const { return m_table.getGeomGeneratorId(m_id); }

private:
    const GeomTable& m_table;
    int m_id = 0;
};
