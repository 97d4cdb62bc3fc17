// Translates between picks, references on an instance, and the faces of its type and family, and
// answers questions about them. Most queries start from the instance's computed type, because its
// reference faces and handles are defined there. Center and symmetry queries use the numbered
// reference faces, slanted columns use tags that encode a line and an end, and handle queries lead
// a pick back to the type before looking it up. The last function reads the height parameter
// behind a dimension.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Placement/SnapReferences.h"

#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ResourceId.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>

// The plane comes straight from the type's geometry, without the instance's transform, so it is in
// the coordinates of the type. It becomes null if there is no such face or the face is not planar.
Err getNthRefFacePlane(const FamilyInstance* instance, int index, const Plane** plane) {
    const FamilySymbol* type = instance->getComputedSymbol();
    const auto* face = type ? asKindOf<Face>(type->getGeometryFromId(type->getRefFaceId(index))) : nullptr;
    *plane = face ? asKindOf<Plane>(face->getSurface()) : nullptr;
    return *plane ? Err_Success : Err_Failure;
}

// False means that the reference was not in the symbol and has been left unchanged, not that a
// conversion failed.
bool convertSymRefToInstRef(GeomRef& ref, ElementId elementId) {
    if (!ref.isInSymbol())
        return false;
    ref.setElementId(elementId);
    ref.setInSymbol(false);
    return true;
}

// The reference faces of a type come in threes: in front of the centre, at the centre, behind it.
static Err getRefFace(const FamilyInstance* instance, int index, GeomRef* ref) {
    // The reference combines the id of the instance with a face id of its type.
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    if (!type)
        return Err_Failure;
    *ref = GeomRef(instance->getId(), type->getRefFaceId(index), true);
    return Err_Success;
}

// The middle of each group of three: axis 0 gives index 1, axis 1 gives 4, axis 2 gives 7. The
// axis is not checked, so it has to be 0 to 2.
Err getCenterReference(const FamilyInstance* instance, int axis, GeomRef* ref) {
    return getRefFace(instance, 3 * axis + 1, ref);
}

Err getCenterReference(const Element* element, int axis, GeomRef* ref) {
    return getCenterReference(asKindOf<FamilyInstance>(element), axis, ref);
}

// If the instance's data asks for the top reference, the last face of the group replaces the
// middle one, so axis 2 gives 8 instead of 7. The choice does not depend on the axis.
Err getCenterOrTopReference(const FamilyInstance* instance, int axis, GeomRef* ref) {
    const FamInstUserData* data = instance ? instance->getFamInstUserData() : nullptr;
    return getRefFace(instance, 3 * axis + (data && data->useTopReference(instance) ? 2 : 1), ref);
}

bool isCenterOrTopReference(const FamilyInstance* instance, const GeomRef& ref) {
    // An axis for which no reference can be made is skipped and does not end the search.
    for (int axis = 0; axis < 3; ++axis)
        if (GeomRef middle; !getCenterOrTopReference(instance, axis, &middle) && middle == ref)
            return true;
    return false;
}

bool isCenterReference(const FamilyInstance* instance, const GeomRef& ref) {
    for (int axis = 0; axis < 3; ++axis)
        if (GeomRef middle; getCenterReference(instance, axis, &middle) == Err_Success && middle == ref)
            return true;
    return false;
}

// Looks at the first group of reference faces, indices 0 to 2, and compares the distances of the
// outer two from the middle one. `width` is written only on success.
bool areInstXRefsSymmAboutY(const FamilyInstance* instance, double* width) {
    XYZ normals[3], origins[3];
    for (int i = 0; i < 3; ++i) {
        const Plane* plane = nullptr;
        if (getNthRefFacePlane(instance, i, &plane))
            return false;
        plane->getVecs(nullptr, nullptr, &normals[i], &origins[i]);
    }
    // Both distances are measured along the middle normal, which gives the spacing of the planes
    // only if they are parallel.
    if (!vecsAreParallel(normals[2], normals[0]) || !vecsAreParallel(normals[2], normals[1]))
        return false;
    const double left = std::abs(vecDot(origins[0] - origins[1], normals[1]));
    const double right = std::abs(vecDot(origins[2] - origins[1], normals[1]));
    // Origins at -1.5, 0 and 1.5 along the normal give 1.5 on both sides and a width of 3. With
    // -1, 0 and 2 the sides differ, and the instance passes only if it has cuts and reports itself
    // symmetric; the width is then still 3.
    if (!almostEqual(left, right) && !(instance->instanceHasCutsForArch() && instance->instanceSymmAboutPlane()))
        return false;
    if (width)
        *width = left + right;
    return true;
}

