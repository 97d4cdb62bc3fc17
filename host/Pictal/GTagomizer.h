// Gives the solids below a node ids of a generator: those that a nested type brought along belong to that type. What is
// made of them is named after the family member and the place of the solid in it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class GNode;
class GeomGenerator;
class Geometry;

class GTagomizer {
public:
    // Solids with tags from the base tag on were given them for the time of a regeneration only. The materials of the
    // old tags, when they are given, are entered under the new ones.
    GTagomizer(GeomGenerator* generator, int memberIdx, int baseTag = 0x20000000,
               const kvo::Map<int, ElementId>* materials = nullptr, kvo::Map<int, ElementId>* newMaterials = nullptr)
        : m_generator(generator),
          m_memberIdx(memberIdx),
          m_baseTag(baseTag),
          m_materials(materials),
          m_newMaterials(newMaterials) {}

    void tagomize(GNode* node);

private:
    void copyInto(Geometry& solid);
    GeomGenerator* m_generator;
    int m_memberIdx, m_baseTag;
    kvo::Map<int, int> m_copies;  // old tags, and the ids that the last copies got
    const kvo::Map<int, ElementId>* m_materials;
    kvo::Map<int, ElementId>* m_newMaterials;
    int m_count = 0;  // of solids met
};

// Takes away all ids below a node: nothing refers to what is in it.
class GNodeMarker {
public:
    void mark(GNode* node) const;
};
