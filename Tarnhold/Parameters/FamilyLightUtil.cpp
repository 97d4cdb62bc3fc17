// The positions of the light sources in lighting fixtures.
#define A_SOURCE "Elem\\FamilyLightUtil"
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/LinesOfNodes.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Placement/SnapReferences.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Types/FamilySymbol.h"

namespace {

// The centre of the type, in its own coordinates, and the normals of the three planes that meet there.
struct TypeCentre {
    // The enumerators index `normals` as well as the face numbers in find(), so all of these must
    // keep the same order.
    enum { Height, Depth, Width, NumPlanes };
    XYZ point;
    XYZ normals[NumPlanes];

    // Returns false as soon as one plane is missing, or when the three don't meet in a point. By
    // then `normals` may be partly filled, so the members may only be read after a true result.
    bool find(const FamilyInstance& instance) {
        constexpr int centrePlanes[NumPlanes] = {7, 4, 1};  // indices of the type's reference faces
        const Plane* planes[NumPlanes] = {};
        for (int i = 0; i < NumPlanes; ++i) {
            if (getNthRefFacePlane(&instance, centrePlanes[i], &planes[i]))
                return false;
            normals[i] = planes[i]->getNorm();
        }
        // The intersection also gives its place on each plane, which isn't needed here. A nonzero
        // result means failure, hence the negation.
        UV uvs[NumPlanes];
        return !intersectThreeSurfsLoc(*planes[0], *planes[1], *planes[2], &uvs[0], &uvs[1], &uvs[2], &point);
    }
};

// Depends on the kind of host that the type is made for.
XYZ getLightDirection(const FamilySymbol& type, const TypeCentre& centre) {
    // The result is in the type's coordinates. With a Height normal of (0, 0, 1), a ceiling type
    // gives (0, 0, -1) and a type that falls to the default case gives (0, 0, 1).
    switch (type.getFamilyHostType(0)) {
        case FamHost::Wall:
        case FamHost::ArcWall:
            return -centre.normals[TypeCentre::Depth];
        case FamHost::Ceiling:
            return -centre.normals[TypeCentre::Height];
        default:
            return centre.normals[TypeCentre::Height];
    }
}

}  // namespace

Err DLLAccess_TarnholdImpl::getLightSourceCenter(const Element* element, XYZ* centre, XYZ* direction, Trf* trf) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    if (!instance)
        return Err_Failure;
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type || type->isPreview())
        return Err_NotApplicable;
    // The origin and the Z axis are set first, because they are the answer for other categories
    // and for fixtures whose centre can't be found. This default direction isn't turned with the
    // instance.
    instance->getInstanceOrigin(centre, true);
    *direction = XYZ(0, 0, 1);
    if (trf)
        *trf = instance->getTrf();
    if (instance->getCategoryId() != OST_LightingFixtures)
        return Err_Success;
    // The centre is found in the type's coordinates, so both results go through the instance's
    // transform: the centre as a point, the direction as a vector, which ignores the translation.
    TypeCentre middle;
    if (!middle.find(*instance)) {
        dbgOut().printf("family instance %d did not have centerX,Y,Z\n", instance->getId().getInt());
        return Err_Success;
    }
    *centre = instance->getTrf().mapPoint(middle.point);
    *direction = instance->getTrf().mapVector(getLightDirection(*type, middle));
    return Err_Success;
}

Err DLLAccess_TarnholdImpl::getLightSourceLines(const Element* element, int index, int* hasLine, int* numLines,
                                                XYZ* ends) {
    A_WARN("THIS CODE IS NOT IN USE.");
    const auto* type = asKindOf<FamilySymbol>(element);
    if (!type)
        return Err_Failure;
    // Up to here the outputs are untouched; the failures further down leave both counts at zero.
    if (type->isPreview())
        return Err_NotApplicable;
    *hasLine = *numLines = 0;
    const Arr<ElementId>* params = nullptr;
    const OwnerArr<GRep>* graphics = nullptr;
    type->getLightSrcData(&params, &graphics, nullptr);
    // The range test has to come first, because `index` is then used to read the arrays.
    if (index < 0 || index >= type->getNumLightSources() || (*params)[index] != LIGHTING_FIXTURE_LIGHT_EMITTER)
        return Err_Failure;
    Arr<const GLine*> lines;
    if (const GRep* emitter = (*graphics)[index])
        collectGLinesFromGNode(emitter, &lines, true);
    if (lines.empty())
        return Err_Failure;
    // `ends` needs room for two points. Only the first line is reported, however many the emitter
    // has.
    for (int end = 0; end < 2; ++end)
        ends[end] = lines[0]->getEnd(end);
    *hasLine = *numLines = 1;
    return Err_Success;
}

Err DLLAccess_TarnholdImpl::getImposterLightPositions(const Element* element, Arr<XYZ>* positions) {
    // Cleared before the checks, so that a failure doesn't leave positions from an earlier call.
    positions->clear();
    const auto* instance = asKindOf<FamilyInstance>(element);
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    // This also covers a null `instance`, which is used without a check below.
    if (!type)
        return Err_Failure;
    for (const Trf& lamp : type->getImposterLightTrfs())
        positions->append(instance->getTrf().mapPoint(lamp.getOrigin()));
    return positions->empty() ? Err_NotFound : Err_Success;
}
