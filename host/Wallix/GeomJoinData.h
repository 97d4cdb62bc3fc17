// Collects the faces that show the layers of a structure in a cut, with the material and pattern of each layer.
#pragma once

#include "Formex/Face.h"
#include "Wallix/CompoundStructure.h"

class ADocument;
class Element;
class FillPatternPlacerBase;

class GeomJoinData {
public:
    GeomJoinData(const ADocument* doc, bool hasPatterns) : m_doc(doc), m_hasPatterns(hasPatterns) {}

    // The structure for the faces added next.
    void setCompoundStructure(CompoundStructure layers) { m_layers = std::move(layers); }
    const CompoundStructure& getCompoundStructure() const { return m_layers; }
    // Takes ownership of the face. If the layer has no material, the face keeps its own.
    Err insertFace(Owner<Face> face, int layer, const FillPatternPlacerBase* placer);
    // Returns one face per layer, merging pieces, and leaves this object empty.
    OwnerArr<Face> releaseFaces();

private:
    const ADocument* m_doc;
    bool m_hasPatterns;  // false if the view hides them
    CompoundStructure m_layers;
    OwnerArr<Face> m_faces;
};

// Outlines get the style of cut lines, lines between layers that of visible edges.
void setLayerEdgeGStylesByFunction(const OwnerArr<Face>& layerFaces, const Face& cutFace, const Element& wall);
// The element whose join or cut created the face; -1 if there is none.
ElementId faceCutByWhichElem(const Element* element, int faceTag);
