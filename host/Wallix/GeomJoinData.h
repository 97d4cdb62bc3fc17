// The faces in which a cut shows the layers of a structure, each with the material and the pattern of its layer.
#pragma once

#include "Formex/Face.h"
#include "Wallix/CompoundStructure.h"

class ADocument;
class Element;
class FillPatternPlacerBase;

class GeomJoinData {
public:
    GeomJoinData(const ADocument* doc, bool hasPatterns) : m_doc(doc), m_hasPatterns(hasPatterns) {}

    // Where the next faces go.
    void setCompoundStructure(CompoundStructure layers) { m_layers = std::move(layers); }
    const CompoundStructure& getCompoundStructure() const { return m_layers; }
    // Takes the face. A layer without a material leaves it its own.
    Err insertFace(Owner<Face> face, int layer, const FillPatternPlacerBase* placer);
    // One for each layer, also where it came in pieces. None are left here.
    OwnerArr<Face> releaseFaces();

private:
    const ADocument* m_doc;
    bool m_hasPatterns;  // unless the view hides them
    CompoundStructure m_layers;
    OwnerArr<Face> m_faces;
};

// Outlines are drawn like all that is cut, the lines between layers like what is only seen.
void setLayerEdgeGStylesByFunction(const OwnerArr<Face>& layerFaces, const Face& cutFace, const Element& wall);
// The element whose join or cut made the face; -1 when none did.
ElementId faceCutByWhichElem(const Element* element, int faceTag);
