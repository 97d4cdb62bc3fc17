// Answers questions about a placed instance: which value a parameter has, how the instance is
// placed, how high it sits above its level and which structural usage it may have. Values come
// from the instance's own parameters or from its computed type, and formulas that don't affect
// geometry are evaluated on a temporary copy of the type's parameters. The instance is taken as
// const throughout, and most outcomes are reported as Err codes, where a nonzero code means that
// no value was found.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstParams"
#include "Parameters/FamInstParams.h"

#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

#include <cmath>

namespace {

// On a vertical plane, an instance can be moved up and down within the face.
bool isWorkPlaneVertical(const FamilyInstance& instance) {
    XYZ normal;
    // The placement normal is used if the instance needs no sketch plane, and also if reading the
    // plane fails.
    if (!instance.shouldHaveAssocSketchPlane() || instance.getSketchPlaneParams(nullptr, &normal))
        instance.getPlacementNormal(&normal);
    // A vertical plane has a horizontal normal. The normal (1, 0, 0) passes, while (0, 0, 1), that
    // of a floor, is rejected.
    if (std::abs(normal.z) >= kVecTolerance)
        return false;
    const PointOnFaceDriver* driver = instance.getPointOnFaceDriver();
    // Without a driver, or with a free one, there is no face to look at and the normal alone
    // decides.
    if (!driver || driver->isFree())
        return true;
    const Face* face = nullptr;
    Trf frame;
    if (driver->getData(instance.getDocument(), &face, nullptr, &frame) || !face)
        return A_WARNED(false, "Bad PointOnFaceDriver");
    // On a face, the Z axis of the frame at the point must be horizontal too.
    return std::abs(vecDot(frame.getZ(), XYZ(0, 0, 1))) < kVecTolerance;
}

// Computes a value that doesn't affect geometry, such as a price. Components share a type regardless of such values, so
// each computes its own from the type's reported values and its own ones.
Err computeParam(const FamilyInstance& instance, const FamilySymbol& type, ElementId paramId, ParamStorage* value) {
    // A working copy, so that evaluating the formulas for one instance doesn't change the type
    // that it shares with others.
    FamilyParams params(type.getParams());
    const FamilyParams& own = instance.getInstanceParams();
    for (int i = 0; i < own.getNumNamedParams(); ++i) {
        ParamStorage stored;
        const ElementId id = own.getNamedParam_(i, &stored);
        // Measured values and those derived from them stay as the type reports them. The
        // instance's stored ones must not replace them.
        if (!params.isReportingParam(id) && !params.isReportingParamRelated(id))
            params.setParam(id, stored);
    }
    params.updateParamsForFormulas(instance.getDocument(), ElementId(), type.getSymbolFamilyId(), nullptr);
    return params.getParam_(paramId, value) ? Err_NotApplicable : Err_Success;
}

}  // namespace

Err getInstanceParam(const FamilyInstance* instance, ElementId paramId, ParamStorage* value) {
    // A null instance and one without a computed type are treated like a type that lacks the
    // parameter.
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    if (!type || !type->getParams().lookup(paramId))
        return Err_NotApplicable;
    const FamilyParams& params = type->getParams();
    if (!params.isInstanceParam(paramId))
        return Err_NotInstanceParameter;
    const bool isFromMeasured = params.isReportingParamRelated(paramId);
    // The type's result can't be used here, since instances that share the type may differ in such
    // values.
    if (isFromMeasured && type->getSymbolFamily() && type->getSymbolFamily()->isParamIdTrivial(paramId))
        return computeParam(*instance, *type, paramId, value);
    const bool isMeasured = isFromMeasured || params.isReportingParam(paramId);
    // An ordinary parameter is read from the instance first. If it isn't stored there, the type's
    // value is returned; measured values go straight to the type.
    if (!isMeasured && !instance->getInstanceParams().getParam_(paramId, value))
        return Err_Success;
    return params.getParam_(paramId, value) ? Err_NotApplicable : Err_Success;
}

bool isPlacedIndividually(const FamilyInstance& instance) {
    // All conditions must hold, so an instance without a family isn't placed individually.
    return instance.getFamInstFamily() && !isBetweenLevels(instance) && !instance.getCurveDriver() &&
           !isMullion(&instance) && instance.getCategoryId() != OST_TitleBlocks &&
           !AdaptiveComponentInstanceUtils::isAdaptiveComponentInstance(&instance);
}

bool showsWorkPlaneElevation(const FamilyInstance* instance) {
    if (!instance->isWorkPlaneBasedInst())
        return false;
    const Family* family = instance->getFamInstFamily();
    if (!family)
        A_WARN("No family");
    // A work plane alone isn't enough: the family must have a generic host. A missing family is
    // reported and counts as no.
    return family && family->hasGenericHost();
}

Err calcWorkPlaneElevation(const FamilyInstance* instance, double* elevation, bool* isVertical) {
    // Both outputs are set before the first return, so on failure callers get 0.0 and false rather
    // than leftover values.
    if (elevation)
        *elevation = 0.0;
    if (isVertical)
        *isVertical = false;
    if (!instance->isWorkPlaneBasedInst())
        return A_WARNED(Err_Failure, "Not a workplane-based instance");
    const Owner<ParameterValue> levelId = instance->getParameterValue(INSTANCE_SCHEDULE_ONLY_LEVEL_PARAM);
    const Level* level = getErrFromParameterValue(levelId)
                             ? nullptr
                             : instance->getDocument()->getElementAs<Level>(levelId->asElementId());
    // Having no schedule level is a normal state, so it gives Err_NotApplicable without a warning,
    // unlike the wrong kind of instance above.
    if (!level)
        return Err_NotApplicable;
    // For example, an origin at height 12 over a level at 10 gives 2; an origin at 7 gives -3.
    if (elevation) {
        XYZ origin;
        instance->getInstanceOrigin(&origin);
        *elevation = origin.z - level->getElevation();
    }
    // Computed on request only, since it may have to evaluate the face.
    if (isVertical)
        *isVertical = isWorkPlaneVertical(*instance);
    return Err_Success;
}

StructuralInstanceUsage::Enum getAllowedUsage(const FamilyInstance* instance, StructuralInstanceUsage::Enum usage) {
    using Usage = StructuralInstanceUsage;
    switch (instance->getStructType()) {
        case StructuralType::Beam:
            // The range test relies on the order of the enum from Rank3 to Other, so values
            // inserted between them become valid for beams. TrussBeam is kept just for members of
            // a truss.
            return (usage >= Usage::Rank3 && usage <= Usage::Other) || usage == Usage::Dominant ||
                           usage == Usage::Unset || (usage == Usage::TrussBeam && instance->isTrussMember())
                       ? usage
                       : Usage::Other;
        case StructuralType::Brace:
            // Unlike a beam, a brace doesn't keep Unset, which becomes Other.
            return usage == Usage::Other || usage == Usage::Brace || usage == Usage::BraceOther ||
                           (usage == Usage::TrussBrace && instance->isTrussMember())
                       ? usage
                       : Usage::Other;
        default:
            // Instances that are neither beams nor braces aren't restricted.
            return usage;
    }
}
