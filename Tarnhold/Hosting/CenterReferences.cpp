/*
 * Turns an axis of an instance into a reference to one of its type's reference faces. Each axis
 * has three faces in a row, so its middle one has index 3 * axis + 1, which is 7 for the height.
 * The public functions choose the index, and getRefFace checks it and builds the reference.
 */
#include "Hosting/CenterReferences.h"

#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "TovelDB/Document/GeomRef.h"
#include "Types/FamilySymbol.h"

// The reference faces of a type stand three by three: before the middle, in the middle, behind it.
static Err getRefFace(const FamilyInstance* instance, int index, GeomRef* ref) {
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    // Also catches a wrong axis: -1 would give index -2.
    if (!type || index < 0 || index >= FamilySymbol::NumRefFaces)
        return Err_Failure;
    *ref = GeomRef(instance->getId(), type->getRefFaceId(index), true);
    return Err_Success;
}

Err getCenterReference(const Element* element, int axis, GeomRef* ref) {
    return getCenterReference(asKindOf<FamilyInstance>(element), axis, ref);
}

Err getCenterReference(const FamilyInstance* instance, int axis, GeomRef* ref) {
    return getRefFace(instance, 3 * axis + 1, ref);
}

Err getCenterOrTopReference(const FamilyInstance* instance, int axis, GeomRef* ref) {
    const FamInstUserData* data = instance ? instance->getFamInstUserData() : nullptr;
    // For a member held by its top, the height gives 8 instead of 7.
    return getRefFace(instance, 3 * axis + (data && data->useTopReference(instance) ? 2 : 1), ref);
}

bool isCenterOrTopReference(const FamilyInstance* instance, const GeomRef& ref) {
    for (int axis = 0; axis < 3; ++axis)
        if (GeomRef middle; !getCenterOrTopReference(instance, axis, &middle) && middle == ref)
            return true;
    return false;
}
