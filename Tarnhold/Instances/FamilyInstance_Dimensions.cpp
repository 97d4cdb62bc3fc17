// What dimensions hold on to at an instance.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

Err FamilyInstance::getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const {
    A_NOT_BUILT("FamilyInstance::getPlaneFromGeomRef");
    return InsertableInst::getPlaneFromGeomRef(ref, plane, parents);
}

Err FamilyInstance::getUnderlyingRefPlane(const SegInPlaneRef& ref, const double* direction, const Plane* sketchPlane,
                                          Plane* plane, Arr<Atom>* parents) const {
    A_NOT_BUILT("FamilyInstance::getUnderlyingRefPlane");
    return InsertableInst::getUnderlyingRefPlane(ref, direction, sketchPlane, plane, parents);
}

Err FamilyInstance::toggleRef(const CurveSegInPlaneRef* ref, Owner<CurveSegInPlaneRef>* toggled, const ADocument* doc,
                              const XYZ& point) const {
    A_NOT_BUILT("FamilyInstance::toggleRef");
    return InsertableInst::toggleRef(ref, toggled, doc, point);
}

Err FamilyInstance::getRefsToDimensionFrom(bool bothSides, const Pick* pick, Arr<TempDimData>* refs) const {
    A_NOT_BUILT("FamilyInstance::getRefsToDimensionFrom");
    return InsertableInst::getRefsToDimensionFrom(bothSides, pick, refs);
}

Err FamilyInstance::createSelfDims(ADocument* doc, const Pick* pick, ElementId viewId, int viewType, const GView* view,
                                   OwnerArr<Dimension>* dimensions, Arr<ElementId>* ids) const {
    A_NOT_BUILT("FamilyInstance::createSelfDims");
    return InsertableInst::createSelfDims(doc, pick, viewId, viewType, view, dimensions, ids);
}
