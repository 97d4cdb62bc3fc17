// One solid of an element, and where it stands in the model: an instance shares the solids of its type.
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
    const Geometry* getGeometry() const { return m_geometry; }  // lives as long as the graphics that it was found in
    const Trf& getTrf() const { return m_trf; }                 // from the solid's coordinates to the model's
    Owner<Geometry> makeModelGeometry() const;                  // a copy in model coordinates, with the same ids

    // The solids of an element in a fine 3D view: those that it shows, or those that it has after a list of its
    // geometry steps. Whoever looks at another element during a regeneration wants the latter: what it shows is made
    // last.
    static void makeElemGeometries(const Element* element, OwnerArr<ElemGeometry>* geometries,
                                   GStepType::Enum afterList = {});

private:
    ElementId m_elementId;
    const Geometry* m_geometry;
    Trf m_trf;
};

// The solids of graphics as they are seen in a fine 3D view, and where each stands. There may be no graphics.
void parseForGeometryIn3d(const GNode* graphics, Arr<const Geometry*>* solids, Arr<Trf>* trfs, const Trf& base = Trf());

// How a face of the element came about, whichever of its geometry steps made it; false when none did.
bool getFaceHistForId(const Element* element, int faceId, FaceHist* history);
