// Shape handles: sides of an instance that can be dragged. The position of a dragged handle is kept until the next
// finish, and the instance's values are computed from it.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "Family/Family.h"
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Ref.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Transactions/PendingState.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

// Finds the planes of an instance's shape handles and the points where they meet its driving
// curve. getHandle takes a plane from the type and moves it into the model. getHandlePosition
// prefers a position stored by dragging and otherwise derives one. For a handle along the curve it
// asks getDriverParamForShapeHandle, which itself calls getHandlePosition for the plane, but with
// null for both parameters, so that the calls don't go round in circles. Dragged positions are
// shared with the pending state and are replaced as a whole map.
struct FamilyInstance::HandlePosition {
    Plane plane;  // in model coordinates
    bool isAlongCurve = false;
    double from = 0.0;  // parameter on the driving curve
    double to = 0.0;
    static const RegisterPendingState s_positions;
};
const RegisterPendingState FamilyInstance::HandlePosition::s_positions(&FamilyInstance::m_handlePositions);

namespace {

template <class T>
void give(T* out, const T& value) {
    if (out)
        *out = value;
}

}  // namespace

// The plane and the flags are filled in even if the type has no reference for this handle, and
// only the result tells the difference. Outputs that aren't wanted may be null.
Err FamilyInstance::getHandle(int index, GeomRef* ref, Plane* plane, bool* isReference, bool* alongCurve) const {
    const FamilySymbol* type = getComputedSymbol();
    if (!type || index < 0 || index >= type->getNumHandles())
        return Err_Failure;
    Plane inType;
    GeomRef placed = type->getHandle(index, &inType, isReference, alongCurve);
    placed.setInSymbol(true);
    const bool isThere = placed.getElementId().isValid();
    // The reference names the type's geometry, so it is redirected to this instance. An invalid id
    // is left as it is, to keep the failure visible to the caller.
    if (isThere)
        placed.setElementId(getId());
    if (plane) {
        Trf trf;
        computeTrf(&trf, nullptr, false);
        *plane = inType;
        plane->transform(trf);
    }
    give(ref, placed);
    return isThere ? Err_Success : Err_Failure;
}

Err FamilyInstance::getHandlePosition(int index, Plane* plane, bool* alongCurve, double* from, double* to) const {
    GeomRef ref;
    Plane hint, found;
    bool isAlongCurve = false;
    // Also checks the index, so a stored position isn't returned for a handle that the present
    // type no longer has.
    if (getHandle(index, &ref, &hint, nullptr, &isAlongCurve))
        return Err_Failure;
    const HandlePosition* stored = m_handlePositions ? kvo::find(*m_handlePositions, index) : nullptr;
    if (stored) {
        give(plane, stored->plane);
        give(alongCurve, stored->isAlongCurve);
        give(from, stored->from);
        give(to, stored->to);
        return Err_Success;
    }
    give(alongCurve, isAlongCurve);
    if (plane) {
        // The plane from the type only serves as a hint for finding the underlying reference
        // plane, and the search is skipped if the caller doesn't want a plane.
        if (getUnderlyingRefPlane(GeomSegInPlaneRef(ref), nullptr, &hint, &found, nullptr) == Err_Failure)
            return Err_Failure;
        *plane = found;
    }
    double param = 0.0;
    if (isAlongCurve && (from || to)) {
        if (getDriverParamForShapeHandle(index, &param, nullptr))
            return Err_Failure;
        // A handle that hasn't been dragged sits at one place, so both ends of the range get the
        // same parameter.
        give(from, param);
        give(to, param);
    }
    return Err_Success;
}

void FamilyInstance::storeHandlePosition(int index, const Plane& plane, bool alongCurve, double from, double to) {
    preTouch();  // keeps the former positions
    // A new map is made on each change, because the former state may share the old one. Changing
    // that in place would alter the former positions as well.
    m_handlePositions = m_handlePositions ? std::make_shared<kvo::Map<int, HandlePosition>>(*m_handlePositions)
                                          : std::make_shared<kvo::Map<int, HandlePosition>>();
    (*m_handlePositions)[index] = {plane, alongCurve, from, to};
}

