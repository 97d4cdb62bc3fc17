#define A_SOURCE "Elem\\FaceHostConverter"
#include "Authoring/HostReplacement.h"

#include "Formex/CurveTools.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Forms/FamilyContentForms.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GRep.h"
#include "Wallix/SketchedHost.h"

#include <cmath>

// ---- Boxes ---------------------------------------------------------------------------------------------------------

namespace {

struct Axis {
    int index;
    bool isDownwards;
};
Axis getAxis(const Element& element, const XYZ& direction) {
    if (asKindOf<CeilingAndFloor>(&element) || almostEqual(direction.z, 1.0))
        return {2, false};
    if (asKindOf<RoofBase>(&element) || almostEqual(direction.z, -1.0))
        return {2, true};
    return {1, false};
}

// The cross-section of the box perpendicular to `axis`, at position `place`.
Owner<CurveLoop> makeRectangle(const Outline& box, int axis, double place) {
    const int other = axis == 2 ? 1 : 2;
    const bool isHigh[4][2] = {{false, false}, {false, true}, {true, true}, {true, false}};
    Arr<XYZ> corners(4);
    for (int i = 0; i < 4; ++i) {
        corners[i][0] = (isHigh[i][0] ? box.getMax() : box.getMin())[0];
        corners[i][other] = (isHigh[i][1] ? box.getMax() : box.getMin())[other];
        corners[i][axis] = place;
    }
    return makePolygon(corners);
}

Err create(ADocument* doc, SimpleExtrusionData data, bool isVoid, const char* fault, HostReplacement* replacement) {
    replacement->form = createExtrusionFromExtrusionData(doc, data, isVoid);
    if (!replacement->form)
        return A_WARNED(Err_Failure, fault);
    replacement->direction = data.direction;
    replacement->depth = data.depth;
    return Err_Success;
}

}  // namespace

Err makeExtrusionFromBBox(ADocument* doc, const Element* element, bool isVoid, double defaultDepth, double defaultBase,
                          const XYZ& direction, HostReplacement* replacement) {
    if (!replacement)
        return A_WARNED(Err_InvalidInput, "makeExtrusionFromBBox: ppExtrusionElem must be non-NULL");
    const GRep* graphics = element->getGRep();
    Outline box;
    if (!graphics || !graphics->getBBox(&box))
        return A_WARNED(Err_Failure, graphics ? "makeExtrusionFromBBox: dummy host missing model GRep bounding box."
                                              : "makeExtrusionFromBBox: dummy opening missing model GRep.");
    const auto [axis, isDownwards] = getAxis(*element, direction);
    const bool isCeiling = asKindOf<Ceiling>(element);
    replacement->base = (isDownwards ? box.getMax() : box.getMin())[axis];
    double depth = box.getMax()[axis] - box.getMin()[axis];
    if (std::fabs(depth) <= kVecTolerance) {
        depth = defaultDepth > kVecTolerance ? defaultDepth : isCeiling ? 1.0 : 0.0;
        if (depth == 0.0)
            return A_WARNED(Err_Failure, "makeExtrusionFromBBox: 0 height extrusion.");
        if (!isCeiling)
            replacement->base = defaultBase;
    }
    SimpleExtrusionData data;
    data.loops.append(makeRectangle(box, axis, replacement->base));
    data.depth = depth;
    data.direction = isDownwards ? -vecGetBasis(axis) : vecGetBasis(axis);
    return create(doc, std::move(data), isVoid, "makeExtrusionFromBBox: couldn't create replacement extrusion.",
                  replacement);
}

// ---- Faces ---------------------------------------------------------------------------------------------------------

Err PlanarFaces::add(const Element* element) {
    if (!element)
        return A_WARNED(Err_InvalidInput, "getSurfacesFromExtrusion: expected extrusion element.");
    Arr<PlanarFace>& faces = m_faces[element->getId()];
    const Geometry* solid = element->getGeometry();
    for (int i = 0; solid && i < solid->getNumFaces(); ++i) {
        const Face* face = solid->getFace(i);
        if (const auto* plane = asKindOf<Plane>(face->getSurface()))
            faces.append({face->getTag(), face->getNormal(plane->getOrigin()), plane->getOrigin()});
    }
    return Err_Success;
}

int PlanarFaces::findMatchingFaceByPlane(ElementId id, const XYZ& normal, const XYZ& point) const {
    const Arr<PlanarFace>* faces = kvo::find(m_faces, id);
    int opposite = -1;
    for (const PlanarFace& face : faces ? *faces : Arr<PlanarFace>()) {
        const double cosine = vecDot(face.normal, normal);
        if (!almostEqual(std::fabs(cosine), 1.0) || std::fabs(vecDot(point - face.origin, face.normal)) > kVecTolerance)
            continue;
        if (cosine > 0.0)
            return face.tag;
        opposite = face.tag;
    }
    return opposite;
}

int PlanarFaces::findMatchingFaceOnElement(ElementId id, const Face& face) const {
    const auto* plane = asKindOf<Plane>(face.getSurface());
    if (!plane)
        return A_WARNED(-1, "findMatchingFaceOnElement: can't match non-planar faces.");
    return findMatchingFaceByPlane(id, face.getNormal(plane->getOrigin()), plane->getOrigin());
}
