// Assigns new ids to the solids below a node, because their current ids belong to a nested type. The histories contain
// the family member and the index of the solid within it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class GNode;
class GeomGenerator;
class Geometry;

class GTagomizer {
public:
    // Solids with tags from `baseTag` on only had temporary ones for the regeneration. If `materials` is given, the
    // materials of old tags are copied to `newMaterials` under the new ones. The histories contain the old tags of
    // faces and edges, or the numbers that `keys` gives for them.
    GTagomizer(GeomGenerator* generator, int memberIdx, int baseTag = 0x20000000,
               const kvo::Map<int, ElementId>* materials = nullptr, kvo::Map<int, ElementId>* newMaterials = nullptr,
               const kvo::Map<int, int>* keys = nullptr)
        : m_generator(generator),
          m_memberIdx(memberIdx),
          m_baseTag(baseTag),
          m_materials(materials),
          m_newMaterials(newMaterials),
          m_keys(keys) {}

    void tagomize(GNode* node);

private:
    void copyInto(Geometry& solid);
    GeomGenerator* m_generator;
    int m_memberIdx, m_baseTag;
    kvo::Map<int, int> m_copies;  // old tags and the ids of their latest copies
    const kvo::Map<int, ElementId>* m_materials;
    kvo::Map<int, ElementId>* m_newMaterials;
    const kvo::Map<int, int>* m_keys;
    int m_count = 0;  // number of solids found
};

// Removes all ids below a node, because nothing refers to its content.
class GNodeMarker {
public:
    void mark(GNode* node) const;
};
