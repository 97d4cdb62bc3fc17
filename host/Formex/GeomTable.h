// All geometry ids of one element: which step made each, and which node carries it now. Ids count up from 0 and are
// never given out twice, so what refers to a face still finds it after the element was made again.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"

#include <vector>

class GNode;

class GeomTable {
    A_RECORD(GeomTable)
public:
    int getMaxId() const { return m_generators.size() - 1; }  // -1: none yet
    int getGeomGeneratorId(int id) const;                     // -1: none, or only reserved

    int reserveId(int count = 1, bool flag = false);  // ids without geometry; returns the first
    int addId(int generatorId, int faceType = -1);
    void takeId(int id, int generatorId, int faceType = -1);  // an id given elsewhere; counts on after it

    // The nodes are not stored: the element names the trees to look through, and one walk finds them all. Whoever gets
    // an element's graphics to write makes the table forget them.
    bool areNodesKnown() const { return m_nodes.isKnown; }
    // While the element is made, later steps may still ask for faces that earlier ones took away.
    void findNodes(const std::vector<const GNode*>& roots, bool withConsumedFaces = false) const;
    void forgetNodes();
    const GNode* getNode(int id) const;
    void clearGeomPointerForId(int id);

    static bool canHold(int id);  // negative ids, and those given for the time of one regeneration, are in no table
    // A table that was read may lack ids that histories have. Its element enters them before it uses the table.
    bool isComplete() const { return m_isComplete; }
    void setComplete() { m_isComplete = true; }

private:
    // A copy of the table belongs to other nodes, and finds them again.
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

// Walks all ids in ascending order.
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
