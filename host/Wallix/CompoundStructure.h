// The layers of a wall, floor, ceiling or roof type, starting at the exterior or upper side. The core is load-bearing.
// The shell layers outside it can wrap round the ends of a wall and its openings.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Selvo/CutFaceTags.h"

struct LayerFunction {
    enum Enum : int { Structure = 0, Backing = 1, Insulation = 2, Finish = 3, Membrane = 4 };
};

// The sides with shell layers.
struct ShellLayerType {
    enum Enum : int { Interior = 0, Exterior = 1 };
};

// The sides whose shell layers wrap.
struct LayerWrapping {
    enum Enum : int { None = 0, Exterior = 1, Interior = 2, Both = 3 };
};

struct CompoundLayer {
    A_RECORD(CompoundLayer)
public:
    double m_width = 0.0;
    ElementId m_materialId{};
    bool m_isCore = true;  // between the core boundaries
    bool m_wraps = false;  // wraps round ends and inserts
    int m_function = LayerFunction::Structure;
    int m_tag = -1;  // names the faces made from the layer; it doesn't change when the layer is moved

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
    // The layer of a face, either of the layered solid or of a cut in a view; -1 for other faces.
    int getLayerIdxFromTag_(int tag) const;
    static int getCutFaceTag(const CompoundLayer& layer) { return CutFaceTags::Last + layer.m_tag; }
    // Assigns tags to layers without one or with that of another layer.
    void nameLayers();

    LayerWrapping::Enum getOpeningWrapping() const { return LayerWrapping::Enum(m_openingWrapping); }
    void setOpeningWrapping(LayerWrapping::Enum wrapping) { m_openingWrapping = wrapping; }
    void setEndCapNone() { m_endCap = LayerWrapping::None; }

    // The fill of a cut if the layers aren't drawn.
    ElementId getCoarseScaleFillPatternId_() const { return m_coarsePatternId; }
    int getCoarseScaleFillColor_() const { return m_coarseColor; }
    void setCoarseScaleFill(ElementId patternId, int color);

    // Copy only the shell layers on one side, or only the first core layer with a width.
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
