// A solid of an element and its position in the model. Instances share the solids of their type.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Regeneration/GStepType.h"

class Element;
class FaceHist;
class GNode;
class Geometry;

class ElemGeometry {
public:
    ElemGeometry(ElementId element, const Geometry* geometry, const Trf& trf)
        : m_elementId(element), m_geometry(geometry), m_trf(trf) {}

    ElementId getElementId() const { return m_elementId; }
    const Geometry* getGeometry() const { return m_geometry; }  // valid as long as the graphics it belongs to
    const Trf& getTrf() const { return m_trf; }                 // maps the solid's coordinates to the model's
    Owner<Geometry> makeModelGeometry() const;                  // a copy in model coordinates, with the same ids

    // The solids of an element in a fine 3D view, or after a list of its geometry steps. During a regeneration, use the
    // latter for other elements, because their displayed graphics are updated last.
    static void makeElemGeometries(const Element* element, OwnerArr<ElemGeometry>* geometries,
                                   GStepType::Enum afterList = {});

private:
    ElementId m_elementId;
    const Geometry* m_geometry;
    Trf m_trf;
};

// The solids displayed in a fine 3D view, with their transforms. `graphics` may be null.
void parseForGeometryIn3d(const GNode* graphics, Arr<const Geometry*>* solids, Arr<Trf>* trfs, const Trf& base = Trf());

// The history of a face, whichever geometry step created it; false if none did.
bool getFaceHistForId(const Element* element, int faceId, FaceHist* history);
