// Defines how the parts of a copied solid are named: after the original part and a number provided by the caller.
#pragma once

#include "Ostrel/Kvo.h"

class GeomGenerator;
class GeomHistComputer;

struct TagIdxPair {
    int tag = -1;
    int idx = -1;
};

class GeomCopyData {
public:
    GeomCopyData() = default;  // ids don't change
    explicit GeomCopyData(GeomGenerator* generator, int index = -1) : m_generator(generator), m_index(index) {}

    GeomGenerator* m_generator = nullptr;
    int m_index = -1;     // the family member or the number of the solid; the last key of the histories
    int m_copyEdges = 1;  // 0: edges and curves stay untagged
    const kvo::Map<int, TagIdxPair>* m_tagPairs = nullptr;  // source tags to be replaced by another tag and index
    const GeomHistComputer* m_histComputer = nullptr;
};
