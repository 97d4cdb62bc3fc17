// The layers of a wall, floor, ceiling or roof type, from the outer or upper side inwards.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

struct CompoundLayer {
    A_RECORD(CompoundLayer)
public:
    double m_width = 0.0;
    ElementId m_materialId;
    bool m_isCore = true;  // between the core boundaries
    bool m_wraps = false;  // goes round the ends and inserts

    friend bool operator==(const CompoundLayer&, const CompoundLayer&) = default;
};

class CompoundStructure {
    A_RECORD(CompoundStructure)
public:
    const Arr<CompoundLayer>& getLayers() const { return m_layers; }
    Arr<CompoundLayer>& getLayersForWrite() { return m_layers; }
    double getTotalWidth() const;

    friend bool operator==(const CompoundStructure& a, const CompoundStructure& b) { return a.m_layers == b.m_layers; }

private:
    Arr<CompoundLayer> m_layers;
};
