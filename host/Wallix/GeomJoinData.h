// Joins cut faces with the layers of a structure, so that each layer becomes one face with its own pattern.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/ADocument.h"

class CompoundStructure;
class DBView;
class Face;
class FillPatternPlacerBase;
class Geometry;
class GraphicOverrides;
class Plane;
class VWall;

// Not built yet: every operation fails, and nothing is drawn in layers.
class GeomJoinData {
public:
    GeomJoinData(const ControlledDocAccess& doc, ElementId surfacePatternCategory, bool, bool, int faceTag,
                 double scale);

    Err init(const CompoundStructure& layers, Geometry* geometry, const Plane* plane, ElementId cutPatternCategory,
             const GraphicOverrides* overrides, ElementId = ElementId());
    bool setCompoundStructure(const CompoundStructure& layers);
    Err insertFace(Owner<Face>& face, int layer, const FillPatternPlacerBase* placer);

    static void setAsProfileFace(Face* face);
    static void setProfileFaceEdgeTags(Face* face);
};

// Lines between layers are drawn by what the layers are for.
void setLayerEdgeGStylesByFunction(const Arr<Face*>& layerFaces, const Face* cutFace, Geometry* geometry,
                                   const VWall* wall, const DBView* view);
// The element whose cut made the face; -1 when none did.
ElementId faceCutByWhichElem(const Element* element, int faceTag, const void* = nullptr);