void FamilyInstance::setHandlePosition(int index, const Plane& plane, bool alongCurve, double from, double to) {
    storeHandlePosition(index, plane, alongCurve, from, to);
    // storeHandlePosition alone marks nothing, so this is what makes dependents of this one handle
    // update.
    markAtomTouched(AtomType::ShapeHandle, index);
}

// The parameter where the handle's plane meets the driving curve. If there are several, the one at the end of the
// handle's own segment.
Err FamilyInstance::getDriverParamForShapeHandle(int index, double* param, double* derivative) const {
    const GenFamInstCurveDriver* driver = getGenFamInstCurveDriver();
    const GCurve* curve = driver ? driver->getCurve() : nullptr;
    if (!curve)
        return A_WARNED(Err_Failure, "No curve driver in getDriverParamForShapeHandle");
    Plane plane;
    bool isAlongCurve = false;
    // Null for both parameters is required: asking for them would lead back into this method.
    if (getHandlePosition(index, &plane, &isAlongCurve, nullptr, nullptr))
        return Err_NotFound;
    if (!isAlongCurve)
        return A_WARNED(Err_Failure, "Wrong handle in getDriverParamForShapeHandle");
    Arr<double> params;
    Arr<XYZ> points;
    // Only separate points are accepted. A curve that lies in the plane has no single parameter to
    // return.
    if (intersectSurfWithCurve(plane, *curve, false, true, &params, &points) != IntersectionResult::Points) {
        A_WARN_SEVERITY(5, "Bad intersection in getDriverParamForShapeHandle");
        return Err_Failure;
    }
    if (params.empty() || params.size() != points.size())
        return A_WARNED(Err_Failure, "Bad intersection in getDriverParamForShapeHandle");
    int nearest = 0;
    if (params.size() > 1) {
        GeomRef ref;
        Plane placed;
        GLine segment;
        if (getHandle(index, &ref, &placed, nullptr, nullptr) ||
            GeomSegInPlaneRef(ref).getSeg(placed, getDocument(), &segment, ElementId())) {
            A_WARN("Bad handle in FamilyInstance::moveWithKnownDirFlags");
            return Err_Failure;
        }
        double best = 1e30;
        for (int i = 0; i < points.size(); ++i) {
            // Measures to the nearer end of the segment. With intersections at 2 and 9 along a
            // line and a segment from 8 to 10, the distances are 6 and 1, so the second point is
            // chosen. On a tie, the first one stays.
            const double distance =
                std::min(vecLength(points[i] - segment.getEnd(0)), vecLength(points[i] - segment.getEnd(1)));
            if (distance < best) {
                best = distance;
                nearest = i;
            }
        }
    }
    give(param, params[nearest]);
    if (derivative) {
        // Uses the curve's own parameter, unlike the normalized one used at creation. The
        // derivative needs room for three numbers.
        XYZ point, along;
        curve->evaluate(params[nearest], false, &point, &along);
        std::copy_n(along.data(), 3, derivative);
    }
    return Err_Success;
}

// Handles can't be dragged if their values are determined elsewhere.
bool FamilyInstance::allowShapeHandle(int, const Arr<int>* dims) const {
    if (!dims || dims->empty())
        return false;
    const FamilySymbol* type = getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return A_WARNED(false, "No family");
    kvo::Set<ElementId> params, related;
    for (int dim : *dims) {
        ElementId param;
        type->getHandleDim(dim, &param, nullptr, nullptr, nullptr);
        // Dimensions without a parameter are skipped. Ids below -1 are kept whatever isValid says
        // about them.
        if (param.isValid() || param.getInt() < -1)
            params.insert(param);
    }
    // Starts with the handle's own parameters, so that they are tested along with the related
    // ones.
    related = params;
    FamilyParamsUtil::getRelatedParameters(family, params, &related);
    // One bound parameter is enough to block the handle. If no parameter was found at all,
    // dragging is allowed.
    return std::none_of(related.begin(), related.end(),
                        [this](ElementId param) { return PEP::isBoundProp(this, param); });
}