void getClosurePlane(const FamilyInstance* instance, Plane* plane) {
    if (const FamilySymbol* type = instance->getComputedSymbol())
        type->getWallClosurePlane(plane);
    // The type knows nothing of where the instance stands, so its plane has to be moved by the
    // instance's transform afterwards.
    plane->transform(instance->getTrf());
}

// ---- Snapping to slanted columns --------------------------------------------------------------------------------

// References of a slanted column have no geometry of their own. They are marked with a special tag, and the geometry
// tag encodes line number and end.
int getSlantedColumnSnapRefTag() { return 200000; }

static bool isTaggedForSlantedColumn(const GeomRef& ref) {
    return ref.getIntermediateTags().size() == 1 && ref.getIntermediateTags()[0] == getSlantedColumnSnapRefTag();
}

Err getSlantedColumnSnapRefInfo(const GeomRef& ref, int* number, int* end, bool warn) {
    const int tag = isTaggedForSlantedColumn(ref) ? ref.getGeomTag() : -1;
    if (number)
        *number = tag < 0 ? 0 : tag / 2;
    if (end)
        *end = tag < 0 ? 0 : tag % 2;
    if (tag >= 0)
        return Err_Success;
    if (warn && isTaggedForSlantedColumn(ref))
        A_WARN("Bad GGroup tag for Slanted Column Snapping References.");
    return Err_Failure;
}

bool isASlantedColumnSnapReference(const GeomRef& ref) {
    return getSlantedColumnSnapRefInfo(ref, nullptr, nullptr, false) == Err_Success;
}

// Accepts a member's own references and the lines of a curve-driven column.
bool isStruct3DSnappingPick(const Element* element, const Pick& pick) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    if (!instance)
        return false;
    GeomRef picked;
    // Column lines are recognized by their tags alone, before the comparison with the member's
    // references below.
    if (instance->getStructType() == StructuralType::Column && instance->isCurveDrivenColumn() &&
        instance->convertPickToGeomRef(pick, &picked) && isASlantedColumnSnapReference(picked))
        return true;
    Arr<GeomRef> refs;
    if (const FamInstUserData* data = instance->getFamInstUserData())
        data->getGeomRefsFor3DSnapping(instance, refs);
    // Compares picks, not references, so each candidate is first turned into a pick; one that
    // cannot be converted counts as no match. Without user data the list is empty and the answer
    // is false.
    return std::any_of(refs.begin(), refs.end(), [&](const GeomRef& ref) {
        Pick ofRef;
        return instance->convertGeomRefToPick(ref, &ofRef) && ofRef.equalTo(pick);
    });
}

// ---- Handles ----------------------------------------------------------------------------------------------------

namespace {

// If the instance has its own geometry, finds the type's face that the referenced face was copied from.
bool leadToType(const FamilyInstance& instance, GeomRef* ref) {
    // A reference into the type needs no translation. Otherwise it is rewritten in place, but only
    // once the history of the face has been found, so a failure leaves it untouched.
    if (ref->isInSymbol())
        return true;
    const CopyGeomToInstGStep* step = CopyGeomToInstGStep::getCopyStep(&instance);
    FaceHist face;
    if (!step || !step->getFaceHistForIdAndType(ref->getGeomTag(), FaceHistoryKind::CopiedFace, &face))
        return false;
    ref->setInSymbol(true);
    ref->setGeomTag(face.getKey(1));
    CurveHist solid;
    const Arr<int>& path = ref->getIntermediateTags();
    // The solid that contains the face also has a different tag in the type. A path that is not
    // exactly one tag long, or has no history, is kept as it is.
    if (path.size() == 1 && step->getCurveHistForIdAndType(path[0], CurveHistoryKind::FamilySymbolGeometry, &solid))
        ref->setIntermediateTags({solid.getKey(1)});
    return true;
}

}  // namespace

