// The surfaces where the layers of a host end around an insert. In a round wall they are coaxial with the wall.
#define A_SOURCE "Elem\\FamInst"
#include "Formex/Cylinder.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>

// Passes through the line of the closure plane on the wall. Null if the wall has no axis.
static Owner<Surface> makeArcWallClosureSurface(const ArcWall* wall, const Plane& plane) {
    const GArc* circle = wall->getCircle();
    double radius = 0.0;
    UV uv;
    if (!circle || plane.projectPntToSurf(circle->getCenter(), &uv, &radius))
        return Owner<Surface>();
    if (radius < -kVecTolerance)
        A_WARN("Negative radius for GArc.");
    return Owner<Surface>(new Cylinder(circle->getCenter(), {0, 0, 1}, std::max(radius, 0.0)));
}

Err FamilyInstance::getClosureSurface(Owner<Surface>* surface, const HostObj* host) const {
    const FamilySymbol* type = getComputedSymbol();
    if (!type)
        return Err_Failure;
    Plane plane;
    type->getWallClosurePlane(&plane);
    plane.transform(getTrf());
    const auto* round = asKindOf<ArcWall>(host ? host : getHost());
    *surface = round ? makeArcWallClosureSurface(round, plane) : plane.copy();
    return Err_Success;
}

Err FamilyInstance::getClosureSurfaces(OwnerArr<Surface>* surfaces, const HostObj* host) const {
    if (!surfaces)
        return Err_InvalidInput;
    surfaces->clear();
    const FamilySymbol* type = getComputedSymbol();
    if (!type)
        return Err_Failure;
    const auto* round = asKindOf<ArcWall>(host ? host : getHost());
    for (int i = 0; i < type->getNumWallClosurePlanes(); ++i) {
        const Plane* ofType = type->getWallClosurePlane(i);
        if (!ofType)
            continue;
        Plane plane = *ofType;
        plane.transform(getTrf());
        Owner<Surface> cylinder = round ? makeArcWallClosureSurface(round, plane) : Owner<Surface>();
        surfaces->append(cylinder ? std::move(cylinder) : plane.copy());
    }
    return Err_Success;
}
