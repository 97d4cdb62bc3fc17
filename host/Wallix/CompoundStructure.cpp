/*
 * Measures, names and extracts the layers of a structure, whose order runs from the exterior to
 * the interior. Tags identify layers independently of their position, so a face can be traced back
 * to its layer after layers have moved.
 */
#include "Wallix/CompoundStructure.h"

#include "Ostrel/ADDTable.h"

A_RECORD_DEF(CompoundLayer)
A_FIELDS(CompoundLayer, 1, A_F(m_width), A_F(m_materialId), A_F(m_isCore), A_F(m_wraps), A_F(m_function), A_F(m_tag))
A_RECORD_DEF(CompoundStructure)
A_FIELDS(CompoundStructure, 1, A_F(m_layers), A_F(m_openingWrapping), A_F(m_endCap), A_F(m_coarsePatternId),
         A_F(m_coarseColor))

double CompoundStructure::getTotalWidth() const {
    double width = 0.0;
    for (const CompoundLayer& layer : m_layers)
        width += layer.m_width;
    return width;
}

int CompoundStructure::getNumberOfShellLayers(ShellLayerType::Enum side) const {
    const int step = side == ShellLayerType::Exterior ? 1 : -1;
    int count = 0;
    // Walks inwards from the chosen side up to the first core layer. For shell, core, shell, shell
    // it gives 1 for the exterior and 2 for the interior; without a core, both sides count all
    // layers.
    for (int i = step > 0 ? 0 : m_layers.size() - 1; i >= 0 && i < m_layers.size() && !m_layers[i].m_isCore; i += step)
        ++count;
    return count;
}

int CompoundStructure::getLayerIdxFromTag_(int tag) const {
    // Faces of cuts carry the layer's tag plus `Last`, so both kinds of face end at the same
    // layer.
    if (CutFaceTags::contains(tag))
        tag -= CutFaceTags::Last;
    for (int i = 0; tag >= 0 && i < m_layers.size(); ++i)
        if (m_layers[i].m_tag == tag)
            return i;
    return -1;
}

void CompoundStructure::nameLayers() {
    for (int i = 0; i < m_layers.size(); ++i) {
        // The first layer with a tag keeps it, and later ones get the lowest free tag: 0, 0, -1
        // becomes 0, 1, 2.
        if (m_layers[i].m_tag >= 0 && getLayerIdxFromTag_(m_layers[i].m_tag) == i)
            continue;
        m_layers[i].m_tag = -1;
        int free = 0;
        while (getLayerIdxFromTag_(free) >= 0)
            ++free;
        m_layers[i].m_tag = free;
    }
}

void CompoundStructure::setCoarseScaleFill(ElementId patternId, int color) {
    m_coarsePatternId = patternId;
    m_coarseColor = color;
}

void CompoundStructure::initByShellLayers(const CompoundStructure& from, ShellLayerType::Enum side) {
    const Arr<CompoundLayer> all = from.m_layers;  // copied, because `from` may be this object
    const int count = from.getNumberOfShellLayers(side),
              first = side == ShellLayerType::Exterior ? 0 : all.size() - count;
    // Only the layers are replaced; wrapping and coarse fill stay as they were in this object.
    m_layers.clear();
    for (int i = first; i < first + count; ++i)
        m_layers.push_back(all[i]);
}

void CompoundStructure::initByFirstBulkLayer(const CompoundStructure& from, ShellLayerType::Enum side) {
    const Arr<CompoundLayer> all = from.m_layers;
    m_layers.clear();
    // Searches inwards from the given side. Without a core layer that has a width, the structure
    // ends up empty.
    for (int i = 0; i < all.size() && m_layers.empty(); ++i)
        if (const CompoundLayer& layer = all[side == ShellLayerType::Exterior ? i : all.size() - 1 - i];
            layer.m_isCore && layer.m_width > 0)
            m_layers.push_back(layer);
}

bool operator==(const CompoundStructure& a, const CompoundStructure& b) {
    // findChangedWalls relies on this comparison, so even a new coarse colour makes it return the
    // walls of the type.
    return a.m_layers == b.m_layers && a.m_openingWrapping == b.m_openingWrapping && a.m_endCap == b.m_endCap &&
           a.m_coarsePatternId == b.m_coarsePatternId && a.m_coarseColor == b.m_coarseColor;
}