// Follows the pick from the instance to the type and on to the family, where the handles are
// looked up. Outputs are filled along the way, so `ref`, `famRef` and `offset` may be set even if
// the result is false.
bool isGeomRefHandlePick(const FamilyInstance* instance, const Pick& pick, GeomRef* ref, GeomRef* famRef,
                         double* offset, int* flip) {
    const FamilySymbol* type = instance->getComputedSymbol();
    GeomRef picked;
    if (pick.isElement() || !type || !instance->getInstanceParams().hasGeomRefHandles() ||
        !instance->convertPickToGeomRef(pick, &picked))
        return false;
    if (ref)
        *ref = picked;
    if (!leadToType(*instance, &picked))
        return false;
    // From here on the reference is seen from the type itself: the type is the element, and its
    // geometry is no longer inside a symbol.
    picked.setElementId(type->getId());
    picked.setInSymbol(false);
    GeomRef inFamily;
    // A nonzero result is an error here, whereas the handle lookup below returns true on success.
    if (type->convertFaceGrefToFam(picked, &inFamily))
        return false;
    if (famRef)
        *famRef = inFamily;
    double value = 0.0;
    if (!instance->getInstanceParams().getGeomRefHandle(inFamily, &value))
        return false;
    if (offset)
        *offset = value;
    // Only a face known to be curved is refused; geometry that is not found or is not a face
    // passes.
    const auto* face = asKindOf<Face>(type->getGeometryFromId(picked.getGeomTag()));
    if (face && !face->isPlanar())
        return false;
    if (flip)
        *flip = type->getGeomRefHandleFlip(inFamily);
    return true;
}

// `handle` is -1 unless the pick is accepted. Instances that belong to a super instance are
// refused.
bool isHandlePick(const FamilyInstance* instance, const Pick& pick, int* handle) {
    if (handle)
        *handle = -1;
    const FamilySymbol* type = instance->getComputedSymbol();
    GeomRef ref;
    if (pick.isElement() || instance->getSuperInstanceId().isValid() || !type ||
        !instance->convertPickToGeomRef(pick, &ref))
        return false;
    ref.setElementId(type->getId());
    ref.setInSymbol(false);
    const Arr<int>* dims = nullptr;
    const int index = type->findHandle(ref, &dims);
    // Finding the handle in the type is not enough: the instance must be able to return it, and
    // must allow it for the dimensions that the type reports.
    if (index < 0 || instance->getHandle(index, nullptr, nullptr, nullptr, nullptr) ||
        !instance->allowShapeHandle(index, dims))
        return false;
    if (handle)
        *handle = index;
    return true;
}

// ---- The height measured by a dimension -------------------------------------------------------------------------

// A dimension between two references of an instance may measure its height. If there are two more references, they must
// either both be on the instance or both be elsewhere.
bool DLLAccess_TarnholdImpl::getInstanceHeightParam(const ADocument* doc, const GeomRef& first, const GeomRef& second,
                                                    const GeomRef* third, const GeomRef* fourth, double* height) {
    const ElementId id = first.getElementId();
    const auto* instance = second.getElementId() == id ? doc->getElementAs<FamilyInstance>(id) : nullptr;
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    // A missing reference counts as being elsewhere. So a third reference on the instance with no
    // fourth is refused, while none at all or two on the instance are accepted.
    if (!family || (third && third->getElementId() == id) != (fourth && fourth->getElementId() == id))
        return false;
    ElementId param;
    // The parameter is found by its name, which is loaded from the string resources.
    if (!family->getDefaultParams()->lookup(family->getDocument(), AString::loadStr({"IDS_HEIGHT"}), &param))
        return false;
    // The value is stored on the instance or on the type, depending on how the family declares the
    // parameter.
    const Element* holder =
        family->getDefaultParams()->isInstanceParam(param) ? static_cast<const Element*>(instance) : type;
    const Owner<ParameterValue> value = holder->getParameterValue(param);
    if (!value || !value->isDouble())
        return false;
    *height = value->asDouble();
    return true;
}
