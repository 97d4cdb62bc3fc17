#include "Placement/SnapReferences.h"

#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Types/FamilySymbol.h"

#include <cmath>

Err getNthRefFacePlane(const FamilyInstance* instance, int index, const Plane** plane) {
    const FamilySymbol* type = instance->getComputedSymbol();
    const auto* face = type ? asKindOf<Face>(type->getGeometryFromId(type->getRefFaceId(index))) : nullptr;
    *plane = face ? asKindOf<Plane>(face->getSurface()) : nullptr;
    return *plane ? Err_Success : Err_Failure;
}

bool areInstXRefsSymmAboutY(const FamilyInstance* instance, double* width) {
    XYZ normals[3], origins[3];
    for (int i = 0; i < 3; ++i) {
        const Plane* plane = nullptr;
        if (getNthRefFacePlane(instance, i, &plane))
            return false;
        plane->getVecs(nullptr, nullptr, &normals[i], &origins[i]);
    }
    if (!vecsAreParallel(normals[2], normals[0]) || !vecsAreParallel(normals[2], normals[1]))
        return false;
    const double left = std::abs(vecDot(origins[0] - origins[1], normals[1]));
    const double right = std::abs(vecDot(origins[2] - origins[1], normals[1]));
    if (!almostEqual(left, right) && !(instance->instanceHasCutsForArch() && instance->instanceSymmAboutPlane()))
        return false;
    if (width)
        *width = left + right;
    return true;
}

void getClosurePlane(const FamilyInstance* instance, Plane* plane) {
    if (const FamilySymbol* type = instance->getComputedSymbol())
        type->getWallClosurePlane(plane);
    plane->transform(instance->getTrf());
}
