// The layers of a wall, floor, ceiling or roof type, from the outer or upper side inwards. The core carries; the layers
// outside it, the shell, can go round the ends of a wall and round its openings.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Selvo/CutFaceTags.h"

struct LayerFunction {
    enum Enum : int { Structure = 0, Backing = 1, Insulation = 2, Finish = 3, Membrane = 4 };
};

// The sides on which shell layers lie.
struct ShellLayerType {
    enum Enum : int { Interior = 0, Exterior = 1 };
};

// Whose shell layers go round.
struct LayerWrapping {
    enum Enum : int { None = 0, Exterior = 1, Interior = 2, Both = 3 };
};

struct CompoundLayer {
    A_RECORD(CompoundLayer)
public:
    double m_width = 0.0;
    ElementId m_materialId;
    bool m_isCore = true;  // between the core boundaries
    bool m_wraps = false;  // goes round the ends and inserts
    int m_function = LayerFunction::Structure;
    int m_tag = -1;  // names the faces that are made of the layer, wherever it goes in the structure

    friend bool operator==(const CompoundLayer&, const CompoundLayer&) = default;
};

class CompoundStructure {
    A_RECORD(CompoundStructure)
public:
    const Arr<CompoundLayer>& getLayers() const { return m_layers; }
    Arr<CompoundLayer>& getLayersForWrite() { return m_layers; }
    double getTotalWidth() const;
    bool isCoreLayer(int index) const { return m_layers[index].m_isCore; }
    int getNumberOfShellLayers(ShellLayerType::Enum side) const;
    // The layer that a face belongs to, of the layered solid or where a view cuts it; -1 for other faces.
    int getLayerIdxFromTag_(int tag) const;
    static int getCutFaceTag(const CompoundLayer& layer) { return CutFaceTags::Last + layer.m_tag; }
    // Names the layers that have no tag yet, or that of another.
    void nameLayers();

    LayerWrapping::Enum getOpeningWrapping() const { return LayerWrapping::Enum(m_openingWrapping); }
    void setOpeningWrapping(LayerWrapping::Enum wrapping) { m_openingWrapping = wrapping; }
    void setEndCapNone() { m_endCap = LayerWrapping::None; }

    // What fills the cut when the layers are not drawn.
    ElementId getCoarseScaleFillPatternId_() const { return m_coarsePatternId; }
    int getCoarseScaleFillColor_() const { return m_coarseColor; }
    void setCoarseScaleFill(ElementId patternId, int color);

    // Only the shell layers of one side of another structure, or only the first layer of its core that has a width.
    void initByShellLayers(const CompoundStructure& from, ShellLayerType::Enum side);
    void initByFirstBulkLayer(const CompoundStructure& from, ShellLayerType::Enum side);

    friend bool operator==(const CompoundStructure& a, const CompoundStructure& b);

private:
    Arr<CompoundLayer> m_layers;
    int m_openingWrapping = LayerWrapping::None;
    int m_endCap = LayerWrapping::None;
    ElementId m_coarsePatternId;
    int m_coarseColor = 0;
};
